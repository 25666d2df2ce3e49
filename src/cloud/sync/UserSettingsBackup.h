#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "diagnostics/device/InstallId.h"
#include "diagnostics/timers/TimeTracker.h"
#include "engine/core/Errors.h"
#include "foundation/configuration/Configuration.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/UserSettings.h"
#include "foundation/runtime/Platform.h"

// A small client for forms, one request at a time.
namespace Quellar::WebClient {

struct BinaryData {
  std::string FieldName, Bytes, FileName, MimeType;
};
struct WebForm {
  std::map<std::string, std::string> Fields;
  std::optional<WebClient::BinaryData> BinaryData;                  // the last one added
  void AddField(const std::string& key, const std::string& value);  // a key twice is an ArgumentError
};
enum class HttpMethod : std::int32_t { Get, Post, Put, Delete };
std::string_view NameOf(HttpMethod method);
struct HttpRequest {
  HttpMethod Method = HttpMethod::Post;
  std::string Url;
  std::optional<WebClient::WebForm> WebForm;
  std::map<std::string, std::string> Headers;
};
struct HttpResponse {
  std::int64_t StatusCode = -1;
  std::string Body;
  bool WasNetworkError = false;
  static HttpResponse WithNetworkError() { return {-1, "", true}; }
  static HttpResponse WithBody(std::int64_t statusCode, std::string body) {
    return {statusCode, std::move(body), false};
  }
  bool WasSuccessful() const { return StatusCode < 400; }
  bool HasFailed() const { return StatusCode > 399; }
};

using OnResponse = std::function<void(const HttpResponse&)>;
class IWebRequestSender {
 public:
  virtual ~IWebRequestSender() = default;
  virtual void SendRequest(HttpRequest request, OnResponse onResponse) = 0;
};
// While one is under way another is dropped, without an answer.
class WebRequestSender final : public IWebRequestSender {
 public:
  ~WebRequestSender() override { Fiber::TerminateIfAble(fiber_); }
  void SendRequest(HttpRequest request, OnResponse onResponse) override;

 private:
  Step Send(HttpRequest request, OnResponse onResponse);
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
};
class IWebClient {
 public:
  virtual ~IWebClient() = default;
  virtual void Send(HttpRequest httpRequest, OnResponse onResponse) = 0;
};
class EngineHttpWebClient final : public IWebClient {
 public:
  explicit EngineHttpWebClient(std::unique_ptr<IWebRequestSender> sender) : sender_(std::move(sender)) {}
  void Send(HttpRequest request, OnResponse onResponse) override {
    sender_->SendRequest(std::move(request), std::move(onResponse));
  }

 private:
  std::unique_ptr<IWebRequestSender> sender_;
};
struct WebClientFactory {
  static std::unique_ptr<IWebClient> Create() {
    return std::make_unique<EngineHttpWebClient>(std::make_unique<WebRequestSender>());
  }
};

}  // namespace Quellar::WebClient

// Sends a copy of the player's document to a backup service, now and then.
namespace QuellarModules::UserSettingsBackup {

using Foundation::IApplicationLifeCycleEvents;
using Quellar::WebClient::HttpResponse;
using Quellar::WebClient::IWebClient;
using Quellar::WebClient::WebForm;

struct Configuration {
  bool Enabled = false;
  std::int32_t BackupInterval = 0;  // seconds, as below
  std::int32_t RetryInterval = 0;   // -1: no retry
  std::int32_t LevelRequired = 0;
  void fields(Fields& f) {
    f("Enabled", Enabled), f("BackupInterval", BackupInterval), f("RetryInterval", RetryInterval);
    f("LevelRequired", LevelRequired);
  }
};
using ConfigGetter = QuellarModules::Configuration::IConfigGetter<Configuration>;

struct IUserSettingsBackupInitializationData {
  std::string UserSettingsBackupUrl, GameId, HmacSignatureSecret;
};
class IUserLevelProvider {
 public:
  virtual ~IUserLevelProvider() = default;
  virtual std::int32_t GetFurthestUnlockedLevelHumanNumber() const = 0;
};

struct NetworkErrorException : engine::Error {
  NetworkErrorException() : Error("Connection seems to be unstable") {}
  const char* kindName() const override { return "NetworkErrorException"; }
};
struct CouldNotBackupUserSettingsException : engine::Error {
  using Error::Error;
  const char* kindName() const override { return "CouldNotBackupUserSettingsException"; }
};
using OnSuccess = std::function<void()>;
using OnError = std::function<void(const engine::Error&)>;

class IUserSettingsBackupStrategy {
 public:
  virtual ~IUserSettingsBackupStrategy() = default;
  virtual bool IsEnabled() const = 0;
  virtual void Reset() = 0;  // one was sent now
};
class ConfigurationUserSettingsBackupStrategy final : public IUserSettingsBackupStrategy {
 public:
  ConfigurationUserSettingsBackupStrategy(ConfigGetter configuration, const IUserLevelProvider& levels,
                                          const IQuellarDateTime& clock);
  bool IsEnabled() const override;
  void Reset() override { snapshot_ = clock_.UtcNow(); }

