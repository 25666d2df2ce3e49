/*
 * Keeps a text, or a record encoded as JSON, under one key of QuellarPlayerPrefs. A record object
 * turns its data into text and hands it to a string entry, which writes it to the store and then
 * asks for a disk write that happens later. Loading takes the same path back and ends in a new
 * record when the text is empty or can't be decoded.
 */
#pragma once

#include <memory>
#include <string>

#include "engine/core/Environment.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/prefs/QuellarPlayerPrefs.h"

// One entry of the local store.
class ILocalStorageString {
 public:
  virtual ~ILocalStorageString() = default;
  virtual void Save(const std::string& text) = 0;
  virtual std::string Load() const = 0;  // empty when there is none
  virtual bool Exists() const = 0;
  virtual void Delete() = 0;
};

class PlayerPrefsUnsignedString : public ILocalStorageString {
 public:
  // The two parts are joined with nothing between them, so "a" with "bc" names the same entry as
  // "ab" with "c".
  PlayerPrefsUnsignedString(const std::string& domainNamespace, const std::string& key)
      : key_(domainNamespace + key) {}
  void Save(const std::string& text) override {
    QuellarPlayerPrefs::SetString(key_, text);
    QuellarPlayerPrefs::Save();
  }
  std::string Load() const override { return QuellarPlayerPrefs::GetString(key_); }
  bool Exists() const override { return QuellarPlayerPrefs::HasKey(key_); }
  void Delete() override {
    QuellarPlayerPrefs::DeleteKey(key_);
    QuellarPlayerPrefs::Save();
  }

 protected:
  std::string key_;
};

class PlayerPrefsSignedString final : public PlayerPrefsUnsignedString {
 public:
  using PlayerPrefsUnsignedString::PlayerPrefsUnsignedString;
  // The key is signed along with the text, so a signed text copied to another key doesn't verify
  // there.
  void Save(const std::string& text) override {
    QuellarPlayerPrefs::SetSecuredString(key_, text);
    QuellarPlayerPrefs::Save();
  }
  // Empty also when the signature fails. Such a read can restore or delete the entry, so Exists
  // may answer differently afterwards.
  std::string Load() const override { return QuellarPlayerPrefs::GetSecuredString(key_, ""); }
};

template <class T>
class ILocalStorageObject {
 public:
  virtual ~ILocalStorageObject() = default;
  virtual void Save(const T& data) = 0;
  virtual bool Exists() const = 0;
  virtual T Load() const = 0;  // a new T when there is none that can be read
  virtual void Delete() = 0;
};

// A record kept as JSON in one entry.
template <class T>
class LocalStorageJSONObject final : public ILocalStorageObject<T> {
 public:
  explicit LocalStorageJSONObject(std::shared_ptr<ILocalStorageString> localStorageString)
      : localStorageString_(std::move(localStorageString)) {}
  void Save(const T& data) override { localStorageString_->Save(JsonSerializer::Encode(data)); }
  bool Exists() const override { return localStorageString_->Exists(); }
  T Load() const override {
    const std::string text = localStorageString_->Load();
    if (text.empty()) return T();
    std::string fault = "it is no record";
    try {
      // A result that is empty without an error leaves `fault` at its first wording. Errors of
      // other types than engine::Error go on to the caller.
      if (auto read = JsonSerializer::Decode<T>(text)) return std::move(*read);
    } catch (const engine::Error& e) {
      fault = e.what();
    }
    // Nothing is written here: the unreadable text stays in the entry until the next Save or
    // Delete.
    engine::logError("A stored record can't be read, a new one takes its place: " + fault);
    return T();
  }
  void Delete() override { localStorageString_->Delete(); }

 private:
  std::shared_ptr<ILocalStorageString> localStorageString_;
};

// The usual kind: a signed entry.
template <class T>
std::shared_ptr<ILocalStorageObject<T>> SignedStorageObject(const std::string& domainNamespace,
                                                            const std::string& key) {
  return std::make_shared<LocalStorageJSONObject<T>>(
      std::make_shared<PlayerPrefsSignedString>(domainNamespace, key));
}
