#include <fmt/format.h>

#include "engine/core/App.h"
#include "engine/resources/Authored.h"
#include "engine/resources/Resources.h"
#include "engine/scene/Scene.h"
#include "engine/types/JsonText.h"
#include "support/DocumentMutator.h"

// An object with one component of a kind, and a child.
std::string startingDocument(unsigned random) {
  static const auto kinds = engine::types::derivedFrom<engine::Component>();
  return fmt::format(
      R"({{"name":"a","layer":"Default","rect":{{"min":[0,0],"max":[1,1],"pos":[2,3],"size":[4,5],"pivot":[0.5,0.5]}},)"
      R"("components":[{{"type":"{}","enabled":true}}],"children":[{{"name":"b","place":{{"p":[1,2,3],"r":90,"s":2}}}}]}})",
      kinds.empty() ? "" : kinds[random % kinds.size()]->name());
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  engine::environment().log = [](auto, auto, auto) {};
  engine::App::Options options;
  options.offscreen = true;
  options.content = "assets";
  engine::App::current().start(options);
  return 0;
}

// Any text as an authored template: read as far as it can be, never a crash. A copy of it lives for some
// frames.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    engine::Value tree = engine::readJson({reinterpret_cast<const char*>(data), size}, "fuzz");
    engine::Object* read = engine::authored::readTemplate(tree, "fuzz");
    engine::instantiate(read);
    engine::App::current().step(3);
    engine::destroyNow(read);
    engine::Scene::current().clear();
  } catch (const engine::Error&) {
  }
  return 0;
}
