#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Texts and bytes in other forms.
namespace engine::codecs {

std::u16string toUtf16(std::string_view text);
std::string toUtf8(std::u16string_view text);  // lone surrogates become U+FFFD

std::string toBase64(std::string_view bytes);
std::optional<std::string> fromBase64(std::string_view text);
std::string toHex(std::string_view bytes);  // lower case

std::string gzip(std::string_view bytes);  // the same bytes for the same input: no time in the header
std::optional<std::string> gunzip(std::string_view bytes, std::size_t most = std::size_t{256} << 20);

std::string md5(std::string_view bytes);
std::string sha1(std::string_view bytes);
std::string sha256(std::string_view bytes);
std::string hmacSha1(std::string_view key, std::string_view bytes);
std::string hmacSha256(std::string_view key, std::string_view bytes);
bool equalInConstantTime(std::string_view a, std::string_view b);

// A number for a text, the same on every device: stored data hold such numbers.
std::int32_t textHash(std::string_view text, std::uint32_t start = 0x15051505);

std::string randomBytes(std::size_t count);
std::string randomGuid();  // version 4, lower case

}  // namespace engine::codecs
