#include "engine/core/Errors.h"
#include "engine/types/JsonText.h"
#include "foundation/json/MiniJSON.h"

// What a reader accepts must be written and read again as the same text. Names that are no UTF-8 may become
// one when they are first written.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  std::string_view text(reinterpret_cast<const char*>(data), size);
  try {
    const std::string once = jsonEncode(jsonDecode(jsonEncode(jsonDecode(text))));
    if (jsonEncode(jsonDecode(once)) != once) __builtin_trap();
  } catch (const engine::FormatError&) {
  }
  try {
    const std::string once =
        engine::writeJson(engine::readJson(engine::writeJson(engine::readJson(text, "fuzz")), "fuzz"));
    if (engine::writeJson(engine::readJson(once, "fuzz")) != once) __builtin_trap();
  } catch (const engine::InputOutputError&) {
  }
  return 0;
}
