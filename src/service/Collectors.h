#pragma once

#include <set>
#include <string>

#include "engine/types/Value.h"
#include "service/Port.h"

namespace service {

// What was accepted, while a test asks for it.
struct Collected {
  engine::List events;        // records
  engine::List counts;        // of all packages, each package once
  engine::Table attachments;  // of crashes: file name, text
};

// The collectors of analytics and of what crashes leave behind.
class Collectors {
 public:
  // The secrets that the game signs with.
  Collectors(std::string analyticsSecret, std::string attachmentsSecret)
      : analyticsSecret_(std::move(analyticsSecret)), attachmentsSecret_(std::move(attachmentsSecret)) {}
  static bool standAt(const std::string& path);
  Outgoing answer(const Incoming& incoming, bool keep);

  Collected collected;

 private:
  int refusal(const Incoming& incoming, const engine::Value& body, bool counts) const;
  Outgoing takeAttachment(const Incoming& incoming, bool keep);

  const std::string analyticsSecret_, attachmentsSecret_;
  std::set<std::string> packages_;
};

}  // namespace service
