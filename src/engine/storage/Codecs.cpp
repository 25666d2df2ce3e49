/*
 * Converts text and bytes between encodings, and compresses, digests, signs and makes random
 * bytes, with OpenSSL and zlib doing the heavy work. Bytes travel in std::string, and digests and
 * signatures come out raw, so toHex() or toBase64() must follow where text is needed. The
 * functions keep no state of their own. Input that can't be decoded gives an empty optional, while
 * a failed digest, signature, compression or random request throws.
 */
#include "engine/storage/Codecs.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>
#include <zlib.h>

#include "engine/core/Errors.h"
#include "engine/types/JsonText.h"

namespace engine::codecs {
namespace {

std::string digest(const EVP_MD* kind, std::string_view bytes) {
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  if (!EVP_Digest(bytes.data(), bytes.size(), out, &size, kind, nullptr)) throw Error("A digest failed");
  return {reinterpret_cast<char*>(out), size};
}

}  // namespace

std::u16string toUtf16(std::string_view text) {
  std::u16string result;
  for (std::size_t at = 0; at < text.size();) {
    std::uint32_t code = takeUtf8(text, at);
    // Codes beyond 16 bits become two units: 0x1F600 less 0x10000 is 0xF600, whose upper bits give
    // 0xD83D and lower ten bits 0xDE00.
    if (code >= 0x10000) {
      result += static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10));
      result += static_cast<char16_t>(0xDC00 + ((code - 0x10000) & 1023));
    } else {
      result += static_cast<char16_t>(code);
    }
  }
  return result;
}

std::string toUtf8(std::u16string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    std::uint32_t code = text[i];
    // Joins a high unit with the low unit after it and steps over the latter. A surrogate without
    // its partner is passed on as it is.
    if (code >= 0xD800 && code < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 &&
        text[i + 1] < 0xE000)
      code = 0x10000 + ((code - 0xD800) << 10) + (text[++i] - 0xDC00);
    appendUtf8(result, code);
  }
  return result;
}

std::string toBase64(std::string_view bytes) {
  // Four characters for every three bytes begun, plus one for the zero that EVP_EncodeBlock()
  // writes at the end: 4 bytes need 8 + 1. The resize below drops that zero.
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
  int size =
      EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                      reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
  text.resize(static_cast<std::size_t>(size));
  return text;
}

std::optional<std::string> fromBase64(std::string_view text) {
  if (text.size() % 4 != 0) return std::nullopt;
  // EVP_DecodeBlock() counts padding as zero bytes, so it is subtracted afterwards: "TQ==" decodes
  // to 3 bytes, of which 1 remains.
  std::size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
  if (text.substr(0, text.size() - padding).find('=') != text.npos) return std::nullopt;
  std::string bytes(text.size() / 4 * 3, '\0');
  int size =
      EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                      reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size()));
  if (size < 0) return std::nullopt;
  bytes.resize(static_cast<std::size_t>(size) - padding);
  return bytes;
}

std::string toHex(std::string_view bytes) {
  static constexpr char digits[] = "0123456789abcdef";
  std::string text;
  // Unsigned, so that bytes from 0x80 on don't give a negative index; 0xAF becomes "af".
  for (unsigned char c : bytes) {
    text += digits[c >> 4];
    text += digits[c & 15];
  }
  return text;
}

std::string gzip(std::string_view bytes) {
  z_stream z{};
  // Adding 16 to the window bits makes zlib write a gzip header and trailer.
  if (deflateInit2(&z, Z_DEFAULT_COMPRESSION, Z_DEFLATED, MAX_WBITS + 16, 8, Z_DEFAULT_STRATEGY) != Z_OK)
    throw Error("Compression failed");
  // With room for the worst case, a single deflate() call can finish the stream.
  std::string out(deflateBound(&z, bytes.size()), '\0');
  z.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  z.avail_in = static_cast<uInt>(bytes.size());
  z.next_out = reinterpret_cast<Bytef*>(out.data());
  z.avail_out = static_cast<uInt>(out.size());
  int outcome = deflate(&z, Z_FINISH);
  out.resize(z.total_out);
  deflateEnd(&z);
  if (outcome != Z_STREAM_END) throw Error("Compression failed");
  return out;
}

