/*
 * Wraps the engine's JSON reader and writer and remembers where the last read on this thread
 * failed. Decoding fills that record and the error functions read it back. The two typed readers
 * go through the same decode, so they overwrite it as well.
 */
#include "foundation/json/MiniJSON.h"

#include "engine/types/JsonText.h"

namespace QuellarModules::JSON {
namespace MiniJSON {
namespace {

struct LastRead {
  std::string around;  // the text around the fault
  int errorIndex = -1;
};
thread_local LastRead lastRead;

}  // namespace

Value jsonDecode(std::string_view text) {
  Value value = engine::readJsonForgiving(text, lastRead.errorIndex);
  if (!lastDecodeSuccessful()) {
    auto index = static_cast<std::size_t>(lastRead.errorIndex);
    // Keeps 5 characters before the fault and up to 15 after it: a fault at 20 takes 21 characters
    // from 15, one at 3 takes 19 from 0.
    std::size_t from = index < 5 ? 0 : index - 5;
    lastRead.around = text.substr(from, index + 16 - from);
  }
  return value;
}

std::string jsonEncode(const Value& value, bool prettyPrint, int indent) {
  return engine::writeJson(value, prettyPrint, indent);
}

bool lastDecodeSuccessful() {
  return lastRead.errorIndex == -1;
}
int getLastErrorIndex() {
  return lastRead.errorIndex;
}
std::string getLastErrorSnippet() {
  // The kept text survives later successful reads, so it counts only while an error index is set.
  return lastDecodeSuccessful() ? std::string() : lastRead.around;
}

bool serializeObjectOrArray(const Value& value, std::string& builder) {
  // A scalar is turned away before the builder is touched.
  if (!value.isTable() && !value.isList()) return false;
  engine::writeJson(value, builder, false, 0, 0);
  return true;
}

}  // namespace MiniJSON

Value MiniJsonExtensions::hashtableFromJson(std::string_view text) {
  Value v = MiniJSON::jsonDecode(text);
  return v.isTable() ? v : Value();
}
Value MiniJsonExtensions::arrayListFromJson(std::string_view text) {
  Value v = MiniJSON::jsonDecode(text);
  return v.isList() ? v : Value();
}

}  // namespace QuellarModules::JSON
