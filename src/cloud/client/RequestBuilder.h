#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "cloud/client/AuthenticationProviders.h"
#include "cloud/client/CloudRequestConfiguration.h"
#include "cloud/client/CloudWebRequest.h"
#include "cloud/client/ServiceState.h"
#include "diagnostics/device/InstallId.h"
#include "foundation/random/IRandom.h"
#include "foundation/runtime/BuildProperties.h"

// What is sent with every request: body, headers and the signature over both path and body.
namespace QuellarModules::QuellarCloud::RequestManagement {

struct NonceBodyPart {
  std::optional<std::string> NonceSession;
  std::string NonceValue;
  std::int32_t CNonce = 0;  // new for every body
  void fields(engine::Fields& f) {
    f("nonceSession", NonceSession), f("nonceValue", NonceValue), f("cnonce", CNonce);
  }
};

struct ContextData {
  std::string PackageName;
  std::int32_t VersionCode = 0;
  std::string VersionName, DeviceUid, Signature;
  std::int32_t BuildId = 0;
  std::optional<std::string> InstallId;
  void fields(engine::Fields& f) {
    f("packageName", PackageName), f("versionCode", VersionCode), f("versionName", VersionName),
        f("deviceUid", DeviceUid), f("signature", Signature), f("buildId", BuildId),
        f("installId", InstallId);
  }
};
struct ContextBodyPart {
  ContextData Context;
  void fields(engine::Fields& f) { f("context", Context); }
};

// Shows the service that the request comes from a genuine build on this device.
class ISignatureHasher {
 public:
  virtual ~ISignatureHasher() = default;
  virtual std::string GetHashedSignature(const NonceBodyPart& nonceBodyPart) const = 0;
};
class SignatureHasher final : public ISignatureHasher {
 public:
  explicit SignatureHasher(const ISystemInfo& systemInfo) : systemInfo_(systemInfo) {}
  std::string GetHashedSignature(const NonceBodyPart& nonceBodyPart) const override;

 private:
  const ISystemInfo& systemInfo_;
};

class IRequestBodyPartFactory {
 public:
  virtual ~IRequestBodyPartFactory() = default;
  virtual NonceBodyPart GetNonceBodyPart() = 0;
  virtual ContextBodyPart GetContextBodyPart(const NonceBodyPart& nonceBodyPart) = 0;
};
class RequestBodyPartFactory final : public IRequestBodyPartFactory {
 public:
  RequestBodyPartFactory(const CloudRequestConfiguration& configuration, const IServerInformation& state,
                         Random::IRandom& random, const IBuildProperties& buildProperties,
                         const ISignatureHasher& signatureHasher, const IInstallId& installId)
      : configuration_(configuration),
        state_(state),
        random_(random),
        buildProperties_(buildProperties),
        signatureHasher_(signatureHasher),
        installId_(installId) {}
  NonceBodyPart GetNonceBodyPart() override;
  ContextBodyPart GetContextBodyPart(const NonceBodyPart& nonceBodyPart) override;

 private:
  const CloudRequestConfiguration& configuration_;
  const IServerInformation& state_;
  Random::IRandom& random_;
  const IBuildProperties& buildProperties_;
  const ISignatureHasher& signatureHasher_;
  const IInstallId& installId_;
};

// Another module's member of the context, asked for every body. An empty key or value adds nothing.
class IContextDecorationProvider {
 public:
  virtual ~IContextDecorationProvider() = default;
  virtual std::string GetKey() const = 0;
  virtual std::string GetValue() const = 0;
};
class IContextDecorator {
 public:
  virtual ~IContextDecorator() = default;
  virtual engine::Table GetContextDecorationData() const = 0;
  virtual void Register(IContextDecorationProvider* contextDecorationProvider) = 0;
};
class ContextDecorator final : public IContextDecorator {
 public:
  engine::Table GetContextDecorationData() const override;
  void Register(IContextDecorationProvider* provider) override { providers_.push_back(provider); }

