/*
 * Plays the servers that receive analytics and crash attachments. An answer is chosen by path:
 * attachments go their own way, while events and counts share one check that yields a code, 0 for
 * accepted. What is accepted is stored if the caller asks to keep it.
 */
#include "service/Collectors.h"

#include <regex>

#include "engine/core/Errors.h"
#include "engine/storage/Codecs.h"
#include "engine/types/JsonText.h"

namespace service {

namespace codecs = engine::codecs;
using engine::Value;

namespace {

constexpr std::string_view application = "tillowby", packageSignature = "desktop",
                           attachmentsPath = "/crash-attachments";

bool isSigned(std::string_view secret, std::string_view text, std::string_view signature) {
  return codecs::equalInConstantTime(signature, codecs::toHex(codecs::hmacSha256(secret, text)));
}

// An unreadable body becomes an empty value, which then fails the checks like a body with missing
// members.
Value read(const Incoming& incoming) {
  try {
    return engine::readJson(incoming.body, incoming.path);
  } catch (const engine::Error&) {
    return {};
  }
}

}  // namespace

bool Collectors::standAt(const std::string& path) {
  return path.starts_with("/main/") || path.starts_with("/europe/") || path.starts_with("/staging/") ||
         path == attachmentsPath;
}

Outgoing Collectors::answer(const Incoming& incoming, bool keep) {
  if (incoming.path == attachmentsPath) return takeAttachment(incoming, keep);
  const bool counts = incoming.path.find("/count/v1/") != incoming.path.npos;
  const Value body = read(incoming);
  const int code = refusal(incoming, body, counts);
  // A count package that comes again is answered with 0 but not added twice. Its id is noted just
  // when it is kept, so one sent while keep was false can still be collected later. Event lists
  // aren't compared.
  if (code == 0 && keep && (!counts || packages_.insert(body["packageId"].text()).second))
    for (const Value& one : *body[counts ? "eventCounts" : "eventList"].asList())
      (counts ? collected.counts : collected.events).push_back(one);
  return {.body = engine::writeJson(engine::Table{{"rc", std::int64_t{code}}})};
}

// The first failed check decides the code: a wrong path with no list in the body gives -1, not -2.
int Collectors::refusal(const Incoming& incoming, const Value& body, bool counts) const {
  if (!body[counts ? "eventCounts" : "eventList"].isList()) return -1;
  if (!incoming.path.ends_with((counts ? "/count/v1/" : "/collect/v3/") + std::string(application)))
    return -2;
  auto header = [&](const char* name) { return incoming.header(std::string("x-quellar-analytics-") + name); };
  for (const char* name : {"bundle-identifier", "app-version-name", "app-version-code", "secret-id",
                           "signature", "apk-signature"})
    if (header(name).empty()) return -3;
  if (header("secret-id") != "quellar") return -4;
  const std::string signature = header("signature");
  // The signatures form a chain: the first covers the body, the second covers the hex text of the
  // first.
  return isSigned(analyticsSecret_, incoming.body, signature) &&
                 isSigned(packageSignature, signature, header("apk-signature"))
             ? 0
             : -5;
}

Outgoing Collectors::takeAttachment(const Incoming& incoming, bool keep) {
  static const std::regex guid("[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\\.json");
  const Value body = read(incoming);
  const std::string name = body["fileName"].text();
  if (!std::regex_match(name, guid)) return {.status = 400};
  // What is signed is the application and the file name joined by an underscore, so the name's
  // form is checked first.
  if (!isSigned(attachmentsSecret_, std::string(application) + "_" + name,
                incoming.header("x-quellar-crash-signature")))
    return {.status = 403};
  if (keep) collected.attachments.set(name, body["content"]);
  return {};
}

}  // namespace service
