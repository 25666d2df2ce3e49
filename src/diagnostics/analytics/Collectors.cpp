/*
 * Signs documents, posts them to the active collector and turns the answer into a ReturnCode. A
 * hash of the user's id picks the first collector, so a player starts at the same one as long as
 * the list stays the same. Post neither retries nor moves on to another collector; its caller
 * decides that from the code.
 */
#include "diagnostics/analytics/Collectors.h"

#include <algorithm>
#include <cstdlib>

#include "engine/core/Errors.h"
#include "engine/storage/Codecs.h"
#include "foundation/device/SystemInfoHelper.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/json/MiniJSON.h"

namespace QuellarAnalytics {

namespace codecs = engine::codecs;
using engine::web::Headers;

std::string ToString(ReturnCode code) {
  switch (code) {
#define CODE(Name)       \
  case ReturnCode::Name: \
    return #Name;
    CODE(NoError)
    CODE(MissingBody)
    CODE(InvalidAppId)
    CODE(MissingHeaders)
    CODE(InvalidSecretId)
    CODE(InvalidSignature)
    CODE(RetryLater)
    CODE(Overloaded)
    CODE(ClientConnectionError)
    CODE(UnexpectedResponse)
#undef CODE
  }
  // CodeIn casts whatever number a collector sends, so a code may have no name here; -7 becomes
  // "-7".
  return std::to_string(std::int32_t(code));
}

std::string SignatureEncoder::Encode(std::string_view secret, std::string_view jsonAsBytes) {
  return codecs::toHex(codecs::hmacSha256(secret, jsonAsBytes));
}

Headers DefaultSignatureHeadersGenerator::GenerateSignatureHeaders(std::string_view data) const {
  return {{"x-quellar-analytics-secret-id", secretId_},
          {"x-quellar-analytics-signature", SignatureEncoder::Encode(secret_, data)}};
}

Headers AndroidSignatureHeadersGenerator::GenerateSignatureHeaders(std::string_view data) const {
  Headers headers = DefaultSignatureHeadersGenerator::GenerateSignatureHeaders(data);
  // Relies on the base putting the signature header last; another header after it would be signed
  // instead.
  const std::string proof = SignatureEncoder::Encode(apkSignature_, headers.back().second);
  headers.emplace_back("x-quellar-analytics-apk-signature", proof);
  return headers;
}

CollectorLoadBalancer::CollectorLoadBalancer(const std::string& userId, std::vector<std::string> urls)
    : userIdHash_(UserIdNumber(userId)), collectUrls_(std::move(urls)) {
  // Must come before the index is chosen, which depends on how many addresses remain.
  std::erase(collectUrls_, "");
  ResetActiveCollector();
}

void CollectorLoadBalancer::ResetActiveCollector() {
  // The test avoids a remainder by zero. A hash of 7 with 3 collectors gives index 1.
  if (HasCollectors()) collectUrlIdx_ = userIdHash_ % collectUrls_.size();
}

Headers CollectorClient::HeadersFor(std::string_view body) const {
  Headers headers{{"Content-Type", "application/json"},
                  {"x-quellar-analytics-bundle-identifier", SystemInfoHelper::BundleIdentifier()},
                  {"x-quellar-analytics-app-version-name", SystemInfoHelper::BundleShortVersion()},
                  {"x-quellar-analytics-app-version-code", SystemInfoHelper::BundleVersion()}};
  for (auto& header : signatures_->GenerateSignatureHeaders(body)) headers.push_back(std::move(header));
  return headers;
}

namespace {

ReturnCode CodeIn(const std::string& text) {
  try {
    // Clamped because casting a double beyond the 32-bit range is undefined. A missing or
    // non-numeric "rc" ends as UnexpectedResponse, like text that isn't JSON.
    if (const engine::Value code = jsonDecode(text)["rc"]; code.isNumber())
      return ReturnCode(std::int32_t(std::clamp(code.number(), -0x1p31, 0x1p31 - 1)));
  } catch (const engine::FormatError&) {
  }
  return ReturnCode::UnexpectedResponse;
}

}  // namespace

Step CollectorClient::Post(std::string body, EnumeratorResult<Answer> answer) const {
  // Made before the body is moved away, since the signature covers exactly the bytes that are
  // sent.
  Headers headers = HeadersFor(body);
  const std::shared_ptr<engine::web::Answer> came = engine::web::send(
      {.method = "POST", .address = Url(), .headers = std::move(headers), .body = std::move(body)});
  // Waits for the answer; its error and bytes are read only after this.
  co_yield came;
  if (const std::string error = came->error(); !error.empty())
    answer.set({ReturnCode::ClientConnectionError, {}, error});
  else
    answer.set({CodeIn(came->bytes()), came->bytes(), {}});
}

std::int32_t UserIdHash(std::string_view id) {
  return codecs::textHash(id.substr(0, id.find('\0')), 5381);
}

std::uint32_t UserIdNumber(std::string_view id) {
  // Widened first: the absolute value of -2147483648 doesn't fit 32 signed bits, but 2147483648
  // fits the unsigned result.
  return std::uint32_t(std::abs(std::int64_t{UserIdHash(id)}));
}

}  // namespace QuellarAnalytics
