#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "engine/types/Value.h"
#include "service/Collectors.h"
#include "service/Port.h"

namespace service {

// The game web service as far as one machine needs it: devices, users, their documents and profiles, kept in
// one file. The game starts one for itself when it is given no address; a test may make one before the game,
// which then talks to that, and script what it answers.
class LocalService {
 public:
  explicit LocalService(const std::string& folder);
  ~LocalService();
  LocalService(const LocalService&) = delete;
  static LocalService* current();  // the one made last that still stands

  std::string address() const { return port_.address(); }
  // What the game signs with, made anew each time.
  const std::string sharedSecret, analyticsSecret, attachmentsSecret;

  // In place of the service's own answer to the next request, or to each.
  void next(const std::string& path, Outgoing answer);
  void always(const std::string& path, std::optional<Outgoing> answer);
  // Members added to the service's own answers: a "configuration", another "returnCode".
  void layOut(const std::string& path, engine::Table members);
  void setMinCompatibleVersion(std::string versionName);

  // The files of that folder are found below "/bundles/tillowby/".
  void hostBundles(std::string folder);

  // What came to the path, in order; kept from the first call on.
  void keepRequests() { keep_ = true; }
  std::vector<Incoming> received(const std::string& path);
  Collected collected();  // likewise
  engine::Value data();   // all that it knows

  // Answers one request; on any thread.
  Outgoing answer(const Incoming& incoming);

 private:
  struct Request;
  Outgoing ownAnswer(const Incoming& incoming);
  Outgoing bundle(std::string_view name) const;
  std::int32_t refusal(const Request& request);
  std::int32_t carryOut(Request& request, engine::Table& answer);
  std::int32_t usersPart(Request& request, engine::Table& answer);
  std::int32_t settingsPart(Request& request, engine::Table& answer);
  std::int32_t profilesPart(Request& request, engine::Table& answer);
  engine::Table& entry(const char* kind, const std::string& key);  // made when it is missing
  engine::Table* known(const char* kind, const std::string& key);
  void save();

  std::mutex guard_;
  std::string file_, minCompatibleVersion_, bundles_;
  engine::Table data_;  // kind, key, entry
  struct Nonces {
    std::string now, before;
  };
  std::map<std::string, Nonces> nonces_;  // by device; gone with the process
  std::map<std::string, std::vector<Outgoing>> next_;
  std::map<std::string, Outgoing> always_;
  std::map<std::string, engine::Table> laidOut_;
  Collectors collectors_;
  bool keep_ = false;
  std::vector<Incoming> received_;
  Port port_;  // last: it answers as soon as it stands
};

}  // namespace service
