#pragma once

#include <memory>
#include <string>
#include <vector>

#include "diagnostics/crash/CrashMonitoring.h"
#include "diagnostics/device/InstallId.h"
#include "engine/types/Value.h"
#include "foundation/boot/SetupData.h"
#include "foundation/device/SystemInfo.h"
#include "foundation/fibers/Fiber.h"

// Something that helps to understand a crash; asked for when one happens.
class ICrashAttachmentDataProvider {
 public:
  virtual ~ICrashAttachmentDataProvider() = default;
  virtual std::string GetName() const = 0;
  virtual std::string GetData() const = 0;
};

class ICrashAttachmentDataProviderRegistry {
 public:
  virtual ~ICrashAttachmentDataProviderRegistry() = default;
  virtual void Register(std::shared_ptr<ICrashAttachmentDataProvider> provider) = 0;  // each name once
  virtual const std::vector<std::shared_ptr<ICrashAttachmentDataProvider>>& GetAll() const = 0;
};

namespace QuellarModules::Embrace {

class CrashAttachmentDataProviderRegistry final : public ICrashAttachmentDataProviderRegistry {
 public:
  void Register(std::shared_ptr<ICrashAttachmentDataProvider> provider) override;
  const std::vector<std::shared_ptr<ICrashAttachmentDataProvider>>& GetAll() const override {
    return providers_;
  }

 private:
  std::vector<std::shared_ptr<ICrashAttachmentDataProvider>> providers_;
};

// Attachments wait here, a file each, until the service has them.
class CrashAttachmentsStorage final {
 public:
  CrashAttachmentsStorage();
  void Store(const std::string& data, const std::string& id) const;
  void Delete(const std::string& id) const;
  std::vector<std::string> GetIds() const;
  std::string Load(const std::string& id) const;  // empty when it can't be read

 private:
  std::string FileOf(const std::string& id) const { return folder_ + id + ".json"; }
  const std::string folder_;
};

// Sends all that is stored, one after another. What is refused waits for the next start.
class CrashAttachmentsUploading final {
 public:
  CrashAttachmentsUploading(std::shared_ptr<const CrashAttachmentsStorage> storage,
                            EmbraceInitializationData setup, const ISystemInfo& systemInfo,
                            const IInstallId& installId)
      : storage_(std::move(storage)),
        setup_(std::move(setup)),
        systemInfo_(systemInfo),
        installId_(installId) {}
  ~CrashAttachmentsUploading() { Fiber::TerminateIfAble(fiber_); }
  void UploadAttachments();

  static std::string GenerateSignature(const EmbraceInitializationData& setup, const std::string& fileName);

 private:
  Step UploadAll();
  Step Upload(std::string fileName, std::string content, EnumeratorResult<bool> success);

  const std::shared_ptr<const CrashAttachmentsStorage> storage_;
  const EmbraceInitializationData setup_;
  const ISystemInfo& systemInfo_;
  const IInstallId& installId_;
  std::shared_ptr<Fiber> fiber_ = Fiber::Create(FiberBucket::Update);
};

// What happens to the attachments at a crash. Each step may fail alone.
class CrashAttachmentsService final {
 public:
  CrashAttachmentsService(std::string gameId, std::shared_ptr<IEmbrace> embrace)
      : gameId_(std::move(gameId)), embrace_(std::move(embrace)) {}
  void ProcessAndUploadAttachments();
  // Until then nothing is sent, only stored. `liveOperations` is where developers find it.
  void SetCrashAttachmentsUploader(std::weak_ptr<CrashAttachmentsUploading> uploading,
                                   const std::string& liveOperations) {
    uploader_ = std::move(uploading);
    liveOperationsUrl_ = liveOperations;
  }

  const std::shared_ptr<CrashAttachmentDataProviderRegistry> registry =
      std::make_shared<CrashAttachmentDataProviderRegistry>();
  const std::shared_ptr<const CrashAttachmentsStorage> storage =
      std::make_shared<const CrashAttachmentsStorage>();

 private:
  engine::Table ReadAttachments() const;

  const std::string gameId_;
  const std::shared_ptr<IEmbrace> embrace_;
  std::string liveOperationsUrl_;
  std::weak_ptr<CrashAttachmentsUploading> uploader_;
};

}  // namespace QuellarModules::Embrace
