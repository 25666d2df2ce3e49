#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/web/WebRequest.h"
#include "foundation/fibers/Step.h"

// The services that collect what the game tells of itself: which one is asked, and how a request is signed.
namespace QuellarAnalytics {

// A collector's answer. From RetryLater down another one is asked later; whatever is above it was dealt with.
enum class ReturnCode : std::int32_t {
  NoError = 0,
  MissingBody = -1,
  InvalidAppId = -2,
  MissingHeaders = -3,
  InvalidSecretId = -4,
  InvalidSignature = -5,
  RetryLater = -1000,
  Overloaded = -1001,
  ClientConnectionError = -10000,  // none came
  UnexpectedResponse = -20000,     // it has no code
};
std::string ToString(ReturnCode code);

struct SignatureEncoder {
  static std::string Encode(std::string_view secret, std::string_view jsonAsBytes);
};

class ISignatureHeadersGenerator {
 public:
  virtual ~ISignatureHeadersGenerator() = default;
  virtual engine::web::Headers GenerateSignatureHeaders(std::string_view data) const = 0;
};
class DefaultSignatureHeadersGenerator : public ISignatureHeadersGenerator {
 public:
  DefaultSignatureHeadersGenerator(std::string secretId, std::string secret)
      : secretId_(std::move(secretId)), secret_(std::move(secret)) {}
  engine::web::Headers GenerateSignatureHeaders(std::string_view data) const override;

 private:
  std::string secretId_, secret_;
};
// Also proves that the request comes from a genuine build: the package's own signature signs the request's.
class AndroidSignatureHeadersGenerator final : public DefaultSignatureHeadersGenerator {
 public:
  AndroidSignatureHeadersGenerator(std::string secretId, std::string secret, std::string apkSignature)
      : DefaultSignatureHeadersGenerator(std::move(secretId), std::move(secret)),
        apkSignature_(std::move(apkSignature)) {}
  engine::web::Headers GenerateSignatureHeaders(std::string_view data) const override;

 private:
  std::string apkSignature_;
};

// Spreads the players over the collectors by their ids.
class CollectorLoadBalancer final {
 public:
  CollectorLoadBalancer(const std::string& userId, std::vector<std::string> collectUrls);
  bool HasCollectors() const { return !collectUrls_.empty(); }
  const std::string& ActiveCollector() const { return collectUrls_.at(collectUrlIdx_); }
  void ResetActiveCollector();
  void FailoverToNextCollector() { collectUrlIdx_ = (collectUrlIdx_ + 1) % collectUrls_.size(); }

 private:
  std::uint32_t userIdHash_;
  std::vector<std::string> collectUrls_;
  std::size_t collectUrlIdx_ = 0;
};

// Sends documents of one kind to the active collector.
class CollectorClient final {
 public:
  struct Answer {
    ReturnCode code = ReturnCode::ClientConnectionError;
    std::string text, error;
  };

  // `path`: below a collector's address, with the application's id.
  CollectorClient(const std::string& userId, std::vector<std::string> collectUrls, std::string path,
                  std::shared_ptr<const ISignatureHeadersGenerator> signatures)
      : Collectors(userId, std::move(collectUrls)),
        path_(std::move(path)),
        signatures_(std::move(signatures)) {}
  std::string Url() const { return Collectors.ActiveCollector() + path_; }
  engine::web::Headers HeadersFor(std::string_view body) const;
  Step Post(std::string body, EnumeratorResult<Answer> answer) const;

  CollectorLoadBalancer Collectors;

 private:
  const std::string path_;
  const std::shared_ptr<const ISignatureHeadersGenerator> signatures_;
};

// Chooses collectors and the staging share: a text's hash over its UTF-16 units.
std::int32_t UserIdHash(std::string_view userId);
// Its absolute value.
std::uint32_t UserIdNumber(std::string_view userId);

}  // namespace QuellarAnalytics
