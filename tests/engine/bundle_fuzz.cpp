#include "engine/core/Errors.h"
#include "engine/resources/Bundle.h"

// Any bytes as a bundle that was downloaded: refused, or every file in it reads or is refused.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    engine::ZipFile zip(std::string(reinterpret_cast<const char*>(data), size), "fuzz");
    for (const std::string& name : zip.names()) try {
        zip.read(name);
      } catch (const engine::InputOutputError&) {
      }
  } catch (const engine::InputOutputError&) {
  }
  return 0;
}
