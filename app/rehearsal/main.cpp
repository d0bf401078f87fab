// Plays the real game from a script of touches. Every start in the script is a separate process, so that it can also be
// killed.
#include <poll.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstring>
#include <iostream>
#include <new>

#include "app/rehearsal/script_player.h"
#include "base/error/error.h"
#include "base/io/files.h"

namespace {

constexpr char kHelp[] =
    R"(rehearsal SCRIPT [--pictures FOLDER] [--tape 5m] [--words german|arabic] [--notch PIXELS]
          [--fps FRAMES] [options of the game]

Plays the real game without a display, from a script of touches. Fails if a step cannot be done, or if the game logs an
error or shows a placeholder for something missing. tests/rehearsals/README.md explains the scripts and the options.
)";

enum Exit { kEnded = 0, kFailed = 1, kRestart = 10 };

int playUntilRestart(app::Options options, const std::string& content, const app::RehearsalSetup& setup,
                     const std::vector<app::Step>& script, app::RehearsalState& state) {
  try {
    if (state.phone > 0) {
      options.services = base::joinPath(options.dataFolder, "services");
      options.dataFolder = base::joinPath(options.dataFolder, "phone" + std::to_string(state.phone));
      base::makeFolder(options.dataFolder);
    }
    app::ScriptPlayer player(options, content, setup, state);
    const auto end = player.play(script);
    std::cout.flush();
    if (end == app::ScriptPlayer::End::Kill) _exit(kRestart);
    return end == app::ScriptPlayer::End::Restart ? kRestart : kEnded;
  } catch (const std::exception& error) {
    std::cerr << "FAILED: " << error.what() << std::endl;
    return kFailed;
  }
}

// Errors to be expected while the script has cut the connection.
bool isAboutConnection(std::string_view text) {
  return text.starts_with("E Pull: exception: Init failed") || text.starts_with("E Push Failed") ||
         text.starts_with("E Failed to fetch append blobs") || text.starts_with("EndConnect thrown an exception") ||
         text.starts_with("No manifests could be loaded!");  // of the host, before the first release was fetched
}

bool isError(std::string_view line, bool isOffline) {
  constexpr std::string_view kErrorMark = "] ERROR: ";
  bool looksLikeError =
      line.starts_with("ERROR") || line.starts_with("E ") || line.find("is missing; a stand-in is shown") != line.npos;
  if (const size_t head = line.find(kErrorMark); head != line.npos) {
    if (line.find("[Qorvane.Qdk.Services.Log") != line.npos) return false;  // it cannot be sent offline
    // An operation on the save writes one entry, with a level in front of each of its lines.
    const bool isAboutSave = line.find("[game.ClientTransactionProcessor") != line.npos;
    line.remove_prefix(head + kErrorMark.size());
    looksLikeError = !isAboutSave || line.size() < 2 || line[1] != ' ' || line[0] == 'E';
  }
  return looksLikeError && !(isOffline && isAboutConnection(line));
}

// Reports where a game hangs, and kills it some minutes later; ctest would end it much later and without a message.
// Frames can be slow on a busy machine, but never that slow.
class Watch {
 public:
  Watch(pid_t game, const app::RehearsalState& state, const std::vector<app::Step>& script)
      : game_(game), state_(state), script_(script) {}

  void checkProgress() {
    const auto now = std::chrono::steady_clock::now();
    if (const uint64_t frames = state_.frames; frames != frames_) {
      frames_ = frames;
      lastFrameAt_ = now;
      hasWarned_ = false;
    }
    if (now - lastFrameAt_ > kMaxFrozenTime) ::kill(game_, SIGKILL);
    if (now - lastFrameAt_ < std::chrono::minutes(2) || std::exchange(hasWarned_, true)) return;
    const size_t next = state_.step;  // the current step is the one before
    std::cerr << "The game has been frozen for two minutes, "
              << (next > 0 ? "at " + script_.at(next - 1).description() : "before the script began") << std::endl;
  }

 private:
#ifdef CITY_SANITIZED
  static constexpr std::chrono::minutes kMaxFrozenTime{20};
#else
  static constexpr std::chrono::minutes kMaxFrozenTime{10};
#endif
  const pid_t game_;
  const app::RehearsalState& state_;
  const std::vector<app::Step>& script_;
  uint64_t frames_ = 0;
  bool hasWarned_ = false;
  std::chrono::steady_clock::time_point lastFrameAt_ = std::chrono::steady_clock::now();
};

// Passes on what the game writes, and counts its errors.
int relayOutput(int from, bool isOffline, Watch watch) {
  int errors = 0;
  std::string line;
  char bytes[4096];
  for (pollfd game{from, POLLIN, 0};; watch.checkProgress()) {
    if (::poll(&game, 1, 5000) < 1) continue;
    const ssize_t count = read(from, bytes, sizeof bytes);
    if (count <= 0) break;
    for (const char byte : std::string_view(bytes, static_cast<size_t>(count))) {
      if (byte != '\n') {
        line += byte;
        continue;
      }
      errors += isError(line, isOffline);
      std::cout << line << "\n";
      line.clear();
    }
  }
  std::cout << line << std::flush;
  return errors;
}

