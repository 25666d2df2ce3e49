#include "diagnostics/crash/CrashAttachments.h"

#include <algorithm>
#include <filesystem>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "engine/web/WebRequest.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/text/Texts.h"

namespace QuellarModules::Embrace {

namespace fs = std::filesystem;

void CrashAttachmentDataProviderRegistry::Register(std::shared_ptr<ICrashAttachmentDataProvider> provider) {
  for (const auto& known : providers)
    if (known->GetName() == provider->GetName())
      throw engine::ArgumentError("Attachment with name " + known->GetName() + " is already registered");
  providers.push_back(std::move(provider));
}

CrashAttachmentsStorage::CrashAttachmentsStorage()
    : folder(engine::storage::persistentFolder() + "/CrashAttachments/") {
  std::error_code refused;  // then storing fails, and is told
  fs::create_directories(folder, refused);
}

void CrashAttachmentsStorage::Store(const std::string& data, const std::string& id) const {
  engine::storage::replaceFile(FileOf(id), jsonEncode(engine::Table{{"Data", data}}));
}

void CrashAttachmentsStorage::Delete(const std::string& id) const {
  std::error_code none;
  fs::remove(FileOf(id), none);
}

std::vector<std::string> CrashAttachmentsStorage::GetIds() const {
  std::vector<std::string> ids;
  std::error_code none;
  for (const auto& entry : fs::directory_iterator(folder, none))
    if (entry.path().extension() == ".json") ids.push_back(entry.path().stem().string());
  std::sort(ids.begin(), ids.end());
  return ids;
}

std::string CrashAttachmentsStorage::Load(const std::string& id) const {
  try {
    return jsonDecode(engine::resources::readFile(FileOf(id)))["Data"].text();
  } catch (const engine::Error&) {
    return {};
  }
}

void CrashAttachmentsUploading::UploadAttachments() {
  if (setup.CrashAttachmentUrl.empty() || !fiber->IsTerminated()) return;
  fiber->Start(UploadAll());
}

Step CrashAttachmentsUploading::UploadAll() {
  for (const std::string& id : storage->GetIds()) {
    const std::string content = storage->Load(id);
    EnumeratorResult<bool> done;
    done.set(content.empty());
    if (!content.empty()) co_yield Upload(id + ".json", content, done);
    if (done) storage->Delete(id);
  }
}

std::string CrashAttachmentsUploading::GenerateSignature(const EmbraceInitializationData& setup,
                                                         const std::string& fileName) {
  namespace codecs = engine::codecs;
  return codecs::toHex(codecs::hmacSha256(setup.HmacSignatureSecret, setup.GameId + "_" + fileName));
}

Step CrashAttachmentsUploading::Upload(std::string fileName, std::string content,
                                       EnumeratorResult<bool> success) {
  engine::Table context{
      {"packageName", systemInfo.GetPackageName()},
      {"versionCode", std::int64_t{StringExtensions::ParseInt32(systemInfo.GetVersionCode()).value_or(0)}},
      {"versionName", systemInfo.GetVersionName()},
      {"deviceUid", systemInfo.GetDeviceId()},
      {"deviceType", systemInfo.GetDeviceType()}};
  if (const std::optional<std::string> id = installId.Get()) context.set("installId", *id);
  const engine::Table body{{"game", setup.GameId},
                           {"fileName", fileName},
                           {"content", std::move(content)},
                           {"context", std::move(context)}};
  const std::shared_ptr<engine::web::Answer> answer =
      engine::web::send({.method = "POST",
                         .address = setup.CrashAttachmentUrl,
                         .headers = {{"Content-Type", "application/json"},
                                     {"x-quellar-crash-signature", GenerateSignature(setup, fileName)}},
                         .body = jsonEncode(body)});
  co_yield answer;
  success.set(answer->status() >= 200 && answer->status() < 300);
}

// One that fails tells why in place of its data.
engine::Table CrashAttachmentsService::ReadAttachments() const {
  engine::Table texts;
  for (const auto& provider : std::vector(registry->GetAll())) try {
      const std::string name = provider->GetName();
      try {
        texts.set(name, provider->GetData());
      } catch (...) {
        texts.set(name, engine::describe(std::current_exception()));
      }
    } catch (...) {
      texts.set("brokenAttachment", engine::describe(std::current_exception()));
    }
  return texts;
}

void CrashAttachmentsService::ProcessAndUploadAttachments() {
  auto step = [this](const char* name, auto work) {
    try {
      work();
    } catch (...) {
      embrace->LogBreadcrumb(std::string("CrashAttachmentsService/") + name +
                             " failed: " + engine::describe(std::current_exception()));
    }
  };
  const engine::Table attachments = ReadAttachments();
  step("AttachAttachmentsToSession", [&] {
    for (const auto& [name, text] : attachments) embrace->SetSessionProperty(name, text.text());
  });
  step("CreateAndStoreCrashAttachment", [&] {
    const std::string id = engine::codecs::randomGuid();
    storage->Store(jsonEncode(attachments), id);
    embrace->SetSessionProperty("CRASH_ATTACHMENT_URL",
                                liveOperationsUrl + gameId + "/crash-attachments/production/" + id + ".json");
  });
  step("UploadAttachments", [&] {
    if (const auto uploading = uploader.lock()) uploading->UploadAttachments();
  });
}

}  // namespace QuellarModules::Embrace