 private:
  ConfigGetter configuration_;
  const IUserLevelProvider& levels_;
  const IQuellarDateTime& clock_;
  engine::DateTime snapshot_;
};

class IStringCompressor {
 public:
  virtual ~IStringCompressor() = default;
  virtual std::string CompressToBytes(const std::string& text) const = 0;
};
class GzipStringCompressor final : public IStringCompressor {
 public:
  std::string CompressToBytes(const std::string& text) const override;
};
class IRequestSignatureGenerator {
 public:
  virtual ~IRequestSignatureGenerator() = default;
  virtual std::string Generate(const std::string& userSettingsJson) const = 0;
};
class IBackupWebFormFactory {
 public:
  virtual ~IBackupWebFormFactory() = default;
  virtual WebForm Create(const std::string& userSettingsJson) const = 0;
};
// Who sends, in form and signature alike.
struct Sender {
  const IUserSettingsBackupInitializationData& data;
  const ISystemInfo& systemInfo;
  const IInstallId& installId;
  const IStringCompressor& compressor;
};
class HmacRequestSignatureGenerator final : public IRequestSignatureGenerator {
 public:
  explicit HmacRequestSignatureGenerator(Sender sender) : sender_(sender) {}
  std::string Generate(const std::string& userSettingsJson) const override;

 private:
  Sender sender_;
};
class CompressedBackupWebFormFactory final : public IBackupWebFormFactory {
 public:
  explicit CompressedBackupWebFormFactory(Sender sender) : sender_(sender) {}
  WebForm Create(const std::string& userSettingsJson) const override;

 private:
  Sender sender_;
};

class IBackupHttpResponseHandler {
 public:
  virtual ~IBackupHttpResponseHandler() = default;
  virtual void Handle(const HttpResponse& response, const OnSuccess& onSuccess,
                      const OnError& onError) const = 0;
};
class BackupHttpResponseHandler final : public IBackupHttpResponseHandler {
 public:
  void Handle(const HttpResponse& response, const OnSuccess& onSuccess,
              const OnError& onError) const override;
};

class IBackupService {
 public:
  virtual ~IBackupService() = default;
  virtual void Backup(const std::string& userSettings, OnSuccess onSuccess, OnError onError) = 0;
};
class CompressedBackupService final : public IBackupService {
 public:
  CompressedBackupService(const IUserSettingsBackupInitializationData& data,
                          const IBackupWebFormFactory& forms, const IRequestSignatureGenerator& signatures,
                          const IBackupHttpResponseHandler& responses, IWebClient& webClient)
      : data_(data), forms_(forms), signatures_(signatures), responses_(responses), webClient_(webClient) {}
  void Backup(const std::string& userSettings, OnSuccess onSuccess, OnError onError) override;

 private:
  const IUserSettingsBackupInitializationData& data_;
  const IBackupWebFormFactory& forms_;
  const IRequestSignatureGenerator& signatures_;
  const IBackupHttpResponseHandler& responses_;
  IWebClient& webClient_;
};

class IUserSettingsBackup {
 public:
  virtual ~IUserSettingsBackup() = default;
  virtual Step SynchronizeIfAllowed() = 0;
};
class UserSettingsBackupManager final : public IUserSettingsBackup {
 public:
  UserSettingsBackupManager(IUserSettings& settings, ConfigGetter configuration, ITimeTracker& timers,
                            IBackupService& service, IUserSettingsBackupStrategy& strategy);
  ~UserSettingsBackupManager() override;
  bool BackupEnabled() const { return strategy_.IsEnabled(); }
  std::shared_ptr<const Configuration> Config() const { return configuration_.Get(); }
  void CreateNewBackup();
  Step SynchronizeIfAllowed() override;

 private:
  std::string GetUserSettingsAsJson() const;
  Step UploadUserSettings(std::string json);
  Step Check();
  IUserSettings& settings_;
  ConfigGetter configuration_;
  ITimeTracker& timers_;
  IBackupService& service_;
  IUserSettingsBackupStrategy& strategy_;
  bool needToUpload_ = false;
  std::shared_ptr<Fiber> requestFiber_ = Fiber::Create(), checkFiber_ = Fiber::Create();
};

struct UserSettingsBackupNeeds {
  const IUserSettingsBackupInitializationData* data;
  IUserSettings* settings;
  QuellarModules::Configuration::IConfigurationGetterFactory* configuration;
  ITimeTracker* timers;
  IApplicationLifeCycleEvents* lifeCycle;
  const ISystemInfo* systemInfo;
  const IUserLevelProvider* levels;
  const IInstallId* installId;
};
struct UserSettingsBackupSystem {
  std::shared_ptr<void> parts;
};
struct UserSettingsBackupSystemBuilder {
  static UserSettingsBackupSystem Build(UserSettingsBackupNeeds needs);
};

}  // namespace QuellarModules::UserSettingsBackup
