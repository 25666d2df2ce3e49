#pragma once

#include <memory>
#include <optional>
#include <string>

#include "cloud/sync/ExternalAccounts.h"
#include "engine/device/Plugins.h"
#include "engine/storage/Protection.h"
#include "foundation/prefs/LocalStorage.h"

namespace QuellarModules::GoogleSynchronization {

// The account as the game keeps it. Its token says who signed in.
struct GoogleUser {
  std::string DisplayName, FirstName, LastName, Id, Email;
  engine::ProtectedText AccessToken;
  std::string PictureUrl;
  void fields(Fields& f) {
    f("DisplayName", DisplayName), f("FirstName", FirstName), f("LastName", LastName), f("Id", Id),
        f("Email", Email);
    f("AccessToken", AccessToken), f("PictureUrl", PictureUrl);
  }
};

struct Result {
  bool Success = false;
  std::optional<std::string> Error;
};
struct LoginResult : Result {
  std::shared_ptr<QuellarModules::GoogleSynchronization::GoogleUser> GoogleUser;
};
enum class RefreshState : std::int32_t { Unknown = 0, Refreshed = 1, Revoked = 2 };
struct RefreshResult : LoginResult {
  QuellarModules::GoogleSynchronization::RefreshState RefreshState =
      QuellarModules::GoogleSynchronization::RefreshState::Unknown;
};
struct LogoutResult : Result {};

}  // namespace QuellarModules::GoogleSynchronization

