#pragma once

#include <string>
#include <string_view>

#include "engine/types/Value.h"

namespace QuellarModules::JSON {

using engine::List;
using engine::Table;
using engine::Value;

// Reads and writes JSON text as stored and received documents have it: commas are optional, a nested fault
// reads as null, and what follows the first value is ignored. The state of the last read is kept per thread.
namespace MiniJSON {

// Throws a FormatError for a broken number or \u escape.
Value jsonDecode(std::string_view text);
std::string jsonEncode(const Value& value, bool prettyPrint = false, int indent = 0);
bool lastDecodeSuccessful();
int getLastErrorIndex();  // -1 after a successful read
std::string getLastErrorSnippet();
// False for anything but a table or a list.
bool serializeObjectOrArray(const Value& value, std::string& builder);

}  // namespace MiniJSON

namespace MiniJsonExtensions {

inline std::string toJson(const Value& tableOrList) {
  return MiniJSON::jsonEncode(tableOrList);
}
inline std::string toPrettyJson(const Value& tableOrList) {
  return MiniJSON::jsonEncode(tableOrList, true, 4);
}
// None when the text holds anything else.
Value hashtableFromJson(std::string_view text);
Value arrayListFromJson(std::string_view text);

}  // namespace MiniJsonExtensions
}  // namespace QuellarModules::JSON

using QuellarModules::JSON::MiniJSON::jsonDecode;
using QuellarModules::JSON::MiniJSON::jsonEncode;
namespace MiniJSON = QuellarModules::JSON::MiniJSON;
