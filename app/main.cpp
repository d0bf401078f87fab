#include <iostream>

#include "app/product.h"
#include "base/error/error.h"
#include "engine/app/replay.h"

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
  try {
    const std::string content = app::contentFolder(words[0]);
    std::optional<app::Product> product;
    base::Subscription fingers;
    engine::runGame(options, [&](engine::App& game) {
      if (!options.fingers.empty()) fingers = engine::replayFingers(game, options.fingers);
      product.emplace(game, options, content);
    });
    if (!product->reached()) throw base::BadOperation("The first scene was not reached.");
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
