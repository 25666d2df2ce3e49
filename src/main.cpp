/*
 * Starts the program from the command line. The arguments are turned into App options, the app is
 * started with them, the console begins to read the standard input, and then the app runs and its
 * result becomes the exit code. Bad arguments surface as ArgumentError and are answered with the
 * usage text.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>
#include <string_view>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "foundation/console/Console.h"

namespace {

constexpr const char* usage =
    "Options:\n"
    "  --offscreen        no window and no display needed; time runs as fast as the machine allows\n"
    "  --size WxH         of the window or picture, in pixels\n"
    "  --seconds N        of game time, then quit\n"
    "  --picture FILE     written at the end, as PNG\n"
    "  --scene NAME       to start with\n"
    "  --level N          straight into that level, as a new player\n"
    "  --seed N           of everything random\n"
    "  --content FOLDER   the baked assets\n"
    "  --storage FOLDER   what is kept between runs\n"
    "The standard input takes commands: help lists them.\n";

template <class T>
T number(std::string_view option, const std::string& text) {
  char* end = nullptr;
  double value = std::strtod(text.c_str(), &end);
  // The whole text must be a number. The range is tested as a negation so that NaN fails too, and
  // its upper end keeps the cast to int from overflowing; for whole types a fraction is cut off,
  // 2.7 to 2.
  if (text.empty() || *end || !(value >= 0 && value <= 1e9))
    throw engine::ArgumentError(fmt::format("{} wants a number, not \"{}\"", option, text));
  return static_cast<T>(value);
}

engine::App::Options read(int count, char** arguments) {
  engine::App::Options o;
  o.widest = 3.0f / 4;
  o.beside = "Art/harbour-far";
  for (int i = 1; i < count; ++i) {
    std::string_view option = arguments[i];
    // Moves i on to the value, so the loop doesn't take it for an option; call it once per option.
    auto value = [&]() -> std::string {
      if (i + 1 == count) throw engine::ArgumentError(fmt::format("{} wants a value", option));
      return arguments[++i];
    };
    if (option == "--offscreen")
      o.offscreen = true;
    else if (option == "--seconds")
      o.seconds = number<double>(option, value());
    else if (option == "--picture")
      o.picture = value();
    else if (option == "--scene")
      o.scene = value();
    else if (option == "--level")
      o.level = number<int>(option, value());
    else if (option == "--seed")
      o.seed = number<std::uint64_t>(option, value());
    else if (option == "--content")
      o.content = value();
    else if (option == "--storage")
      o.storage = value();
    else if (option == "--size") {
      std::string size = value();
      char rest = 0;
      // The last field catches what follows the height: "1080x1920" fills two fields, "1080x1920p"
      // fills three and is refused.
      if (std::sscanf(size.c_str(), "%5dx%5d%c", &o.width, &o.height, &rest) != 2 || o.width < 1 ||
          o.height < 1 || o.width > 8192 || o.height > 8192)
        throw engine::ArgumentError(fmt::format("--size wants something like 1080x1920, not \"{}\"", size));
    } else
      throw engine::ArgumentError(fmt::format("There is no option {}", option));
  }
  // Decided after the loop, so the order of --scene and --level doesn't matter.
  if (o.scene.empty()) o.scene = o.level > 0 ? "PlayTest" : "Boot";
  return o;
}

}  // namespace

int main(int count, char** arguments) {
  // Looked for before anything is parsed, so help also comes beside wrong options.
  if (std::count(arguments, arguments + count, std::string_view("--help"))) {
    std::fputs(usage, stdout);
    return 0;
  }
  try {
    engine::App& app = engine::App::current();
    app.start(read(count, arguments));
    QuellarModules::RuntimeConsole::ReadStandardInput();
    return app.run();
  } catch (const engine::ArgumentError& e) {
    std::fprintf(stderr, "%s\n%s", e.what(), usage);
    // 2 tells wrong arguments from other exceptions, which end with 1.
    return 2;
  } catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
    return 1;
  }
}
