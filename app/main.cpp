/*
 * Runs the game as a program: reads the options, locks the data folder, runs the engine and turns
 * failures into exit codes. A wrong command line gives 2, a later failure 1, and help or a normal
 * end 0.
 */
#include <iostream>

#include "app/game_with_services.h"
#include "base/error/error.h"
#include "base/io/folder_lock.h"
#include "base/tasks/clock.h"
#include "base/tasks/task.h"
#include "engine/device/console.h"
#include "engine/device/window.h"
#include "engine/scene/asset_file.h"

// Logs exceptions of tasks that no code has read. May be called on any thread.
static void writeUnseenFault(std::exception_ptr fault) {
  const auto report = [fault] { engine::writeConsole(fault, "Tasks"); };
  // Off the main thread the report is posted there; if there is no main thread, it is written at
  // once. The lambda owns a copy of the exception pointer, so it can run after this function has
  // returned.
  if (base::MainThread::exists() && !base::MainThread::isCurrent()) return base::MainThread::post(report);
  report();
}

// If the game is restarted right after closing it, waits until the previous one has ended.
static std::unique_ptr<base::FolderLock> lockCity(const std::string& folder) {
  constexpr double kMaxWaitSeconds = 3, kCheckSeconds = 0.1;
  for (double waitedSeconds = 0;; waitedSeconds += kCheckSeconds) {
    try {
      return std::make_unique<base::FolderLock>(folder);
    } catch (const base::IoError& error) {
      // Waiting helps only against another holder of the lock, so other errors go straight to the
      // caller.
      if (error.kind() != base::IoKind::Exists) throw;
      if (waitedSeconds >= kMaxWaitSeconds)
        throw base::BadOperation("City is already open: look for its window. (It uses the files in " + folder + ".)");
    }
    base::sleepFor(kCheckSeconds);
  }
}

int main(int count, char** words) {
  app::Options options;
  try {
    options = app::readOptions(count, words);
  } catch (const base::Error& error) {
    std::cerr << error.message() << "\n\n" << app::help();
    return 2;
  }
  if (options.help) {
    std::cout << app::help();
    return 0;
  }
  if (options.offscreen && options.frames == 0) std::cerr << "The game runs without a window. Press Ctrl+C to quit.\n";
  const base::Subscription faultSubscription = base::unseenFaults().on(writeUnseenFault);
  engine::AssetFileReader::toleratesFaults = true;
  try {
    // Declared first in this block and so destroyed last: the folder stays locked until the game
    // and its services are gone.
    const auto lock = lockCity(options.dataFolder);  // before anything there is read
    const std::string content = app::contentFolder(words[0]);
    // Filled inside the running engine, but lives until runGame() has returned, not just as long
    // as the callback.
    std::optional<app::GameWithServices> gameWithServices;
    engine::runGame(options, [&](engine::App& game) { gameWithServices.emplace(game, options, content); });
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    if (!options.offscreen) engine::showErrorBox(options.title, error.what());
    return 1;
  }
}