std::optional<std::string> gunzip(std::string_view bytes, std::size_t most) {
  z_stream z{};
  if (inflateInit2(&z, MAX_WBITS + 16) != Z_OK) return std::nullopt;
  z.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  z.avail_in = static_cast<uInt>(bytes.size());
  std::string out;
  char chunk[16384];
  int outcome = Z_OK;
  // `most` limits the unpacked size: output passes it by at most one chunk before the loop stops.
  // Input that breaks off early ends in an outcome other than Z_STREAM_END and is refused below.
  while (outcome == Z_OK && out.size() <= most) {
    z.next_out = reinterpret_cast<Bytef*>(chunk);
    z.avail_out = sizeof chunk;
    outcome = inflate(&z, Z_NO_FLUSH);
    out.append(chunk, sizeof chunk - z.avail_out);
  }
  inflateEnd(&z);
  if (outcome != Z_STREAM_END || out.size() > most) return std::nullopt;
  return out;
}

std::string md5(std::string_view bytes) {
  return digest(EVP_md5(), bytes);
}
std::string sha1(std::string_view bytes) {
  return digest(EVP_sha1(), bytes);
}
std::string sha256(std::string_view bytes) {
  return digest(EVP_sha256(), bytes);
}

namespace {

std::string hmac(const EVP_MD* digest, std::string_view key, std::string_view bytes) {
  unsigned char out[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  if (!HMAC(digest, key.data(), static_cast<int>(key.size()),
            reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), out, &size))
    throw Error("A signature failed");
  return {reinterpret_cast<char*>(out), size};
}

}  // namespace

std::string hmacSha1(std::string_view key, std::string_view bytes) {
  return hmac(EVP_sha1(), key, bytes);
}
std::string hmacSha256(std::string_view key, std::string_view bytes) {
  return hmac(EVP_sha256(), key, bytes);
}

bool equalInConstantTime(std::string_view a, std::string_view b) {
  // The time taken doesn't tell where the contents differ; only a difference in length returns
  // early.
  return a.size() == b.size() && CRYPTO_memcmp(a.data(), b.data(), a.size()) == 0;
}

std::int32_t textHash(std::string_view text, std::uint32_t start) {
  const std::u16string units = toUtf16(text);
  std::uint32_t even = start, odd = start;
  for (std::size_t i = 0; i < units.size(); ++i) {
    std::uint32_t& sum = i % 2 ? odd : even;
    // Units at even and odd positions feed separate sums, wrapping at 32 bits. From start 0, "ab"
    // gives even 97 and odd 98.
    sum = sum * 33 ^ units[i];
  }
  return static_cast<std::int32_t>(even + odd * 1566083941u);
}

std::string randomBytes(std::size_t count) {
  std::string bytes(count, '\0');
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) != 1)
    throw Error("The system gives no random bytes");
  return bytes;
}

std::string randomGuid() {
  std::string bytes = randomBytes(16);
  // Sets the version 4 and variant bits of a random GUID: 0xAB here becomes 0x4B, and 0xFF in byte
  // 8 becomes 0xBF.
  bytes[6] = static_cast<char>((bytes[6] & 0x0F) | 0x40);
  bytes[8] = static_cast<char>((bytes[8] & 0x3F) | 0x80);
  std::string text = toHex(bytes);
  // Inserted from the back, so the earlier positions stay right; the groups are 8, 4, 4, 4 and 12
  // digits.
  for (std::size_t at : {20, 16, 12, 8}) text.insert(at, "-");
  return text;
}

}  // namespace engine::codecs
