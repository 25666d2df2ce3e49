#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "engine/core/Environment.h"
#include "engine/resources/Bundle.h"

// Bundles that come over the network, kept on the device. One is known by the name at the end of its address:
// whoever changes a bundle publishes it under another. "jar:file://GAME!/assets/NAME" is one that the game
// brought: it is opened where it lies.
namespace engine::bundles {

// Whoever drops it ends the transfer.
class Request : public Operation {
 public:
  virtual std::shared_ptr<Bundle> bundle() const = 0;  // none until it is done, and after a failure
  virtual std::uint64_t bytesDownloaded() const = 0;   // none for one that was here
};

inline bool ready() {
  return true;  // from the start
}
bool isCached(std::string_view address);  // or came with the game
// What is here is done before this returns; anything else is downloaded and kept, if it is a bundle.
std::shared_ptr<Request> load(const std::string& address);

// What was unused longest goes first when there is no room left. 500 MB at first.
void setRoom(std::uint64_t bytes);

}  // namespace engine::bundles