// Where the rehearsal's time is stored: with --data, a town from an earlier script continues at that moment. Otherwise
// whatever it waits for would be in the future.
std::string clockFile(const app::Options& options) { return base::joinPath(options.dataFolder, "rehearsed"); }

struct Rehearsal {
  app::RehearsalSetup setup;
  std::vector<app::Step> script;
  app::Options options;
  std::string content;
};

// `freshFolder` is for the player's data, unless the command line names another.
Rehearsal readCommandLine(int count, char** words, std::string freshFolder) {
  app::RehearsalSetup setup;
  std::string file;
  std::vector<char*> gameArguments;
  for (int i = 1; i < count; ++i) {
    if (!std::strcmp(words[i], "--pictures") && i + 1 < count)
      setup.pictures = words[++i];
    else if (!std::strcmp(words[i], "--tape") && i + 1 < count)
      setup.recordedSeconds = app::readSeconds(words[++i]);
    else if (!std::strcmp(words[i], "--words") && i + 1 < count)
      setup.language = words[++i];
    else if (!std::strcmp(words[i], "--notch") && i + 1 < count)
      setup.notch = std::atoi(words[++i]);
    else if (!std::strcmp(words[i], "--fps") && i + 1 < count)
      setup.frameSeconds = 1 / std::stod(words[++i]);
    else if (file.empty() && words[i][0] != '-')
      file = words[i];
    else {
      gameArguments.push_back(words[i]);
      if (words[i][0] == '-' && i + 1 < count && words[i + 1][0] != '-') gameArguments.push_back(words[++i]);
    }
  }
  std::string data = "--data", offscreen = "--offscreen", size = "--size", phone = "1080x1920";
  gameArguments.insert(gameArguments.begin(),
                       {words[0], offscreen.data(), size.data(), phone.data(), data.data(), freshFolder.data()});
  if (file.empty()) throw base::BadArgument(kHelp);
  return {setup, app::readScript(file), app::readOptions(static_cast<int>(gameArguments.size()), gameArguments.data()),
          app::contentFolder(words[0])};
}

// Plays until the script leaves or kills the game, in a process of its own. Errors that the game logs make it fail.
int playOneStart(const Rehearsal& rehearsal, app::RehearsalState& state) {
  int pipes[2];
  if (pipe(pipes) != 0) throw base::BadOperation("Cannot create a pipe.");
  std::cout.flush();
  const pid_t child = fork();
  if (child == 0) {
    dup2(pipes[1], 1);
    dup2(pipes[1], 2);
    close(pipes[0]);
    close(pipes[1]);
    const int code = playUntilRestart(rehearsal.options, rehearsal.content, rehearsal.setup, rehearsal.script, state);
    std::cout.flush();
    std::exit(code);
  }
  close(pipes[1]);
  const bool isOffline = std::ranges::any_of(
      rehearsal.script, [](const app::Step& step) { return step.verb == "offline" || step.verb == "fault"; });
  const int errors = relayOutput(pipes[0], isOffline, {child, state, rehearsal.script});
  close(pipes[0]);
  int status = 0;
  waitpid(child, &status, 0);
  if (!WIFEXITED(status)) std::cerr << "The game was ended by signal " << WTERMSIG(status) << "\n";
  const bool mayLogErrors = std::ranges::any_of(rehearsal.script, [](const app::Step& step) {
    return step.verb == "fault" && step.words.size() > 1 && step.text(1) == "damaged";
  });
  if (errors > 0 && !mayLogErrors) {
    std::cerr << "The game has logged " << errors << " errors\n";
    return kFailed;
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : kFailed;
}

}  // namespace

int main(int count, char** words) try {
  if (std::any_of(words, words + count, [](std::string_view word) { return word == "--help" || word == "-h"; })) {
    std::cout << kHelp;
    return 0;
  }
  const base::TempFolder tempFolder;
  const Rehearsal rehearsal = readCommandLine(count, words, tempFolder.path());
  if (!rehearsal.setup.pictures.empty()) base::makeFolder(rehearsal.setup.pictures);
  void* shared = mmap(nullptr, sizeof(app::RehearsalState), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) throw base::BadOperation("Cannot create shared memory.");
  auto& state = *new (shared) app::RehearsalState;
  const std::string clock = clockFile(rehearsal.options);
  if (base::fileExists(clock)) state.clock = std::stoll(base::readFile(clock));
  const int64_t beganAt = state.clock;
  int code = kRestart;
  while (code == kRestart) {
    code = playOneStart(rehearsal, state);
    base::writeFile(clock, std::to_string(state.clock));
  }
  if (code != kEnded) return 1;
  std::cout << "Played " << (state.clock - beganAt) / base::TimeSpan::kMinute << " minutes of the game's time\n";
  return 0;
} catch (const std::exception& error) {
  std::cerr << error.what() << "\n";
  return 2;
}
