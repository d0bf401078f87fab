/*
 * Turns the command line into Options and finds the folders for the content and the player's
 * files. readOptions() starts from defaults, lets each option replace or extend them, and settles
 * the data folder last. Wrong input ends in BadArgument, with a text meant for the player.
 */
#include "app/options.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "base/error/error.h"
#include "base/io/files.h"

namespace app {

static std::string playersFolder() {
  const char* data = std::getenv("XDG_DATA_HOME");
  // A relative path is ignored, as the XDG rules ask, and the home folder is used instead.
  if (data && *data == '/') return base::joinPath(data, "city");
  const char* home = std::getenv("HOME");
  // Without HOME the user database is asked, and "/" is the last resort.
  if (!home || !*home) {
    const passwd* player = getpwuid(getuid());
    home = player ? player->pw_dir : "/";
  }
  return base::joinPath(home, ".local/share/city");
}

static bool holdsCity(const std::string& folder) {
  constexpr int64_t kInstallationBytes = 37;  // an id and a line break; other programs use this file name, too
  const auto pathOf = [&](const char* name) { return base::joinPath(folder, name); };
  // One of these signs is enough. The file "installation" proves nothing by its name alone, so its
  // size must match too; it is measured only after the file is known to exist.
  return base::fileExists(pathOf("PlayerBlob.json")) || base::fileExists(pathOf("Flushed.bin")) ||
         base::folderExists(pathOf("services/players")) ||
         (base::fileExists(pathOf("installation")) && base::fileSize(pathOf("installation")) == kInstallationBytes);
}

// Among other files of the player, the city gets a folder of its own: some of its file names are common words, and the
// game would take such a file for its own.
static std::string cityIn(const std::string& folder) {
  // A folder that does not exist counts as empty, which also ends the recursion below.
  const bool isEmpty =
      !base::folderExists(folder) || (base::listFiles(folder).empty() && base::listFolders(folder).empty());
  // If /data/mine holds only letters, the result is /data/mine/city; if that is full of other
  // files too, it is /data/mine/city/city.
  return isEmpty || holdsCity(folder) ? folder : cityIn(base::joinPath(folder, "city"));
}

// The script ./play prints these lines without a build.
std::string_view help() {
  return R"(play [options]
  --size 540x960      size of the window, at most that of the screen
  --data FOLDER       where your city is saved, in a subfolder "city" if the folder holds other files; the default is
                      ~/.local/share/city, or city in $XDG_DATA_HOME
For developers:
  --offscreen         run without a display
  --frames N          quit after N frames
  --picture FILE      save the last frame as a PNG picture
  --content FOLDER    content that overrides the built-in content
  --release FOLDER    a newer release for the content host to offer
  --experiments FILE  the experiments of the services, see content/records/experiments.json
)";
}

std::string contentFolder(const char* program) {
  // Not from argv[0], which may be a link or a bare name found through PATH.
  std::error_code error;
  const std::string executable = std::filesystem::read_symlink("/proc/self/exe", error).string();
  // A program at /opt/game/play gives /opt/game/content. `program` is used only if the link cannot
  // be read.
  return base::joinPath(base::folderOf(error ? program : executable), "content");
}

static int readCount(const std::string& option, const std::string& value) {
  char* end = nullptr;
  const long count = std::strtol(value.c_str(), &end, 10);
  // `*end` refuses trailing characters as in "12x". The upper limit keeps the cast to int in
  // range, and a number too large for long is refused as well, because strtol then returns the
  // largest long. Zero is refused, so a frame count of 0 can only mean that none was given.
  if (value.empty() || *end || count < 1 || count > 100'000'000)
    throw base::BadArgument(option + " takes a number, not \"" + value + "\"");
  return static_cast<int>(count);
}

Options readOptions(int count, char** words) {
  Options options;
  const std::string content = contentFolder(words[0]);
  options.contentFolders = {base::joinPath(content, "program"), base::joinPath(content, "spare")};
  options.icon = base::joinPath(content, "program/stickers/home.png");
  options.dataFolder = playersFolder();
  for (int i = 1; i < count; ++i) {
    const std::string option = words[i];
    if (option == "--help" || option == "-h") {
      options.help = true;
      // Returns at once: later words are not checked and the data folder is not looked at.
      return options;
    }
    if (option == "--offscreen") {
      options.offscreen = true;
      continue;
    }
    // The options above take no value, the rest need one. The last word may be a misspelt option
    // or one without its value, so the message names both.
    if (i + 1 == count) throw base::BadArgument("Unknown option " + option + ", or its value is missing.");
    const std::string value = words[++i];
    if (option == "--frames") {
      options.frames = readCount(option, value);
    } else if (option == "--picture") {
      options.picture = value;
    } else if (option == "--content") {
      // Goes to the front: "--content A --content B" gives B, A, program, spare.
      options.contentFolders.insert(options.contentFolders.begin(), value);
    } else if (option == "--release") {
      options.release = value;
    } else if (option == "--experiments") {
      options.experiments = value;
    } else if (option == "--data") {
      options.dataFolder = value;
    } else if (option == "--size") {
      const size_t cross = value.find('x');
      if (cross == std::string::npos) throw base::BadArgument("--size takes WIDTHxHEIGHT, not \"" + value + "\"");
      // For "540x960" the cross is at 3, which leaves "540" and "960". An empty side, as in
      // "540x", is refused by readCount().
      options.size = {readCount(option, value.substr(0, cross)), readCount(option, value.substr(cross + 1))};
    } else {
      throw base::BadArgument("Unknown option " + option + ".");
    }
  }
  // Done after the loop, so that it applies to the default folder and to the last --data alike.
  options.dataFolder = cityIn(options.dataFolder);
  return options;
}

}  // namespace app
