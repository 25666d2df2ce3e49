#include "cloud/sync/UserSettingsBackup.h"

#include <fmt/format.h>

#include "engine/storage/Codecs.h"
#include "engine/web/WebRequest.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/fibers/FiberHelper.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/logging/Logger.h"
#include "foundation/reflection/SchemaAttributes.h"
#include "foundation/runtime/DateHelper.h"

namespace Quellar::WebClient {

void WebForm::AddField(const std::string& key, const std::string& value) {
  if (!Fields.emplace(key, value).second)
    throw engine::ArgumentError("The form has a field " + key + " already");
}

std::string_view NameOf(HttpMethod method) {
  constexpr std::string_view names[] = {"Get", "Post", "Put", "Delete"};
  return names[std::size_t(method)];
}

void WebRequestSender::SendRequest(HttpRequest request, OnResponse onResponse) {
  if (fiber_->IsTerminated()) fiber_->Start(Send(std::move(request), std::move(onResponse)));
}

Step WebRequestSender::Send(HttpRequest request, OnResponse onResponse) {
  if (request.Method != HttpMethod::Post)
    throw engine::NotImplementedError(fmt::format("Method {} is not supported yet.", NameOf(request.Method)));
  engine::web::Request post{.method = "POST", .address = request.Url};
  post.headers.assign(request.Headers.begin(), request.Headers.end());
  if (request.WebForm) {
    for (const auto& [name, value] : request.WebForm->Fields) post.form.push_back({name, value, "", ""});
    if (const auto& file = request.WebForm->BinaryData)
      post.form.push_back({file->FieldName, file->Bytes, file->FileName, file->MimeType});
  }
  std::shared_ptr<engine::web::Answer> answer = engine::web::send(std::move(post));
  while (!answer->done()) co_yield nullptr;
  if (onResponse)
    onResponse(answer->status() == 0 ? HttpResponse::WithNetworkError()
                                     : HttpResponse::WithBody(answer->status(), answer->bytes()));
}

}  // namespace Quellar::WebClient

namespace QuellarModules::UserSettingsBackup {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"UserSettingsBackup"}, outcome{"Configuration"};
constexpr const char* retryTimer = "backupRetry";
using QuellarLogging::Log;

}  // namespace

BUILDER(UserSettingsBackupSystemBuilder)
using Description = JsonSchemaGeneration::DescriptionAttribute;
TYPE(Configuration, QuellarModules::Configuration::ConfigProvider{"BackupConfiguration"},
     on("Enabled", Description{"Copies are sent at all"}),
     on("BackupInterval", Description{"Seconds between two copies"}),
     on("RetryInterval", Description{"Seconds until a failed copy is tried again, -1 for never"}),
     on("LevelRequired", Description{"The level from which on copies are sent"}))

ConfigurationUserSettingsBackupStrategy::ConfigurationUserSettingsBackupStrategy(
    ConfigGetter configuration, const IUserLevelProvider& levels, const IQuellarDateTime& clock)
    : configuration_(configuration), levels_(levels), clock_(clock), snapshot_(clock.UtcNow()) {
  snapshot_.ticks -= configuration.Get()->BackupInterval * DateHelper::ticksPerSecond;
}

bool ConfigurationUserSettingsBackupStrategy::IsEnabled() const {
  const auto config = configuration_.Get();
  return config->Enabled && levels_.GetFurthestUnlockedLevelHumanNumber() >= config->LevelRequired &&
         clock_.UtcNow().ticks - snapshot_.ticks >= config->BackupInterval * DateHelper::ticksPerSecond;
}

std::string GzipStringCompressor::CompressToBytes(const std::string& text) const {
  return engine::codecs::gzip(text);
}

std::string HmacRequestSignatureGenerator::Generate(const std::string& userSettingsJson) const {
  engine::Table request;
  if (sender_.installId.IsSet())
    request.set("installId", *sender_.installId.Get());
  else
    request.set("deviceUid", sender_.systemInfo.GetDeviceId());
  request.set("game", sender_.data.GameId);
  request.set("userSettings", engine::codecs::toBase64(sender_.compressor.CompressToBytes(userSettingsJson)));
  return engine::codecs::toHex(
      engine::codecs::hmacSha256(sender_.data.HmacSignatureSecret, jsonEncode(std::move(request))));
}

WebForm CompressedBackupWebFormFactory::Create(const std::string& userSettingsJson) const {
  WebForm form;
  if (sender_.installId.IsSet())
    form.AddField("installId", *sender_.installId.Get());
  else
    form.AddField("deviceUid", sender_.systemInfo.GetDeviceId());
  form.AddField("game", sender_.data.GameId);
  form.BinaryData = {"userSettings", sender_.compressor.CompressToBytes(userSettingsJson),
                     "userSettings.gzip", "application/gzip"};
  return form;
}

void BackupHttpResponseHandler::Handle(const HttpResponse& response, const OnSuccess& onSuccess,
                                       const OnError& onError) const {
  auto fail = [&](const engine::Error& error) {
    if (onError) onError(error);
  };
  if (response.WasNetworkError) return fail(NetworkErrorException());
  if (response.HasFailed()) return fail(CouldNotBackupUserSettingsException(response.Body));
  if (response.Body.empty())
    return fail(CouldNotBackupUserSettingsException(
        fmt::format("Invalid response body with status code {0}", response.StatusCode)));
  const engine::Value body = JSON::MiniJsonExtensions::hashtableFromJson(response.Body);
  if (!body.isTable()) return fail(CouldNotBackupUserSettingsException(response.Body));
  const double code = body["returnCode"].number();
  if (code == 10 || code == -7) return fail(CouldNotBackupUserSettingsException(response.Body));
  if (code != 0)
    Log::Warning(outcome, [&] { return fmt::format("Backup returnCode {0} is not being handled", code); });
  else if (onSuccess)
    onSuccess();
}

