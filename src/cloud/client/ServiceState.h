/*
 * Keeps the last nonce and server time in local storage, so that they outlast the session. Nonce
 * and ServerTime pick them out of an answer and call the setters, while readers need only the
 * IServerInformation half of the handler. The state is loaded once, on construction; after that
 * the getters answer from memory and each setter saves the whole state.
 */
#pragma once

#include <optional>
#include <string>

#include "cloud/client/CloudRequest.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/Platform.h"

// What the service said last, beyond the answer itself: its nonce and its clock.
namespace QuellarModules::QuellarCloud::RequestManagement {

struct PersistedState {
  std::optional<std::string> NonceSession, NonceValue;
  // Together they allow an estimate of the server's present time: if 1000 was received at 1300 on
  // the device's clock, then at 1310 the server is at about 1010.
  std::int32_t ServerTime = 0, ServerTimeReceived = 0;  // seconds since 1970
  // The strings are the names in storage; after a rename, values saved under the former name would
  // not be found.
  void fields(engine::Fields& f) {
    f("NonceSession", NonceSession), f("NonceValue", NonceValue), f("ServerTime", ServerTime),
        f("ServerTimeReceived", ServerTimeReceived);
  }
};

// The side that the rest of the game may read.
class IServerInformation {
 public:
  virtual ~IServerInformation() = default;
  virtual std::int32_t GetServerTime() const = 0;
  virtual std::int32_t GetServerTimeReceived() const = 0;
  virtual std::optional<std::string> GetNonceSession() const = 0;
  virtual std::string GetNonceValue() const = 0;  // empty before the first
};

// Adds the setters to the read side, so code that holds only IServerInformation cannot change the
// state.
class IPersistedStateHandler : public IServerInformation {
 public:
  virtual void SetServerTime(std::int32_t time) = 0;
  virtual void SetServerTimeReceived(std::int32_t time) = 0;
  virtual void SetNonceValue(const std::string& nonceValue) = 0;
  virtual void SetNonceSession(const std::string& nonceSession) = 0;
};

class PersistedStateHandler final : public IPersistedStateHandler {
 public:
  explicit PersistedStateHandler(std::shared_ptr<ILocalStorageString> storage)
      : storage_(std::move(storage)), state_(storage_.Load()) {}
  std::int32_t GetServerTime() const override { return state_.ServerTime; }
  std::int32_t GetServerTimeReceived() const override { return state_.ServerTimeReceived; }
  std::optional<std::string> GetNonceSession() const override { return state_.NonceSession; }
  // A missing value reads as an empty string here, whereas GetNonceSession keeps missing and empty
  // apart.
  std::string GetNonceValue() const override { return state_.NonceValue.value_or(""); }
  void SetServerTime(std::int32_t time) override { Set(state_.ServerTime, time); }
  void SetServerTimeReceived(std::int32_t time) override { Set(state_.ServerTimeReceived, time); }
  void SetNonceValue(const std::string& nonceValue) override { Set(state_.NonceValue, nonceValue); }
  void SetNonceSession(const std::string& nonceSession) override { Set(state_.NonceSession, nonceSession); }

 private:
  // Changes memory first, then writes everything. An answer with both a nonce and a time therefore
  // leads to four saves.
  template <class Member, class T>
  void Set(Member& member, const T& value) {
    member = value;
    storage_.Save(state_);
  }
  // Must stay declared before state_, which is loaded from it during construction.
  LocalStorageJSONObject<PersistedState> storage_;
  PersistedState state_;
};

class INonce {
 public:
  virtual ~INonce() = default;
  virtual void HandleNonceData(const CloudResponseObject& data) = 0;
};
class Nonce final : public INonce {
 public:
  explicit Nonce(IPersistedStateHandler& handler) : persistedStateHandler_(handler) {}
  void HandleNonceData(const CloudResponseObject& data) override;

 private:
  IPersistedStateHandler& persistedStateHandler_;
};

class IServerTime {
 public:
  virtual ~IServerTime() = default;
  virtual void HandleServerTime(const CloudResponseObject& data) = 0;
  // Carries the server's time, not the time of its receipt.
  engine::Event<std::int32_t> ServerTimeUpdated;
};
class ServerTime final : public IServerTime {
 public:
  ServerTime(IPersistedStateHandler& handler, const IQuellarDateTime& clock)
      : persistedStateHandler_(handler), clock_(clock) {}
  void HandleServerTime(const CloudResponseObject& data) override;

 private:
  IPersistedStateHandler& persistedStateHandler_;
  const IQuellarDateTime& clock_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
