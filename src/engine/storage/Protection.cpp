/*
 * Turns a text into one that can be stored and back again, with AES-256-GCM from OpenSSL and a key
 * from a file in persistentFolder(). That folder is known only after storage::open, so open must
 * run first. toValue and fromValue do this for the ProtectedText fields of records.
 */
#include "engine/storage/Protection.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <unistd.h>

#include <fstream>
#include <iterator>
#include <memory>

#include "engine/core/Environment.h"
#include "engine/core/Errors.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"

namespace engine::storage {
namespace {

// With another mark, unprotect would give back the ciphertexts already stored as if they were
// plain.
constexpr std::string_view mark = "protected:";
constexpr std::size_t keySize = 32, nonceSize = 12, tagSize = 16;

// Made at the first need. Whoever deletes it signs the player out.
std::string key() {
  const std::string file = persistentFolder() + "/device.key";
  std::ifstream in(file, std::ios::binary);
  std::string key{std::istreambuf_iterator<char>(in), {}};
  // A missing, short or overlong file leads to a new key, after which unprotect gives none for
  // what the old key protected.
  if (key.size() == keySize) return key;
  key = codecs::randomBytes(keySize);
  ::unlink(file.c_str());
  // O_EXCL insists on a new file: an existing one would keep its own access rights, as 0600 counts
  // only at creation.
  const int out = ::open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  const bool written = out >= 0 && ::write(out, key.data(), key.size()) == ::ssize_t(key.size());
  if (out >= 0) ::close(out);
  if (!written) logError(file + ": can't be written; what it protects is lost with this run");
  return key;
}

auto cipher(bool encrypt, const std::string& key, std::string_view nonce) {
  auto bytes = [](std::string_view s) { return reinterpret_cast<const unsigned char*>(s.data()); };
  std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)> context(EVP_CIPHER_CTX_new(),
                                                                     EVP_CIPHER_CTX_free);
  // GCM takes a nonce of 12 bytes unless told otherwise, so nonceSize needs no further call.
  EVP_CipherInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, bytes(key), bytes(nonce), encrypt);
  return context;
}

}  // namespace

std::string protect(std::string_view text) {
  const std::string nonce = codecs::randomBytes(nonceSize);
  auto context = cipher(true, key(), nonce);
  std::string hidden(text.size(), '\0'), tag(tagSize, '\0');
  auto* out = reinterpret_cast<unsigned char*>(hidden.data());
  int length = 0, rest = 0;
  const bool done =
      EVP_EncryptUpdate(context.get(), out, &length, reinterpret_cast<const unsigned char*>(text.data()),
                        int(text.size())) == 1 &&
      EVP_EncryptFinal_ex(context.get(), out + length, &rest) == 1 &&
      EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, tagSize, tag.data()) == 1;
  if (!done) throw Error("A text can't be protected");
  // unprotect cuts this order apart again: a text of 5 bytes makes 12 + 16 + 5 = 33 bytes before
  // Base64.
  return std::string(mark) + codecs::toBase64(nonce + tag + hidden);
}

std::optional<std::string> unprotect(std::string_view text) {
  if (!text.starts_with(mark)) return std::string(text);
  const std::optional<std::string> all = codecs::fromBase64(text.substr(mark.size()));
  if (!all || all->size() < nonceSize + tagSize) return std::nullopt;
  auto context = cipher(false, key(), std::string_view(*all).substr(0, nonceSize));
  std::string tag = all->substr(nonceSize, tagSize), plain = all->substr(nonceSize + tagSize);
  auto* out = reinterpret_cast<unsigned char*>(plain.data());
  int length = 0, rest = 0;
  // GCM decrypts before it knows whether the bytes are right: only EVP_DecryptFinal_ex compares
  // the tag, so plain must not be returned before all three calls have succeeded.
  const bool right =
      EVP_DecryptUpdate(context.get(), out, &length, out, int(plain.size())) == 1 &&
      EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, tagSize, tag.data()) == 1 &&
      EVP_DecryptFinal_ex(context.get(), out + length, &rest) == 1;
  if (!right) return std::nullopt;
  return plain;
}

}  // namespace engine::storage

namespace engine {

Value toValue(const ProtectedText& text) {
  // An empty text is stored without the mark, and unprotect gives it back as it is.
  return text.empty() ? Value("") : Value(storage::protect(text.text));
}

bool fromValue(const Value& from, ProtectedText& to) {
  if (!from.isText()) return false;
  std::optional<std::string> plain = storage::unprotect(from.text());
  // Set either way, so that a text that reads well clears the flag of an earlier one.
  to.lost = !plain;
  to.text = std::move(plain).value_or("");
  return true;
}

}  // namespace engine