// Signing in with an outside account in the device's browser: the device's plug-in speaks the protocol, this
// leads it, keeps what it must remember and reads what came of it.
namespace QuellarModules::GoogleSignin {

using ExternalAccountsSynchronization::LogoutOptions;
using GoogleSynchronization::GoogleUser;
using GoogleSynchronization::LoginResult;
using GoogleSynchronization::LogoutResult;
using GoogleSynchronization::RefreshResult;

struct GoogleSigninSetupData {
  std::string WebClientId, Scopes, OpenIdUrl;
};

class IGoogleSignin {
 public:
  virtual ~IGoogleSignin() = default;
  virtual Step Login(EnumeratorResult<LoginResult> result) = 0;
  virtual Step Logout(LogoutOptions options, EnumeratorResult<LogoutResult> result) = 0;
  virtual Step RefreshLogin(EnumeratorResult<RefreshResult> result) = 0;
};
// Where there is no sign-in.
class NullSignin final : public IGoogleSignin {
 public:
  Step Login(EnumeratorResult<LoginResult> result) override;
  Step Logout(LogoutOptions options, EnumeratorResult<LogoutResult> result) override;
  Step RefreshLogin(EnumeratorResult<RefreshResult> result) override;
};

enum class AuthorizationErrorCode : std::int32_t {
  NONE = -1,
  GENERAL_INVALID_DISCOVERY_DOCUMENT = 0,
  GENERAL_USER_CANCELED_AUTH_FLOW,
  GENERAL_PROGRAM_CANCELED_AUTH_FLOW,
  GENERAL_NETWORK_ERROR,
  GENERAL_SERVER_ERROR,
  GENERAL_JSON_DESERIALIZATION_ERROR,
  GENERAL_TOKEN_RESPONSE_CONSTRUCTION_ERROR,
  GENERAL_INVALID_REGISTRATION_RESPONSE,
  GENERAL_ID_TOKEN_PARSING_ERROR,
  GENERAL_ID_TOKEN_VALIDATION_ERROR,
  AUTHORIZATION_STATE_MISMATCH = 9,  // the same number
  AUTHORIZATION_INVALID_REQUEST = 1000,
  AUTHORIZATION_UNAUTHORIZED_CLIENT,
  AUTHORIZATION_ACCESS_DENIED,
  AUTHORIZATION_UNSUPPORTED_RESPONSE_TYPE,
  AUTHORIZATION_INVALID_SCOPE,
  AUTHORIZATION_SERVER_ERROR,
  AUTHORIZATION_TEMPORARILY_UNAVAILABLE,
  AUTHORIZATION_CLIENT_ERROR,
  AUTHORIZATION_OTHER,
  TOKEN_INVALID_REQUEST = 2000,
  TOKEN_INVALID_CLIENT,
  TOKEN_INVALID_GRANT,
  TOKEN_UNAUTHORIZED_CLIENT,
  TOKEN_UNSUPPORTED_GRANT_TYPE,
  TOKEN_INVALID_SCOPE,
  TOKEN_CLIENT_ERROR,
  TOKEN_OTHER,
  REGISTRATION_INVALID_REQUEST = 4000,
  REGISTRATION_INVALID_REDIRECT_URI,
  REGISTRATION_INVALID_CLIENT_METADATA,
  REGISTRATION_CLIENT_ERROR,
  REGISTRATION_OTHER,
};

// What the plug-in knows of a sign-in, in its own words. Keys that it doesn't list are dropped.
struct DiscoveryDocument {
  using Text = std::optional<std::string>;
  using Texts = std::vector<std::string>;
  Text issuer, authorization_endpoint, device_authorization_endpoint, token_endpoint, userinfo_endpoint,
      revocation_endpoint, jwks_uri;
  std::optional<Texts> response_types_supported, subject_types_supported,
      id_token_signing_alg_values_supported, scopes_supported, token_endpoint_auth_methods_supported,
      claims_supported, code_challenge_methods_supported, grant_types_supported;
  void fields(Fields& f);
};
struct AuthenticationConfiguration {
  std::optional<std::string> authorizationEndpoint, tokenEndpoint;
  std::optional<DiscoveryDocument> discoveryDoc;
  void fields(Fields& f) {
    f("authorizationEndpoint", authorizationEndpoint), f("tokenEndpoint", tokenEndpoint);
    f("discoveryDoc", discoveryDoc);
  }
};
struct AuthenticationRequest {
  using Text = std::optional<std::string>;
  std::optional<AuthenticationConfiguration> configuration;
  Text clientId, responseType, redirectUri, scope, state, nonce, codeVerifier, codeVerifierChallenge,
      codeVerifierChallengeMethod;
  engine::Value additionalParameters = engine::Table();
  Text grantType, authorizationCode, refreshToken;
  void PreSerialize() { additionalParameters = engine::Table(); }
  void fields(Fields& f);
};
struct AuthorizationResponse {
  std::optional<AuthenticationRequest> request;
  std::optional<std::string> state, code, scope;
  engine::Value additional_parameters = engine::Table();
  void PreSerialize() { additional_parameters = engine::Table(); }
  void fields(Fields& f) {
    f("request", request), f("state", state), f("code", code), f("scope", scope);
    f("additional_parameters", additional_parameters);
  }
};
struct TokenResponse {
  std::optional<AuthenticationRequest> request;
  std::optional<std::string> token_type, access_token, id_token, refresh_token, scope;
  std::int64_t expires_at = 0;
  engine::Value additionalParameters = engine::Table();
  void PreSerialize() { additionalParameters = engine::Table(); }
  void fields(Fields& f) {
    f("request", request), f("token_type", token_type), f("access_token", access_token),
        f("id_token", id_token);
    f("refresh_token", refresh_token), f("scope", scope), f("expires_at", expires_at);
    f("additionalParameters", additionalParameters);
  }
};
struct AuthorizationException {
  std::int32_t type = 0, code = -1;
  std::optional<std::string> error, errorDescription, errorUri;
  void fields(Fields& f) {
    f("type", type), f("code", code), f("error", error), f("errorDescription", errorDescription);
    f("errorUri", errorUri);
  }
};
struct AuthenticationState {
  std::optional<std::string> refreshToken, scope;
  std::optional<AuthorizationException> mAuthorizationException;
  std::optional<AuthorizationResponse> lastAuthorizationResponse;
  std::optional<TokenResponse> mLastTokenResponse;
  std::optional<AuthenticationConfiguration> config;
  void fields(Fields& f) {
    f("refreshToken", refreshToken), f("scope", scope), f("mAuthorizationException", mAuthorizationException);
    f("lastAuthorizationResponse", lastAuthorizationResponse), f("mLastTokenResponse", mLastTokenResponse);
    f("config", config);
  }
};
struct AuthenticationStorageDTO {
  std::optional<AuthenticationState> authenticationState;
  void fields(Fields& f) { f("authenticationState", authenticationState); }
};
struct UserInformation {
  std::string email, subject, id_token, name, given_name, family_name;
  void fields(Fields& f) {
    f("email", email), f("subject", subject), f("id_token", id_token), f("name", name),
        f("given_name", given_name);
    f("family_name", family_name);
  }
};

struct OAuthConfiguration {
  std::string OpenIdUrl, WebClientId, RedirectUrl, Scopes;
};

// The plug-in's methods. Completion is told on any thread, perhaps after the flow has ended.
class JavaBridge {
 public:
  static constexpr const char* PluginClass = "com.quellar.oauth.OAuthPlugin";
  explicit JavaBridge(std::shared_ptr<engine::device::Plugin> plugin) : plugin_(std::move(plugin)) {}
  Step InitializeSDK(OAuthConfiguration configuration);
  bool IsInitialized() const;
  Step PerformAuthentication();
  Step PerformTokenExchange();
  Step PerformTokenRefresh();
  std::string GetAuthorizationObject() const;
  void SetAuthorizationObject(std::optional<std::string> json);
  std::optional<std::string> GetUserInformation() const;

