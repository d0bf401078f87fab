// rehearsal SCRIPT [--pictures FOLDER] [--words german|arabic] [--notch PIXELS] [options of the game]: plays the real
// game without a display, by a script of fingers. Every start that the script asks for is a process of its own, so that
// it can also be killed. Fails when a step cannot be done, and when the game writes an error to its log or has
// to show a stand-in.
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <iostream>
#include <new>

#include "app/rehearsal/player.h"
#include "base/error/error.h"
#include "base/io/files.h"

namespace {

enum Exit { kEnded = 0, kFailed = 1, kAgain = 10 };

int live(const app::Options& options, const std::string& content, const app::Player::Look& look,
         const std::vector<app::Step>& script, app::Player::Life& life) {
  try {
    app::Player player(options, content, look, life);
    const auto end = player.play(script);
    std::cout.flush();
    if (end == app::Player::End::Kill) _exit(kAgain);
    return end == app::Player::End::Restart ? kAgain : kEnded;
  } catch (const std::exception& error) {
    std::cerr << "FAILED: " << error.what() << std::endl;
    return kFailed;
  }
}

// Passes on what the game writes, and counts its errors.
int listen(int from) {
  int errors = 0;
  std::string line;
  char bytes[4096];
  for (ssize_t count; (count = read(from, bytes, sizeof bytes)) > 0;) {
    for (const char byte : std::string_view(bytes, static_cast<size_t>(count))) {
      if (byte != '\n') {
        line += byte;
        continue;
      }
      const bool ofTheLog = line.find("[Qorvane.Qdk.Services.Log") != std::string::npos;  // it cannot be sent offline
      errors += (line.find("] ERROR: ") != std::string::npos && !ofTheLog) || line.find("ERROR") == 0 ||
                line.find("is missing; a stand-in is shown") != std::string::npos;
      std::cout << line << "\n";
      line.clear();
    }
  }
  std::cout << line << std::flush;
  return errors;
}

}  // namespace

int main(int count, char** words) {
  app::Player::Look look;
  std::string file;
  std::vector<char*> rest{words[0]};
  for (int i = 1; i < count; ++i) {
    if (!std::strcmp(words[i], "--pictures") && i + 1 < count)
      look.pictures = words[++i];
    else if (!std::strcmp(words[i], "--words") && i + 1 < count)
      look.words = words[++i];
    else if (!std::strcmp(words[i], "--notch") && i + 1 < count)
      look.notch = std::atoi(words[++i]);
    else if (file.empty() && words[i][0] != '-')
      file = words[i];
    else {
      rest.push_back(words[i]);
      if (words[i][0] == '-' && i + 1 < count && words[i + 1][0] != '-') rest.push_back(words[++i]);
    }
  }
  try {
    const base::TempFolder fresh;
    std::string data = "--data", folder = fresh.path(), unseen = "--offscreen", size = "--size", phone = "1080x1920";
    rest.insert(rest.begin() + 1, {unseen.data(), size.data(), phone.data(), data.data(), folder.data()});
    const app::Options options = app::readOptions(static_cast<int>(rest.size()), rest.data());
    const std::string content = app::contentFolder(words[0]);
    const std::vector<app::Step> script = app::readScript(file);
    if (!look.pictures.empty()) base::makeFolder(look.pictures);

    void* shared = mmap(nullptr, sizeof(app::Player::Life), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) throw base::BadOperation("There is no memory to share.");
    auto& life = *new (shared) app::Player::Life;
    for (;;) {
      int pipes[2];
      if (pipe(pipes) != 0) throw base::BadOperation("There is no pipe.");
      std::cout.flush();
      const pid_t child = fork();
      if (child == 0) {
        dup2(pipes[1], 1);
        dup2(pipes[1], 2);
        close(pipes[0]);
        close(pipes[1]);
        const int code = live(options, content, look, script, life);
        std::cout.flush();
        std::exit(code);
      }
      close(pipes[1]);
      const int errors = listen(pipes[0]);
      close(pipes[0]);
      int status = 0;
      waitpid(child, &status, 0);
      const int code = WIFEXITED(status) ? WEXITSTATUS(status) : kFailed;
      if (!WIFEXITED(status)) std::cerr << "The game has crashed by signal " << WTERMSIG(status) << "\n";
      if (errors > 0) std::cerr << "The game has logged " << errors << " errors\n";
      if (errors > 0 || (code != kAgain && code != kEnded)) return 1;
      if (code == kEnded) {
        std::cout << "Played " << life.clock / base::TimeSpan::kMinute << " minutes of the game's time\n";
        return 0;
      }
    }
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 2;
  }
}