void CompressedBackupService::Backup(const std::string& userSettings, OnSuccess onSuccess, OnError onError) {
  Quellar::WebClient::HttpRequest request;
  request.Url = data_.UserSettingsBackupUrl + "/save";
  request.WebForm = forms_.Create(userSettings);
  request.Headers["x-quellar-backup-signature"] = signatures_.Generate(userSettings);
  Log::Info(LogCategory, [&] {
    return fmt::format("Sending Request: \nUrl: {}\nMethod: {}", request.Url, NameOf(request.Method));
  });
  webClient_.Send(std::move(request), [this, onSuccess, onError](const HttpResponse& response) {
    responses_.Handle(response, onSuccess, onError);
  });
}

UserSettingsBackupManager::UserSettingsBackupManager(IUserSettings& settings, ConfigGetter configuration,
                                                     ITimeTracker& timers, IBackupService& service,
                                                     IUserSettingsBackupStrategy& strategy)
    : settings_(settings),
      configuration_(configuration),
      timers_(timers),
      service_(service),
      strategy_(strategy) {
  checkFiber_->Start(Check());
}

UserSettingsBackupManager::~UserSettingsBackupManager() {
  for (const auto& fiber : {requestFiber_, checkFiber_}) Fiber::TerminateIfAble(fiber);
}

std::string UserSettingsBackupManager::GetUserSettingsAsJson() const {
  engine::Value privateSettings, publicSettings;
  settings_.UserSettingsToHashTable(privateSettings, publicSettings);
  return jsonEncode(engine::Table{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}});
}

void UserSettingsBackupManager::CreateNewBackup() {
  if (BackupEnabled()) requestFiber_->Start(UploadUserSettings(GetUserSettingsAsJson()));
}

Step UserSettingsBackupManager::SynchronizeIfAllowed() {
  if (BackupEnabled()) co_yield UploadUserSettings(GetUserSettingsAsJson());
}

Step UserSettingsBackupManager::UploadUserSettings(std::string json) {
  if (!strategy_.IsEnabled()) co_return;
  if (Config()->RetryInterval != -1)
    if (std::shared_ptr<ITimer> timer = timers_.GetTimer(retryTimer))
      co_yield FiberHelper::Wait(float(timer->GetTimeLeftInSeconds()));
  strategy_.Reset();
  needToUpload_ = false;
  service_.Backup(
      json, [] { Log::Info(outcome, [] { return "Uploading success"; }); },
      [this](const engine::Error& error) {
        if (const std::int32_t retry = Config()->RetryInterval; retry != -1) {
          timers_.AddTimer(retryTimer, retry);
          needToUpload_ = true;
        }
        Log::Warning(outcome, [&] { return std::string("Uploading failed : ") + error.what(); });
      });
}

Step UserSettingsBackupManager::Check() {
  for (;; co_yield FiberHelper::Wait(1))
    if (needToUpload_ && strategy_.IsEnabled() && requestFiber_->IsTerminated())
      requestFiber_->Start(UploadUserSettings(GetUserSettingsAsJson()));
}

namespace {

class UserSettingsBackupAppLifeCycleHandler final {
 public:
  UserSettingsBackupAppLifeCycleHandler(IUserSettingsBackup& backup, IApplicationLifeCycleEvents& lifeCycle) {
    auto start = [this, &backup] {
      if (fiber_->IsTerminated()) fiber_->Start(backup.SynchronizeIfAllowed());
    };
    tokens_[0] = lifeCycle.BootCompleted.add(start);
    tokens_[1] = lifeCycle.ApplicationWillEnterForeground.add(start);
  }
  ~UserSettingsBackupAppLifeCycleHandler() { Fiber::TerminateIfAble(fiber_); }

 private:
  std::shared_ptr<Fiber> fiber_ = Fiber::Create();
  engine::ScopedToken tokens_[2];
};

}  // namespace

UserSettingsBackupSystem UserSettingsBackupSystemBuilder::Build(UserSettingsBackupNeeds needs) {
  struct Parts {
    Parts(const UserSettingsBackupNeeds& needs, ConfigGetter configuration)
        : data(*needs.data),
          sender{data, *needs.systemInfo, *needs.installId, compressor},
          strategy(configuration, *needs.levels, clock),
          manager(*needs.settings, configuration, *needs.timers, service, strategy),
          lifeCycleHandler(manager, *needs.lifeCycle) {}
    IUserSettingsBackupInitializationData data;
    QuellarDateTime clock;
    GzipStringCompressor compressor;
    Sender sender;
    ConfigurationUserSettingsBackupStrategy strategy;
    CompressedBackupWebFormFactory forms{sender};
    HmacRequestSignatureGenerator signatures{sender};
    BackupHttpResponseHandler responses;
    std::unique_ptr<IWebClient> webClient = Quellar::WebClient::WebClientFactory::Create();
    CompressedBackupService service{data, forms, signatures, responses, *webClient};
    UserSettingsBackupManager manager;
    UserSettingsBackupAppLifeCycleHandler lifeCycleHandler;
  };
  return {std::make_shared<Parts>(needs, needs.configuration->GetConfiguration<Configuration>())};
}

}  // namespace QuellarModules::UserSettingsBackup
