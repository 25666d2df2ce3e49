#include "engine/core/App.h"
#include "engine/storage/Storage.h"
#include "engine/types/Types.h"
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
  if (!LocalService::current()) own = std::make_unique<LocalService>(engine::storage::persistentFolder());
  return *LocalService::current();
}

LumoCoreSetupData cloudOfThisMachine() {
  return {present().address(), present().sharedSecret};
}

}  // namespace

TYPE(LocalService, LocalServices{cloudOfThisMachine})

}  // namespace service
