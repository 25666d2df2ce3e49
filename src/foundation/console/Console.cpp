/*
 * Runs typed commands. CONSOLE_COMMAND lines put their commands into one table sorted by name; a
 * line is split into words, the first picks the command and the rest become its arguments. Once
 * ReadStandardInput has been called, a frame part polls the standard input without blocking, cuts
 * it into lines and prints each answer, list of completions or error. Errors travel as exceptions
 * up to runLine, which prints them.
 */
#include "foundation/console/Console.h"

#include <fmt/format.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "foundation/composition/Producer.h"

namespace QuellarModules::RuntimeConsole {
namespace {

// A word ends at white space; within quotes of either kind it goes on.
std::vector<std::string> wordsOf(std::string_view line) {
  // Quotes are dropped and join what touches them: `give "Gold coin"s` gives `give` and `Gold
  // coins`. The other kind of quote inside a quoted part is an ordinary character, and an unclosed
  // quote runs to the end of the line.
  std::vector<std::string> words;
  bool inWord = false;
  char quote = 0;
  for (char c : line) {
    if (!quote && (c == ' ' || c == '\t' || c == '\r' || c == '\n')) {
      inWord = false;
      continue;
    }
    // Opens a word at its first character, even if that is a quote, so `""` yields an empty
    // argument and not nothing.
    if (!std::exchange(inWord, true)) words.emplace_back();
    if (c == quote)
      quote = 0;
    else if (!quote && (c == '"' || c == '\''))
      quote = c;
    else
      words.back() += c;
  }
  return words;
}

class TheConsole final : public IRuntimeConsole {
 public:
  void RegisterCommands(std::vector<ConsoleCommand> commands) override {
    for (ConsoleCommand& c : commands) {
      // Finds either the command of that name or the place where it belongs, which keeps the table
      // sorted without a separate sort.
      auto at =
          std::lower_bound(commands_.begin(), commands_.end(), c.Name,
                           [](const ConsoleCommand& a, const std::string& name) { return a.Name < name; });
      if (at != commands_.end() && at->Name == c.Name)
        *at = std::move(c);
      else
        commands_.insert(at, std::move(c));
    }
  }
  const std::vector<ConsoleCommand>& Commands() const override { return commands_; }

  std::string Execute(std::string_view line) override {
    std::vector<std::string> words = wordsOf(line);
    if (words.empty()) return {};
    const ConsoleCommand* found = Find(words.front());
    if (!found)
      throw engine::ArgumentError(fmt::format("There is no command \"{}\"; try help", words.front()));
    words.erase(words.begin());
    // The command name is gone by now, so `Inventory.Give "Gold coin" 5` leaves two words for two
    // parameters. The count must match exactly; there are no optional arguments.
    if (words.size() != found->parameters.size()) throw engine::ArgumentError("Usage: " + found->Usage());
    return std::function(found->call)(words);  // a copy: the command may register others
  }

  std::vector<std::string> Complete(std::string_view line) const override {
    std::vector<std::string> words = wordsOf(line), found;
    // A trailing space means the next word has begun: `Level ` becomes `Level` and an empty word,
    // and completes the first argument, while `Lev` completes command names.
    if (words.empty() || line.ends_with(' ')) words.emplace_back();
    std::vector<std::string> all;
    if (words.size() == 1) {
      for (const ConsoleCommand& c : commands_) all.push_back(c.Name);
    } else {
      const ConsoleCommand* command = Find(words.front());
      // One off for the command and one for counting from zero: with three words the last is
      // argument 1.
      std::size_t argument = words.size() - 2;
      if (command && argument < command->parameters.size() && command->parameters[argument].completion)
        all = command->parameters[argument].completion();
    }
    // The match is case-sensitive, and an empty last word matches everything.
    for (std::string& one : all)
      if (one.starts_with(words.back())) found.push_back(std::move(one));
    return found;
  }

