#include <iostream>

#include "app/product.h"
#include "base/error/error.h"
#include "base/io/folder_lock.h"
#include "base/tasks/task.h"
#include "engine/app/replay.h"
#include "engine/device/console.h"
#include "engine/device/window.h"
#include "engine/scene/asset_file.h"

// What a task threw and nobody has read. It comes from any thread.
static void tellUnseen(std::exception_ptr fault) {
  const auto tell = [fault] { engine::writeConsole(fault, "Tasks"); };
  if (base::MainThread::exists() && !base::MainThread::isCurrent()) return base::MainThread::post(tell);
  tell();
}

int main(int count, char** words) {
  if (count == 2 && words[1] == std::string_view("--help")) {
    std::cout << app::kHelp;
    return 0;
  }
  app::Options options;
  try {
    options = app::readOptions(count, words);
  } catch (const base::Error& error) {
    std::cerr << error.message() << "\n\n" << app::kHelp;
    return 2;
  }
  const base::Subscription faults = base::unseenFaults().on(tellUnseen);
  engine::AssetFileReader::goesOn = true;
  try {
    const base::FolderLock lock(options.dataFolder);  // before anything there is read
    const std::string content = app::contentFolder(words[0]);
    std::optional<app::Product> product;
    base::Subscription fingers;
    const bool left = engine::runGame(options, [&](engine::App& game) {
      if (!options.fingers.empty()) fingers = engine::replayFingers(game, options.fingers);
      product.emplace(game, options, content);
    });
    if (!left && !product->reached()) throw base::BadOperation("The first scene was not reached.");
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    if (!options.offscreen) engine::showTrouble(options.title, error.what());
    return 1;
  }
}