 private:
  Step CallAndWait(std::string method, engine::List arguments);
  std::shared_ptr<engine::device::Plugin> plugin_;  // none on a device without
};

class IOAuthService {
 public:
  virtual ~IOAuthService() = default;
  virtual Step Initialize(OAuthConfiguration configuration) = 0;
  virtual bool IsInitialized() const = 0;
  virtual Step Authenticate() = 0;
  virtual bool IsAuthenticationSuccessful() const = 0;
  virtual std::optional<std::string> GetAuthenticationError() const = 0;
  virtual Step ExchangeToken() = 0;
  virtual Step RefreshToken() = 0;
  virtual bool IsTokenExchangeSuccessful() const = 0;
  virtual std::optional<std::string> GetTokenExchangeError() const = 0;
  virtual AuthorizationErrorCode GetAuthorizationErrorCode() const = 0;
  virtual bool HasOAuthData() const = 0;
  virtual void PushToNative() = 0;
  virtual void UpdateFromNative() = 0;
  virtual void Delete() = 0;
  virtual std::shared_ptr<GoogleUser> GetUserInformation() const = 0;  // null for none
};
class OAuthService final : public IOAuthService {
 public:
  OAuthService(JavaBridge bridge, std::shared_ptr<ILocalStorageObject<AuthenticationStorageDTO>> storage)
      : bridge_(std::move(bridge)), storage_(std::move(storage)), stored_(this->storage_->Load()) {}
  Step Initialize(OAuthConfiguration configuration) override {
    return bridge_.InitializeSDK(std::move(configuration));
  }
  bool IsInitialized() const override { return bridge_.IsInitialized(); }
  Step Authenticate() override;
  bool IsAuthenticationSuccessful() const override {
    return stored_.authenticationState && stored_.authenticationState->lastAuthorizationResponse;
  }
  std::optional<std::string> GetAuthenticationError() const override;
  Step ExchangeToken() override;
  Step RefreshToken() override;
  bool IsTokenExchangeSuccessful() const override {
    return stored_.authenticationState && stored_.authenticationState->mLastTokenResponse;
  }
  std::optional<std::string> GetTokenExchangeError() const override {
    return IsTokenExchangeSuccessful() ? std::nullopt : GetAuthenticationError();
  }
  AuthorizationErrorCode GetAuthorizationErrorCode() const override;
  bool HasOAuthData() const override { return stored_.authenticationState.has_value(); }
  void PushToNative() override;
  void UpdateFromNative() override;
  void Delete() override;
  std::shared_ptr<GoogleUser> GetUserInformation() const override;

 private:
  JavaBridge bridge_;
  std::shared_ptr<ILocalStorageObject<AuthenticationStorageDTO>> storage_;
  AuthenticationStorageDTO stored_;
};

class OAuthSignin final : public IGoogleSignin {
 public:
  OAuthSignin(GoogleSigninSetupData setupData, std::unique_ptr<IOAuthService> service)
      : setupData_(std::move(setupData)), service_(std::move(service)) {}
  ~OAuthSignin() override { Fiber::TerminateIfAble(initializeFiber_); }
  void Initialize();
  Step Login(EnumeratorResult<LoginResult> result) override;
  Step Logout(LogoutOptions options, EnumeratorResult<LogoutResult> result) override;
  Step RefreshLogin(EnumeratorResult<RefreshResult> result) override;
  std::string GetRedirectUrl() const;

 private:
  Step EnsureInitialized();
  RefreshResult TokenExchangeResult() const;
  GoogleSigninSetupData setupData_;
  std::unique_ptr<IOAuthService> service_;
  std::shared_ptr<Fiber> initializeFiber_ = Fiber::Create();
};

struct OAuthSigninFactory {
  static std::unique_ptr<IGoogleSignin> Create(GoogleSigninSetupData setupData);
};
struct GoogleSigninFactory {
  static std::unique_ptr<IGoogleSignin> Create(GoogleSigninSetupData setupData) {
    return OAuthSigninFactory::Create(std::move(setupData));
  }
};
struct WebClientId {
  static std::string Get();  // of the text resource "WebClientId"
};

struct GoogleSigninSystem {
  std::unique_ptr<IGoogleSignin> googleSignin;
};
struct GoogleSigninSystemBuilder {
  using System = GoogleSigninSystem;
  static constexpr const char* OpenIdUrl = "";  // of the issuer, set with the build that is registered there
  static GoogleSigninSystem Build();
};

}  // namespace QuellarModules::GoogleSignin
