// The services without the game.
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <thread>

#include "backend/services/table.h"
#include "base/error/error.h"
#include "base/io/files.h"
#include "base/io/folder_lock.h"
#include "base/text/text.h"
#include "sdk/tasks/logging/config.h"

namespace {

constexpr char kHelp[] = R"(city_backend [options]
  --port N            the default is any free port
  --secret FILE       the address's secret, created if it is missing; with --port, a restart keeps the address
  --folder FOLDER     where players and their cities are saved; without it, only in memory
  --definitions FILE  the game's definitions: build/release/content/data/game.protodb
  --content FOLDER    the release that players download: build/release/content/packaged
  --restored          after a loss, or from a backup: devices then bring back what the folder lacks
  --experiments FILE  see content/records/experiments.json
  --store-key TEXT    the key with which app stores sign their receipts; without it, all receipts are invalid
  --strict            new cities get no first citizens
  --allow-cheats      anyone may do what is otherwise only for developers
  --faults            lets tests cause faults, see backend/front/faults.h

Prints its address and serves until it gets a signal or its standard input ends, so it never outlives a program that
started it.
)";

// A file, as other users of the computer can see command lines.
std::string readSecret(const std::string& file) {
  // A new secret takes the same way as an existing one: it is written, then read back and checked
  // below. It is flushed at once, as a later start must find the same one to keep the address.
  if (!base::fileExists(file)) base::replaceFile(file, backend::newSecret(), base::Flush::Now, base::ReadableBy::Owner);
  const std::string secret(base::trim(base::readFile(file)));
  // Capital letters are refused, and so is an empty file, which is not filled with a new secret.
  if (secret.size() != 32 || secret.find_first_not_of("0123456789abcdef") != secret.npos)
    throw base::BadFormat(file + " has no secret: 32 digits from 0 to f.");
  return secret;
}

backend::Options readOptions(int count, char** words) {
  backend::Options options;
  // `strtol` stops at the first character that does not fit: for "80x", `end` points to "x" and
  // the text is refused. Numbers too large for a long come back as its limit, so the range check
  // catches them.
  const auto number = [&](const char* text) {
    char* end = nullptr;
    const long value = std::strtol(text, &end, 10);
    if (*end || value < 0 || value > 65535) throw base::BadArgument(std::string("Invalid port ") + text + ".");
    return static_cast<int>(value);
  };
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    // Moves the loop's own index, so the value is not read as an option afterwards. Whatever
    // follows is taken: `--folder --strict` names a folder "--strict".
    const auto next = [&] {
      if (i + 1 >= count) throw base::BadArgument(word + " needs a value.");
      return words[++i];
    };
    if (word == "--help" || word == "-h") {
      std::fputs(kHelp, stdout);
      std::exit(0);
    }
    if (word == "--port")
      options.address.port = number(next());
    else if (word == "--secret")
      options.address.secret = readSecret(next());
    else if (word == "--folder")
      options.folder = next();
    else if (word == "--definitions")
      options.definitions = next();
    else if (word == "--content")
      options.content = next();
    else if (word == "--strict")
      options.seedCitizens = false;
    else if (word == "--allow-cheats")
      options.allowCheats = true;
    else if (word == "--restored")
      options.restored = true;
    else if (word == "--experiments")
      options.experiments = next();
    else if (word == "--store-key")
      options.storeKey = next();
    else if (word == "--faults")
      options.faults = true;
    else
      throw base::BadArgument("Unknown option " + word + ".");
  }
  return options;
}

}  // namespace

int main(int count, char** words) {
  try {
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signalNumber : {SIGINT, SIGTERM}) sigaddset(&signals, signalNumber);
    // Must come before other threads start: they inherit the mask, and one that did not block
    // these signals could receive them and end the process before `sigwait` sees them.
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    // Writing to a closed connection or pipe then fails with an error instead of ending the
    // process.
    std::signal(SIGPIPE, SIG_IGN);

    sdk::Config::SetCurrent(sdk::Config::Load({"|enable|Warn|.*|console"}).Loaded);  // the address is the first line
    backend::Options options = readOptions(count, words);
    std::optional<base::FolderLock> lock;  // two backends would overwrite each other's changes
    // Taken before the backend exists and, being declared earlier, released only after it is
    // destroyed.
    if (!options.folder.empty()) lock.emplace(options.folder);
    backend::Backend backend(std::move(options), backend::allServices());
    if (backend.options().allowCheats) std::puts("Cheats are allowed.");
    std::printf("%s\n", backend.url().c_str());
    // Output to a pipe is buffered, so a program waiting for the address would otherwise not see
    // it.
    std::fflush(stdout);
    // Turns the end of the input into a signal that `main` waits for, so both ways of stopping
    // share one path. Detached, as `getchar` may still be blocked when a signal ends the process.
    std::thread([] {
      while (std::getchar() != EOF) {
      }
      ::kill(::getpid(), SIGTERM);
    }).detach();
    int signal = 0;
    sigwait(&signals, &signal);
  } catch (const base::Error& error) {
    std::fprintf(stderr, "city_backend: %s\n", error.what());
    return 1;
  }
}
