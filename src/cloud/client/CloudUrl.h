/*
 * Chooses between the configured service address and a stored one. The cache loads the stored
 * address once at construction, answers from memory and writes through on a change; the provider
 * asks the cache on each call, so a new address counts from the next call on.
 */
#pragma once

#include <memory>
#include <string>

#include "foundation/prefs/LocalStorage.h"

// The address that the service is asked at. One that was stored takes the place of the configured one.
namespace QuellarModules::QuellarCloud::CloudUrlProviding {

struct PersistableCloudUrl {
  std::string CloudUrl;
  void fields(engine::Fields& f) { f("cloudUrl", CloudUrl); }
};

class IPersistableCloudUrlCache {
 public:
  virtual ~IPersistableCloudUrlCache() = default;
  virtual const std::string& GetCloudUrl() const = 0;  // empty when none is stored
  virtual void SetCloudUrl(const std::string& cloudUrl) = 0;
};
class PersistableCloudUrlCache final : public IPersistableCloudUrlCache {
 public:
  PersistableCloudUrlCache() : cached_(storage_.Load()) {}
  const std::string& GetCloudUrl() const override { return cached_.CloudUrl; }
  void SetCloudUrl(const std::string& cloudUrl) override {
    // An unchanged address causes no write.
    if (cloudUrl == cached_.CloudUrl) return;
    cached_.CloudUrl = cloudUrl;
    storage_.Save(cached_);
  }

 private:
  // Must be declared before cached_, whose initial value is loaded through it.
  LocalStorageJSONObject<PersistableCloudUrl> storage_{
      std::make_shared<PlayerPrefsSignedString>("GameWebService", "ChangedCloudUrl")};
  PersistableCloudUrl cached_;
};

class ICloudUrlProvider {
 public:
  virtual ~ICloudUrlProvider() = default;
  virtual std::string GetCloudUrl() const = 0;
};
class CloudUrlProvider final : public ICloudUrlProvider {
 public:
  CloudUrlProvider(std::string cloudUrl, const IPersistableCloudUrlCache& cache)
      : cloudUrl_(std::move(cloudUrl)), cache_(cache) {}
  // Storing an empty address brings the configured one back. Callers that keep the returned copy
  // don't notice later changes.
  std::string GetCloudUrl() const override {
    return cache_.GetCloudUrl().empty() ? cloudUrl_ : cache_.GetCloudUrl();
  }

 private:
  std::string cloudUrl_;
  // Not owned; the cache must outlive the provider.
  const IPersistableCloudUrlCache& cache_;
};

}  // namespace QuellarModules::QuellarCloud::CloudUrlProviding
