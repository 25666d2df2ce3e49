/*
 * Answers questions about network, orientation and language from the running system, and opens
 * addresses there. The answers sit as functions in one shared table that callers reach through
 * facts(), so putting another function into it changes what they get from then on.
 */
#include "engine/device/Facts.h"

#include <SDL.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>

#include <cstring>

#include "engine/core/App.h"

namespace engine::device {
namespace {

// Reachable when an address of a network other than the machine's own is up.
Reachability readReachability() {
  ifaddrs* all = nullptr;
  // When the system can't list its addresses, the network counts as present.
  if (getifaddrs(&all) != 0) return Reachability::LocalNetwork;
  Reachability found = Reachability::NotReachable;
  for (ifaddrs* one = all; one; one = one->ifa_next) {
    bool address =
        one->ifa_addr && (one->ifa_addr->sa_family == AF_INET || one->ifa_addr->sa_family == AF_INET6);
    if (address && (one->ifa_flags & IFF_RUNNING) && !(one->ifa_flags & IFF_LOOPBACK))
      found = Reachability::LocalNetwork;
  }
  freeifaddrs(all);
  return found;
}

Orientation readOrientation() {
  const App& app = App::current();
  // A square window counts as portrait.
  return app.width() > app.height() ? Orientation::LandscapeLeft : Orientation::Portrait;
}

void openInBrowser(const std::string& address) {
  if (App::current().options().offscreen)
    logInfo("Would open " + address);
  else if (SDL_OpenURL(address.c_str()) != 0)
    logWarning("Can't open " + address + ": " + SDL_GetError());
}

// English of the United States where the system names no language.
Locale readLocale() {
  Locale found;
  SDL_Locale* preferred = SDL_GetPreferredLocales();
  // A code of another length, such as three letters, leaves the default en and US.
  if (preferred && preferred->language && std::strlen(preferred->language) == 2)
    found = {preferred->language, preferred->country ? preferred->country : ""};
  // SDL gives the list and its strings as one block, so they are copied before this single free.
  SDL_free(preferred);
  return found;
}

}  // namespace

Facts& facts() {
  static Facts all{readReachability, readOrientation, openInBrowser, readLocale};
  return all;
}

}  // namespace engine::device
