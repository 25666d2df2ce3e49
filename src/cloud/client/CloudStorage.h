/*
 * Declares file storage by name and its implementation on S3. Callers work with ICloudStorage;
 * behind it AmazonS3Storage passes uploads and downloads to separate objects, which share the
 * address rules of Locations and reach the network through IWebClient. Failures travel upwards as
 * exceptions, since no call returns a status. AmazonS3SystemBuilder makes the whole set, and its
 * result has to be kept while the storage is in use.
 */
#pragma once

#include <memory>
#include <string>

#include "engine/core/Errors.h"
#include "engine/web/WebRequest.h"

namespace QuellarModules::CloudStorage {

// Whole files by name. Both calls block the thread until the transfer has ended.
class ICloudStorageUploader {
 public:
  virtual ~ICloudStorageUploader() = default;
  virtual void Upload(const std::string& filename, const std::string& data) = 0;
};
class ICloudStorageDownloader {
 public:
  virtual ~ICloudStorageDownloader() = default;
  virtual std::string Download(const std::string& filename) = 0;
};
class ICloudStorage : public ICloudStorageUploader, public ICloudStorageDownloader {};

// The message joins file, destination and cause, so a log line is enough to tell which transfer
// failed and why.
struct UploadFailedException : engine::Error {
  UploadFailedException(const std::string& filename, const std::string& destination,
                        const std::string& message)
      : Error("Failed to upload " + filename + " to " + destination + ": " + message) {}
  const char* kindName() const override { return "UploadFailedException"; }
};
struct DownloadFailedException : engine::Error {
  DownloadFailedException(const std::string& filename, const std::string& source, const std::string& message)
      : Error("Failed to download " + filename + " from " + source + ": " + message) {}
  const char* kindName() const override { return "DownloadFailedException"; }
};

}  // namespace QuellarModules::CloudStorage

// Files as objects in a bucket, below a folder of the game's.
namespace QuellarModules::AmazonS3 {

// Key and Secret sign uploads, while Bucket, GameName and Domain form the address.
struct AmazonS3Parameters {
  std::string Key, Secret, Bucket, GameName;
  std::string Domain;  // of the storage service, with a port if need be
};

// Keeps signing and addressing apart from the transport. An implementation must throw when a
// transfer fails, because the callers take a normal return as success.
class IWebClient {
 public:
  virtual ~IWebClient() = default;
  virtual void UploadData(const std::string& url, const std::string& method,
                          const engine::web::Headers& headers, const std::string& data) = 0;
  virtual std::string DownloadData(const std::string& url) = 0;
};
// Holds no state; each call sends its own request and waits for it.
class WebClientWrapper final : public IWebClient {
 public:
  void UploadData(const std::string& url, const std::string& method, const engine::web::Headers& headers,
                  const std::string& data) override;
  std::string DownloadData(const std::string& url) override;
};

// For game "g", bucket "b", domain "d" and file "f" the host is b.d and the path /g/f. The parts
// are joined as they stand, so they must already be fit for an address.
struct Locations {
  std::string gameName, bucketName, domain;
  // Used for the address and for the signed text, which have to name the same object.
  std::string GetBucketFileName(const std::string& filename) const { return gameName + "/" + filename; }
  std::string GetS3Url(const std::string& filename) const {
    return "https://" + bucketName + "." + domain + "/" + GetBucketFileName(filename);
  }
};

class Uploader final : public CloudStorage::ICloudStorageUploader {
 public:
  // Sent as a header and also part of the signed text, so both take it from here.
  static constexpr const char* CONTENT_TYPE = "application/octet-stream";
  Uploader(std::string key, std::string secret, std::string bucket, Locations locations,
           IWebClient& webClient)
      : key_(std::move(key)),
        secret_(std::move(secret)),
        bucket_(std::move(bucket)),
        locations_(std::move(locations)),
        webClient_(webClient) {}
  void Upload(const std::string& filename, const std::string& data) override;

 private:
  // The key is sent with each upload; the secret only goes into the signature.
  std::string key_, secret_, bucket_;
  Locations locations_;
  // Not owned; it must outlive the uploader.
  IWebClient& webClient_;
};
class Downloader final : public CloudStorage::ICloudStorageDownloader {
 public:
  Downloader(Locations locations, IWebClient& webClient)
      : locations_(std::move(locations)), webClient_(webClient) {}
  std::string Download(const std::string& filename) override;

 private:
  Locations locations_;
  IWebClient& webClient_;
};
// Only forwards, so the exceptions of the two halves reach the caller unchanged. Neither half is
// owned.
class AmazonS3Storage final : public CloudStorage::ICloudStorage {
 public:
  AmazonS3Storage(CloudStorage::ICloudStorageUploader& uploader,
                  CloudStorage::ICloudStorageDownloader& downloader)
      : uploader_(uploader), downloader_(downloader) {}
  void Upload(const std::string& filename, const std::string& data) override {
    uploader_.Upload(filename, data);
  }
  std::string Download(const std::string& filename) override { return downloader_.Download(filename); }

 private:
  CloudStorage::ICloudStorageUploader& uploader_;
  CloudStorage::ICloudStorageDownloader& downloader_;
};

struct AmazonS3System {
  // The void pointer still destroys the parts correctly, because the shared pointer remembers
  // their type from its creation.
  std::shared_ptr<void> parts;  // owns the rest
  // Points into `parts` and is valid only while a copy of that pointer is held.
  CloudStorage::ICloudStorage* CloudStorage;
};
struct AmazonS3SystemBuilder {
  static AmazonS3System Build(AmazonS3Parameters* parameters);
};

}  // namespace QuellarModules::AmazonS3