 private:
  std::vector<IContextDecorationProvider*> providers_;
};

// Another module's member of the bodies of some endpoints.
class IRequestMetaDataDecorator {
 public:
  virtual ~IRequestMetaDataDecorator() = default;
  virtual std::string GetMetaDataKey() const = 0;
  virtual engine::Value GetMetaDataValue(const std::string& endPoint) const = 0;
  virtual std::vector<std::string> GetEndPoints() const = 0;  // patterns, see EndpointWildcardMatcher
};
class IRequestMetaDataDecoratorRegistry {
 public:
  virtual ~IRequestMetaDataDecoratorRegistry() = default;
  virtual void RegisterProvider(IRequestMetaDataDecorator* requestMetaDataDecorator) = 0;
  // Those of the pattern that was registered first among the matching ones.
  virtual std::vector<IRequestMetaDataDecorator*> GetProviders(const std::string& endPoint) const = 0;
};
class RequestMetaDataDecoratorRegistry final : public IRequestMetaDataDecoratorRegistry {
 public:
  void RegisterProvider(IRequestMetaDataDecorator* requestMetaDataDecorator) override;
  std::vector<IRequestMetaDataDecorator*> GetProviders(const std::string& endPoint) const override;

 private:
  std::vector<std::pair<std::string, std::vector<IRequestMetaDataDecorator*>>> decorators_;
};

namespace EndpointWildcardMatcher {
// "*" stands for one run of letters and digits; the pattern may match anywhere in the address.
bool IsMatch(std::string_view actualUrl, std::string_view wildcardUrl);
}  // namespace EndpointWildcardMatcher

class ISharedSecretGenerator {
 public:
  virtual ~ISharedSecretGenerator() = default;
  virtual std::string Generate(AuthenticationMode authenticationMode) const = 0;
};
// Halves of both secrets around the nonce that the service sent last.
class SharedSecretGenerator final : public ISharedSecretGenerator {
 public:
  SharedSecretGenerator(const CloudRequestConfiguration& configuration, const IServerInformation& state,
                        const IAuthenticationProviderRepository& repository)
      : configuration_(configuration), state_(state), repository_(repository) {}
  std::string Generate(AuthenticationMode authenticationMode) const override;

 private:
  const CloudRequestConfiguration& configuration_;
  const IServerInformation& state_;
  const IAuthenticationProviderRepository& repository_;
};

class IRequestSignature {
 public:
  virtual ~IRequestSignature() = default;
  virtual std::string Calculate(const std::string& url, const std::string& json,
                                AuthenticationMode authenticationMode) const = 0;
};
class RequestSignature final : public IRequestSignature {
 public:
  explicit RequestSignature(const ISharedSecretGenerator& generator) : sharedSecretGenerator_(generator) {}
  std::string Calculate(const std::string& url, const std::string& json,
                        AuthenticationMode authenticationMode) const override;

 private:
  const ISharedSecretGenerator& sharedSecretGenerator_;
};

class IRequestBuilder {
 public:
  virtual ~IRequestBuilder() = default;
  virtual engine::Table GetRequestBody(const engine::Value& parameters, const std::string& endPoint) = 0;
  virtual std::string GetPostData(const engine::Table& requestBody) const = 0;
  virtual HeaderTable GetHeaders(AuthenticationMode authenticationMode, const std::string& endPoint,
                                 const engine::Table& requestBody) const = 0;
};
class RequestBuilder final : public IRequestBuilder {
 public:
  RequestBuilder(const IRequestMetaDataDecoratorRegistry& registry, const IRequestSignature& signature,
                 IRequestBodyPartFactory& partFactory, const IContextDecorator& contextDecorator)
      : registry_(registry),
        signature_(signature),
        partFactory_(partFactory),
        contextDecorator_(contextDecorator) {}
  engine::Table GetRequestBody(const engine::Value& parameters, const std::string& endPoint) override;
  std::string GetPostData(const engine::Table& requestBody) const override;
  HeaderTable GetHeaders(AuthenticationMode authenticationMode, const std::string& endPoint,
                         const engine::Table& requestBody) const override;

 private:
  const IRequestMetaDataDecoratorRegistry& registry_;
  const IRequestSignature& signature_;
  IRequestBodyPartFactory& partFactory_;
  const IContextDecorator& contextDecorator_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
