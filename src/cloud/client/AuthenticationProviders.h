#pragma once

#include <string>
#include <vector>

#include "cloud/client/CloudRequest.h"

namespace QuellarModules::QuellarCloud::RequestManagement {

// One source of credentials; the module that owns them registers it.
class IAuthenticationProvider {
 public:
  virtual ~IAuthenticationProvider() = default;
  virtual AuthenticationMode GetAuthorizationMode() const = 0;
  virtual bool IsAvailable() const = 0;
  virtual std::string GetSecretPart() const = 0;  // goes into the key that signs requests
};

class IAuthenticationProviderRepository {
 public:
  virtual ~IAuthenticationProviderRepository() = default;
  virtual IAuthenticationProvider& GetAuthenticationProvider(AuthenticationMode mode) const = 0;
  virtual void Register(IAuthenticationProvider* authenticationProvider) = 0;
};

class AuthenticationProviderRepository final : public IAuthenticationProviderRepository {
 public:
  IAuthenticationProvider& GetAuthenticationProvider(AuthenticationMode mode) const override;
  void Register(IAuthenticationProvider* authenticationProvider) override;

 private:
  IAuthenticationProvider* find(AuthenticationMode mode) const;
  std::vector<IAuthenticationProvider*> providers_;
};

}  // namespace QuellarModules::QuellarCloud::RequestManagement
