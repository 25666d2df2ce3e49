#include "player/account/GoogleSignin.h"

#include "engine/resources/Resources.h"
#include "foundation/composition/Producer.h"
#include "foundation/device/AndroidPluginManager.h"
#include "foundation/json/MiniJSON.h"
#include "foundation/logging/Logger.h"

namespace QuellarModules::GoogleSignin {
namespace {

constexpr QuellarLogging::LogCategory LogCategory{"GoogleSignin"};

void info(const std::string& text) {
  QuellarLogging::Log::Info(LogCategory, [&] { return text; });
}

// An entry that only this device can read.
class ProtectedString final : public ILocalStorageString {
 public:
  ProtectedString(const std::string& domain, const std::string& key) : signed_(domain, key) {}
  void Save(const std::string& text) override { signed_.Save(engine::storage::protect(text)); }
  std::string Load() const override { return engine::storage::unprotect(signed_.Load()).value_or(""); }
  bool Exists() const override { return signed_.Exists(); }
  void Delete() override { signed_.Delete(); }

 private:
  PlayerPrefsSignedString signed_;
};

}  // namespace

BUILDER(GoogleSigninSystemBuilder)

void DiscoveryDocument::fields(Fields& f) {
  f("issuer", issuer), f("authorization_endpoint", authorization_endpoint);
  f("device_authorization_endpoint", device_authorization_endpoint), f("token_endpoint", token_endpoint);
  f("userinfo_endpoint", userinfo_endpoint), f("revocation_endpoint", revocation_endpoint),
      f("jwks_uri", jwks_uri);
  constexpr auto always = engine::NullOmissionOption::NeverOmitNull;
  f("response_types_supported", response_types_supported, always);
  f("subject_types_supported", subject_types_supported, always);
  f("id_token_signing_alg_values_supported", id_token_signing_alg_values_supported, always);
  f("scopes_supported", scopes_supported, always);
  f("token_endpoint_auth_methods_supported", token_endpoint_auth_methods_supported, always);
  f("claims_supported", claims_supported, always);
  f("code_challenge_methods_supported", code_challenge_methods_supported, always);
  f("grant_types_supported", grant_types_supported, always);
}

void AuthenticationRequest::fields(Fields& f) {
  f("configuration", configuration), f("clientId", clientId), f("responseType", responseType);
  f("redirectUri", redirectUri), f("scope", scope), f("state", state), f("nonce", nonce);
  f("codeVerifier", codeVerifier), f("codeVerifierChallenge", codeVerifierChallenge);
  f("codeVerifierChallengeMethod", codeVerifierChallengeMethod),
      f("additionalParameters", additionalParameters);
  f("grantType", grantType), f("authorizationCode", authorizationCode), f("refreshToken", refreshToken);
}

Step NullSignin::Login(EnumeratorResult<LoginResult> result) {
  result.set({{false, "Not supported on this platform"}, nullptr});
  co_return;
}
Step NullSignin::Logout(LogoutOptions, EnumeratorResult<LogoutResult> result) {
  result.set({{false, "Not supported on this platform"}});
  co_return;
}
Step NullSignin::RefreshLogin(EnumeratorResult<RefreshResult> result) {
  result.set({{{false, "Not supported on this platform"}, nullptr}, {}});
  co_return;
}

Step JavaBridge::CallAndWait(std::string method, engine::List arguments) {
  if (!plugin_) co_return;
  const std::shared_ptr<const std::atomic<bool>> done = engine::device::addTicket(arguments);
  plugin_->call(method, arguments);
  while (!*done) co_yield nullptr;
}

Step JavaBridge::InitializeSDK(OAuthConfiguration c) {
  return CallAndWait("InitializeSDK", {c.OpenIdUrl, c.WebClientId, c.RedirectUrl, c.Scopes});
}
bool JavaBridge::IsInitialized() const {
  return plugin_ && plugin_->call("IsInitialized").truth();
}
Step JavaBridge::PerformAuthentication() {
  return CallAndWait("PerformAuthentication", {});
}
Step JavaBridge::PerformTokenExchange() {
  return CallAndWait("PerformTokenExchange", {});
}
Step JavaBridge::PerformTokenRefresh() {
  return CallAndWait("PerformTokenRefresh", {});
}
std::string JavaBridge::GetAuthorizationObject() const {
  return plugin_ ? plugin_->call("GetAuthorizationObject").text() : std::string();
}
void JavaBridge::SetAuthorizationObject(std::optional<std::string> json) {
  if (plugin_) plugin_->call("SetAuthorizationObject", {json ? engine::Value(*json) : engine::Value()});
}
std::optional<std::string> JavaBridge::GetUserInformation() const {
  const engine::Value text = plugin_ ? plugin_->call("GetUserInformation") : engine::Value();
  return text.isText() ? std::optional(text.text()) : std::nullopt;
}

Step OAuthService::Authenticate() {
  info("Starting Authentication...");
  co_yield bridge_.PerformAuthentication();
  UpdateFromNative();
  if (GetUserInformation() && IsAuthenticationSuccessful())
    info("Authentication success");
  else
    info("Authentication failed: " + GetAuthenticationError().value_or("Google User is null"));
}

Step OAuthService::ExchangeToken() {
  info("Starting Token Exchange...");
  co_yield bridge_.PerformTokenExchange();
  UpdateFromNative();
  info(IsTokenExchangeSuccessful() ? "Token exchange success"
                                   : "Token exchange failed: " + GetTokenExchangeError().value_or(""));
}

Step OAuthService::RefreshToken() {
  info("Starting Token Refresh...");
  co_yield bridge_.PerformTokenRefresh();
  UpdateFromNative();
  info(IsTokenExchangeSuccessful() ? "Token refresh success"
                                   : "Token refresh failed: " + GetTokenExchangeError().value_or(""));
}

std::optional<std::string> OAuthService::GetAuthenticationError() const {
  if (!stored_.authenticationState || !stored_.authenticationState->mAuthorizationException)
    return std::nullopt;
  return stored_.authenticationState->mAuthorizationException->error;
}

AuthorizationErrorCode OAuthService::GetAuthorizationErrorCode() const {
  if (!stored_.authenticationState || !stored_.authenticationState->mAuthorizationException)
    return AuthorizationErrorCode::NONE;
  return AuthorizationErrorCode(stored_.authenticationState->mAuthorizationException->code);
}

void OAuthService::PushToNative() {
  if (stored_.authenticationState)
    bridge_.SetAuthorizationObject(JsonSerializer::Encode(*stored_.authenticationState));
}

void OAuthService::UpdateFromNative() {
  const std::string json = bridge_.GetAuthorizationObject();
  std::shared_ptr<AuthenticationState> state;
  if (!json.empty())
    state = JsonSerializer::HashtableToObject<AuthenticationState>(
        JSON::MiniJsonExtensions::hashtableFromJson(json));
  stored_.authenticationState = state ? std::optional(*state) : std::nullopt;
  storage_->Save(stored_);
}

void OAuthService::Delete() {
  stored_.authenticationState.reset();
  storage_->Save(stored_);
  bridge_.SetAuthorizationObject(std::nullopt);
}

std::shared_ptr<GoogleUser> OAuthService::GetUserInformation() const {
  const std::optional<std::string> json = bridge_.GetUserInformation();
  if (!json) return nullptr;
  const auto information =
      JsonSerializer::HashtableToObject<UserInformation>(JSON::MiniJsonExtensions::hashtableFromJson(*json));
  if (!information) return nullptr;
  auto user = std::make_shared<GoogleUser>();
  user->Id = information->subject;
  user->Email = information->email;
  user->AccessToken = information->id_token;
  user->DisplayName = information->name;
  user->FirstName = information->given_name;
  user->LastName = information->family_name;
  return user;
}

void OAuthSignin::Initialize() {
  if (service_->HasOAuthData()) service_->PushToNative();
  initializeFiber_->Start(EnsureInitialized());
}

std::string OAuthSignin::GetRedirectUrl() const {
  std::string reversed;
  for (std::size_t end = setupData_.WebClientId.size();;) {
    const std::size_t dot = end ? setupData_.WebClientId.rfind('.', end - 1) : std::string::npos;
    const std::size_t from = dot == std::string::npos ? 0 : dot + 1;
    reversed += setupData_.WebClientId.substr(from, end - from);
    if (dot == std::string::npos) break;
    reversed += '.';
    end = dot;
  }
  return reversed + ":/oauth2redirect";
}

Step OAuthSignin::EnsureInitialized() {
  if (service_->IsInitialized()) co_return;
  info("Initializing SDK...");
  co_yield service_->Initialize(
      {setupData_.OpenIdUrl, setupData_.WebClientId, GetRedirectUrl(), setupData_.Scopes});
  if (!service_->IsInitialized()) {
    info("Sdk initialization failed");
    co_return;
  }
  info("Sdk initialization completed");
  service_->UpdateFromNative();
}

RefreshResult OAuthSignin::TokenExchangeResult() const {
  using GoogleSynchronization::RefreshState;
  RefreshResult result;
  result.Success = service_->IsTokenExchangeSuccessful();
  result.Error = service_->GetTokenExchangeError();
  result.GoogleUser = service_->GetUserInformation();
  if (service_->GetAuthorizationErrorCode() == AuthorizationErrorCode::TOKEN_INVALID_GRANT)
    result.RefreshState = RefreshState::Revoked;
  else if (result.Success)
    result.RefreshState = RefreshState::Refreshed;
  return result;
}

Step OAuthSignin::Login(EnumeratorResult<LoginResult> result) {
  co_yield EnsureInitialized();
  if (!service_->IsInitialized()) {
    result.set({{false, "Failed initializing SDK"}, nullptr});
    co_return;
  }
  co_yield service_->Authenticate();
  if (!service_->IsAuthenticationSuccessful()) {
    result.set({{false, service_->GetAuthenticationError()}, nullptr});
    co_return;
  }
  co_yield service_->ExchangeToken();
  result.set(TokenExchangeResult());
}

Step OAuthSignin::RefreshLogin(EnumeratorResult<RefreshResult> result) {
  co_yield EnsureInitialized();
  if (!service_->IsInitialized() || !service_->IsTokenExchangeSuccessful()) {
    result.set({{{false, "No refresh token"}, nullptr}, {}});
    co_return;
  }
  co_yield service_->RefreshToken();
  result.set(TokenExchangeResult());
}

Step OAuthSignin::Logout(LogoutOptions, EnumeratorResult<LogoutResult> result) {
  service_->Delete();
  result.set({{true, std::nullopt}});
  co_return;
}

std::unique_ptr<IGoogleSignin> OAuthSigninFactory::Create(GoogleSigninSetupData setupData) {
  auto storage = std::make_shared<LocalStorageJSONObject<AuthenticationStorageDTO>>(
      std::make_shared<ProtectedString>("OAuthSignin", "AuthenticationStorage"));
  auto signin = std::make_unique<OAuthSignin>(
      std::move(setupData),
      std::make_unique<OAuthService>(JavaBridge(AndroidPluginManager::GetPlugin(JavaBridge::PluginClass)),
                                     storage));
  signin->Initialize();
  return signin;
}

std::string WebClientId::Get() {
  const auto* resource = engine::resources::load<engine::resources::TextAsset>("WebClientId");
  return resource ? JSON::MiniJsonExtensions::hashtableFromJson(resource->text)["WebClientId"].text()
                  : std::string();
}

GoogleSigninSystem GoogleSigninSystemBuilder::Build() {
  return {OAuthSigninFactory::Create({WebClientId::Get(), "openid email profile", OpenIdUrl})};
}

}  // namespace QuellarModules::GoogleSignin
