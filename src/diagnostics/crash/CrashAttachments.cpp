/*
 * Gathers texts from the registered providers, attaches them to the crash reporting session and
 * keeps them as a file until a server has taken it. ProcessAndUploadAttachments leads: it reads
 * the providers, stores all their texts under one new id, publishes the address that belongs to
 * that id and starts the upload. The upload goes through every stored file, so those that failed
 * before are tried again.
 */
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

// Names must be unique because ReadAttachments uses them as keys. A second provider of the same
// name is refused before the list changes.
void CrashAttachmentDataProviderRegistry::Register(std::shared_ptr<ICrashAttachmentDataProvider> provider) {
  for (const auto& known : providers_)
    if (known->GetName() == provider->GetName())
      throw engine::ArgumentError("Attachment with name " + known->GetName() + " is already registered");
  providers_.push_back(std::move(provider));
}

CrashAttachmentsStorage::CrashAttachmentsStorage()
    : folder_(engine::storage::persistentFolder() + "/CrashAttachments/") {
  std::error_code refused;  // then storing fails, and is told
  fs::create_directories(folder_, refused);
}

// Wraps the text in an object with the one field "Data", which Load takes out again.
void CrashAttachmentsStorage::Store(const std::string& data, const std::string& id) const {
  engine::storage::replaceFile(FileOf(id), jsonEncode(engine::Table{{"Data", data}}));
}

void CrashAttachmentsStorage::Delete(const std::string& id) const {
  std::error_code none;
  fs::remove(FileOf(id), none);
}

// Lists "abc.json" as "abc", sorted because a folder has no order of its own. A folder that can't
// be opened gives an empty list. The result is a copy, so UploadAll can delete files while it goes
// through it.
std::vector<std::string> CrashAttachmentsStorage::GetIds() const {
  std::vector<std::string> ids;
  std::error_code none;
  for (const auto& entry : fs::directory_iterator(folder_, none))
    if (entry.path().extension() == ".json") ids.push_back(entry.path().stem().string());
  std::sort(ids.begin(), ids.end());
  return ids;
}

// An engine::Error while reading or decoding gives an empty text, which UploadAll takes as nothing
// left to send.
std::string CrashAttachmentsStorage::Load(const std::string& id) const {
  try {
    return jsonDecode(engine::resources::readFile(FileOf(id)))["Data"].text();
  } catch (const engine::Error&) {
    return {};
  }
}

void CrashAttachmentsUploading::UploadAttachments() {
  // While a run is still going a further call does nothing, so no file is sent by two runs at
  // once.
  if (setup_.CrashAttachmentUrl.empty() || !fiber_->IsTerminated()) return;
  fiber_->Start(UploadAll());
}

Step CrashAttachmentsUploading::UploadAll() {
  for (const std::string& id : storage_->GetIds()) {
    const std::string content = storage_->Load(id);
    EnumeratorResult<bool> done;
    // Empty content counts as done and its file is deleted without a request. Otherwise Upload
    // decides: after a 204 the file goes, after a 500 it stays for a later run, and the loop moves
    // on to the next either way.
    done.set(content.empty());
    if (!content.empty()) co_yield Upload(id + ".json", content, done);
    if (done) storage_->Delete(id);
  }
}

// For game "g1" and file "abc.json" the signed text is "g1_abc.json"; the result is 64 hex digits.
std::string CrashAttachmentsUploading::GenerateSignature(const EmbraceInitializationData& setup,
                                                         const std::string& fileName) {
  namespace codecs = engine::codecs;
  return codecs::toHex(codecs::hmacSha256(setup.HmacSignatureSecret, setup.GameId + "_" + fileName));
}

// Name and content are taken by value, since the fiber still needs them after its first pause. A
// version code that is no number is sent as 0, and an unknown install id is left out.
Step CrashAttachmentsUploading::Upload(std::string fileName, std::string content,
                                       EnumeratorResult<bool> success) {
  engine::Table context{
      {"packageName", systemInfo_.GetPackageName()},
      {"versionCode", std::int64_t{StringExtensions::ParseInt32(systemInfo_.GetVersionCode()).value_or(0)}},
      {"versionName", systemInfo_.GetVersionName()},
      {"deviceUid", systemInfo_.GetDeviceId()},
      {"deviceType", systemInfo_.GetDeviceType()}};
  if (const std::optional<std::string> id = installId_.Get()) context.set("installId", *id);
  const engine::Table body{{"game", setup_.GameId},
                           {"fileName", fileName},
                           {"content", std::move(content)},
                           {"context", std::move(context)}};
  const std::shared_ptr<engine::web::Answer> answer =
      engine::web::send({.method = "POST",
                         .address = setup_.CrashAttachmentUrl,
                         .headers = {{"Content-Type", "application/json"},
                                     {"x-quellar-crash-signature", GenerateSignature(setup_, fileName)}},
                         .body = jsonEncode(body)});
  co_yield answer;
  success.set(answer->status() >= 200 && answer->status() < 300);
}

// One that fails tells why in place of its data.
engine::Table CrashAttachmentsService::ReadAttachments() const {
  engine::Table texts;
  // Goes through a copy, so a provider that registers another one meanwhile doesn't upset the
  // loop. The inner catch still knows the name; the outer one is for a provider whose GetName
  // fails.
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
  // Runs one stage by itself: a failure becomes a breadcrumb and the next stage still has its
  // turn.
  auto step = [this](const char* name, auto work) {
    try {
      work();
    } catch (...) {
      embrace_->LogBreadcrumb(std::string("CrashAttachmentsService/") + name +
                              " failed: " + engine::describe(std::current_exception()));
    }
  };
  const engine::Table attachments = ReadAttachments();
  step("AttachAttachmentsToSession", [&] {
    for (const auto& [name, text] : attachments) embrace_->SetSessionProperty(name, text.text());
  });
  step("CreateAndStoreCrashAttachment", [&] {
    const std::string id = engine::codecs::randomGuid();
    storage->Store(jsonEncode(attachments), id);
    // Set only after Store has returned, so that no session points to a file that couldn't be
    // written.
    embrace_->SetSessionProperty("CRASH_ATTACHMENT_URL", liveOperationsUrl_ + gameId_ +
                                                             "/crash-attachments/production/" + id + ".json");
  });
  step("UploadAttachments", [&] {
    // If the uploader is already gone, the file stays in the folder for a later run.
    if (const auto uploading = uploader_.lock()) uploading->UploadAttachments();
  });
}

}  // namespace QuellarModules::Embrace
