#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

// Developers drive the running game by typed commands: `Level 12`. A command is a plain function and one line
// beside it; its arguments are read by their types.
//
//   void give(std::string item, std::int32_t amount);
//   CONSOLE_COMMAND("Inventory.Give", "Give inventory items", give, itemNames)
namespace QuellarModules::RuntimeConsole {

// The values an argument may have, to choose from.
using Completion = std::function<std::vector<std::string>()>;

struct ConsoleCommand {
  struct Parameter {
    const char* kind;
    Completion completion;
  };
  std::string Name;  // "Group.Name", or a name alone
  std::string Description;
  std::vector<Parameter> parameters;
  // Takes one word per parameter; gives what the function gave, as text.
  std::function<std::string(const std::vector<std::string>& words)> call;

  std::string Usage() const;
};

class IRuntimeConsole {
 public:
  virtual ~IRuntimeConsole() = default;
  // One of the same name takes the place of an earlier one.
  virtual void RegisterCommands(std::vector<ConsoleCommand> commands) = 0;
  virtual const std::vector<ConsoleCommand>& Commands() const = 0;  // by name
  // Runs a line such as: Inventory.Give "Gold coin" 5. Throws what is wrong with it.
  virtual std::string Execute(std::string_view line) = 0;
  // What may follow in the place of the line's last word.
  virtual std::vector<std::string> Complete(std::string_view line) const = 0;
};

IRuntimeConsole& Console();
// From now on, lines of the standard input are commands. A line that ends with a tab asks for completions.
void ReadStandardInput();

namespace detail {

void read(const std::string& word, std::string& value);
void read(const std::string& word, std::int32_t& value);
void read(const std::string& word, float& value);
void read(const std::string& word, bool& value);
template <class T>
constexpr const char* kindOf = "text";
template <>
inline constexpr const char* kindOf<std::int32_t> = "whole number";
template <>
inline constexpr const char* kindOf<float> = "number";
template <>
inline constexpr const char* kindOf<bool> = "true or false";

std::string write(std::string value);
std::string write(std::int32_t value);
std::string write(double value);
std::string write(bool value);

template <class R, class... A>
ConsoleCommand command(std::string name, std::string description, R (*function)(A...),
                       std::vector<Completion> completions = {}) {
  ConsoleCommand made{std::move(name), std::move(description), {{kindOf<std::decay_t<A>>, {}}...}, {}};
  for (std::size_t i = 0; i < completions.size(); ++i) made.parameters.at(i).completion = completions[i];
  made.call = [function](const std::vector<std::string>& words) -> std::string {
    std::tuple<std::decay_t<A>...> arguments;
    std::size_t at = 0;
    std::apply([&](auto&... argument) { (read(words.at(at++), argument), ...); }, arguments);
    if constexpr (std::is_void_v<R>) {
      std::apply(function, std::move(arguments));
      return {};
    } else {
      return write(std::apply(function, std::move(arguments)));
    }
  };
  return made;
}

bool add(ConsoleCommand command);

}  // namespace detail
}  // namespace QuellarModules::RuntimeConsole

// CONSOLE_COMMAND(name, description, function, completions...): completions go with the arguments, in order.
#define CONSOLE_COMMAND(name, description, function, ...)                                               \
  [[maybe_unused]] static const bool function##Command = ::QuellarModules::RuntimeConsole::detail::add( \
      ::QuellarModules::RuntimeConsole::detail::command(name, description, function, {__VA_ARGS__}));
