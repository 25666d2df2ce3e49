/*
 * Points the game's services at a server in this process, started on first need. The setup takes
 * its addresses and secrets from that one server, so that requests are signed with what it checks.
 */
#include "engine/core/App.h"
#include "engine/storage/Storage.h"
#include "engine/types/Types.h"
#include "foundation/boot/Constants.h"
#include "foundation/boot/SetupData.h"
#include "service/LocalService.h"

namespace service {
namespace {

std::unique_ptr<LocalService> own;

void endOwn() {
  own.reset();
}
LOAD_HOOK(Reset, 200, endOwn)

// A test's service, or one of the game's own.
LocalService& present() {
  // The constructor makes the new service the current one, which is why the next line can
  // dereference it.
  if (!LocalService::current()) own = std::make_unique<LocalService>(engine::storage::persistentFolder());
  return *LocalService::current();
}

ServicesSetup allOnThisMachine() {
  const LocalService& service = present();
  const std::string address = service.address();
  return {{address, service.sharedSecret},
          {address + "/main", address + "/europe", address + "/staging", service.analyticsSecret},
          {Constants::GAME_ID, address + "/crash-attachments", service.attachmentsSecret, address + "/"},
          {address + "/bundles", Constants::AUTOMATIC_ASSETBUNDLES_GAME_NAME}};
}

}  // namespace

TYPE(LocalService, LocalServices{allOnThisMachine})

}  // namespace service
