#include "cloud/client/RequestBuilder.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "engine/core/Errors.h"
#include "engine/storage/Codecs.h"
#include "foundation/json/JsonSerializer.h"

namespace QuellarModules::QuellarCloud::RequestManagement {
namespace {

void add(engine::Table& to, std::string_view key, engine::Value value) {
  if (to.has(key))
    throw engine::ArgumentError(
        fmt::format("An item with the same key has already been added. Key: {}", key));
  to.set(key, std::move(value));
}

void addAll(engine::Table& to, const engine::Value& from) {
  if (const engine::Table* table = from.asTable())
    for (const auto& [key, value] : *table) add(to, key, value);
}

bool isLetterOrDigit(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9');
}

bool startsWithMatch(std::string_view text, std::string_view pattern) {
  if (pattern.empty()) return true;
  if (pattern[0] != '*')
    return !text.empty() && text[0] == pattern[0] && startsWithMatch(text.substr(1), pattern.substr(1));
  for (std::size_t run = 1; run <= text.size() && isLetterOrDigit(text[run - 1]); run++)
    if (startsWithMatch(text.substr(run), pattern.substr(1))) return true;
  return false;
}

}  // namespace

std::int32_t CloudRequestConfiguration::VersionCode() const {
  const std::string text = systemInfo_.GetVersionCode();
  std::int32_t code = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), code);
  return error == std::errc() && end == text.data() + text.size() ? code : 0;
}

bool EndpointWildcardMatcher::IsMatch(std::string_view actualUrl, std::string_view wildcardUrl) {
  for (std::size_t from = 0; from <= actualUrl.size(); from++)
    if (startsWithMatch(actualUrl.substr(from), wildcardUrl)) return true;
  return false;
}

std::string SignatureHasher::GetHashedSignature(const NonceBodyPart& nonceBodyPart) const {
  return engine::codecs::toHex(
             engine::codecs::hmacSha256(systemInfo_.GetSignature(),
                                        systemInfo_.GetDeviceId() + std::to_string(nonceBodyPart.CNonce)))
      .substr(0, 32);
}

NonceBodyPart RequestBodyPartFactory::GetNonceBodyPart() {
  return {state_.GetNonceSession(), state_.GetNonceValue(), random_.Range(0, 2147483647)};
}

ContextBodyPart RequestBodyPartFactory::GetContextBodyPart(const NonceBodyPart& nonceBodyPart) {
  return {{configuration_.PackageName(), configuration_.VersionCode(), configuration_.VersionName(),
           configuration_.DeviceUid(), signatureHasher_.GetHashedSignature(nonceBodyPart),
           buildProperties_.GetBuildId(), installId_.Get()}};
}

engine::Table ContextDecorator::GetContextDecorationData() const {
  engine::Table data;
  for (const IContextDecorationProvider* provider : providers_) {
    std::string key = provider->GetKey(), value = provider->GetValue();
    if (!key.empty() && !value.empty()) add(data, key, value);
  }
  return data;
}

void RequestMetaDataDecoratorRegistry::RegisterProvider(IRequestMetaDataDecorator* decorator) {
  for (const std::string& pattern : decorator->GetEndPoints()) {
    auto found = std::find_if(decorators_.begin(), decorators_.end(),
                              [&](const auto& entry) { return entry.first == pattern; });
    if (found == decorators_.end()) found = decorators_.insert(found, {pattern, {}});
    found->second.push_back(decorator);
  }
}

std::vector<IRequestMetaDataDecorator*> RequestMetaDataDecoratorRegistry::GetProviders(
    const std::string& endPoint) const {
  for (const auto& [pattern, decorators] : decorators_)
    if (EndpointWildcardMatcher::IsMatch(endPoint, pattern)) return decorators;
  return {};
}

std::string SharedSecretGenerator::Generate(AuthenticationMode authenticationMode) const {
  auto halves = [](const std::string& text) {
    std::u16string wide = engine::codecs::toUtf16(text);
    std::size_t middle = wide.size() / 2;
    return std::pair(engine::codecs::toUtf8(wide.substr(0, middle)),
                     engine::codecs::toUtf8(wide.substr(middle)));
  };
  auto own = halves(repository_.GetAuthenticationProvider(authenticationMode).GetSecretPart());
  auto shared = halves(configuration_.SharedGameSecret);
  return own.first + shared.first + state_.GetNonceValue() + own.second + shared.second;
}

std::string RequestSignature::Calculate(const std::string& url, const std::string& json,
                                        AuthenticationMode authenticationMode) const {
  return engine::codecs::toHex(
      engine::codecs::hmacSha256(sharedSecretGenerator_.Generate(authenticationMode), url + json));
}

engine::Table RequestBuilder::GetRequestBody(const engine::Value& parameters, const std::string& endPoint) {
  engine::Table body;
  addAll(body, parameters);
  const NonceBodyPart nonce = partFactory_.GetNonceBodyPart();
  addAll(body, JsonSerializer::ObjectToHashtable(nonce));

  const engine::Value part = JsonSerializer::ObjectToHashtable(partFactory_.GetContextBodyPart(nonce));
  engine::Table context;
  if (const engine::Value* own = body.find("context"))
    addAll(context, *own);  // the record's own; its tables belong to the request and stay as they are
  addAll(context, part["context"]);
  addAll(context, contextDecorator_.GetContextDecorationData());
  body.set("context", std::move(context));

  for (const IRequestMetaDataDecorator* decorator : registry_.GetProviders(endPoint))
    body.set(decorator->GetMetaDataKey(), decorator->GetMetaDataValue(endPoint));
  return body;
}

std::string RequestBuilder::GetPostData(const engine::Table& requestBody) const {
  return JSON::MiniJsonExtensions::toJson(requestBody);
}

HeaderTable RequestBuilder::GetHeaders(AuthenticationMode authenticationMode, const std::string& endPoint,
                                       const engine::Table& requestBody) const {
  HeaderTable headers{{"Content-Type", "application/json"}};
  if (authenticationMode != AuthenticationMode::None)
    headers["x-cloud-signature"] =
        signature_.Calculate(endPoint, GetPostData(requestBody), authenticationMode);
  return headers;
}

}  // namespace QuellarModules::QuellarCloud::RequestManagement