 private:
  // The pointer leads into commands_ and holds only until the next RegisterCommands, which may
  // move the elements.
  const ConsoleCommand* Find(std::string_view name) const {
    for (const ConsoleCommand& c : commands_)
      if (c.Name == name) return &c;
    return nullptr;
  }
  std::vector<ConsoleCommand> commands_;
};

}  // namespace

// Created on first call, because CONSOLE_COMMAND lines in other source files may run before the
// statics of this one.
IRuntimeConsole& Console() {
  static TheConsole console;
  return console;
}

std::string ConsoleCommand::Usage() const {
  std::string text = Name;
  for (const Parameter& p : parameters) text += fmt::format(" <{}>", p.kind);
  return text;
}

namespace detail {

// The result is there so that CONSOLE_COMMAND can call this as the initialiser of a static.
bool add(ConsoleCommand command) {
  std::vector<ConsoleCommand> one;
  one.push_back(std::move(command));
  Console().RegisterCommands(std::move(one));
  return true;
}

namespace {
// The whole word must be used up, so "12x" is refused, as is "+5", since from_chars takes no plus
// sign. The isfinite check turns away "inf" and "nan", which from_chars accepts for a float.
template <class T>
void readNumber(const std::string& word, T& value) {
  auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  if (error != std::errc() || end != word.data() + word.size() || !std::isfinite(static_cast<double>(value)))
    throw engine::FormatError(fmt::format("\"{}\" is no {}", word, kindOf<T>));
}
}  // namespace

void read(const std::string& word, std::string& value) {
  value = word;
}
void read(const std::string& word, std::int32_t& value) {
  readNumber(word, value);
}
void read(const std::string& word, float& value) {
  readNumber(word, value);
}
void read(const std::string& word, bool& value) {
  // Every word but the three for true leaves false here, so the next check has to tell a real
  // "false" from a typing error.
  value = word == "true" || word == "1" || word == "on";
  if (!value && word != "false" && word != "0" && word != "off")
    throw engine::FormatError(fmt::format("\"{}\" is neither true nor false", word));
}

std::string write(std::string value) {
  return value;
}
std::string write(std::int32_t value) {
  return fmt::format("{}", value);
}
// A command that returns float ends up here as well, since float to double is a promotion and wins
// over the other overloads.
std::string write(double value) {
  return fmt::format("{}", value);
}
std::string write(bool value) {
  return value ? "true" : "false";
}

}  // namespace detail

// --- standard input -------------------------------------------------------------------------------------

namespace {

bool listening = false;

// Catches what a command throws, so a typing error is printed and doesn't break the frame. The
// flush makes the answer appear at once when stdout is a pipe, which is otherwise buffered in
// blocks.
void runLine(std::string_view line) {
  try {
    if (line.ends_with('\t')) {
      line.remove_suffix(1);
      for (const std::string& one : Console().Complete(line)) std::printf("%s\n", one.c_str());
    } else if (std::string answer = Console().Execute(line); !answer.empty()) {
      std::printf("%s\n", answer.c_str());
    }
  } catch (const std::exception& e) {
    std::printf("%s\n", e.what());
  }
  std::fflush(stdout);
}

void readStandardInput() {
  // Keeps an unfinished line from one call to the next.
  static std::string pending;
  // The zero timeout makes poll return at once, so a frame never waits for typing.
  pollfd input{STDIN_FILENO, POLLIN, 0};
  while (listening && poll(&input, 1, 0) > 0) {
    // In the background a terminal is not ours to read: the system would stop the game.
    if (isatty(STDIN_FILENO) && tcgetpgrp(STDIN_FILENO) != getpgrp()) return;
    char bytes[4096];
    ssize_t count = read(STDIN_FILENO, bytes, sizeof bytes);
    // End of input or a read error. Listening stops, since a closed input would go on reporting
    // itself as ready; a last line without a newline is still run.
    if (count <= 0) {
      listening = false;
      if (!pending.empty()) runLine(std::exchange(pending, {}));
      return;
    }
    pending.append(bytes, static_cast<std::size_t>(count));
    // One read may bring several lines or only part of one. Each complete line is taken out of
    // `pending` before it runs, and the rest waits.
    for (std::size_t end; (end = pending.find('\n')) != std::string::npos;) {
      std::string line = pending.substr(0, end);
      pending.erase(0, end + 1);
      runLine(line);
    }
  }
}
FRAME_PART(Deliver, 50, readStandardInput)

}  // namespace

void ReadStandardInput() {
  listening = true;
}

// --- commands of everybody ------------------------------------------------------------------------------

namespace {

std::string help() {
  std::string text = "Commands:";
  for (const ConsoleCommand& c : Console().Commands())
    text += fmt::format("\n  {}{}{}", c.Usage(), c.Description.empty() ? "" : "   ", c.Description);
  return text;
}
CONSOLE_COMMAND("help", "This list", help)

void GameBoardFPS(float rate) {
  // Converts a rate to the length of one step: 50 gives 0.02.
  engine::App::current().setFixedStep(1 / rate);
}
CONSOLE_COMMAND("GameBoard.TickFPS", "", GameBoardFPS)

}  // namespace

// The console as a module of the game.
struct RuntimeConsoleSystem {
  // A plain pointer, because the console is a static object that the container must not delete.
  IRuntimeConsole* runtimeConsole;
};
struct RuntimeConsoleSystemBuilder {
  static RuntimeConsoleSystem Build() { return {&Console()}; }
};
BUILDER(RuntimeConsoleSystemBuilder)

}  // namespace QuellarModules::RuntimeConsole
