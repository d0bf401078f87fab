// What the game tells the player on its own comes one after the other, once they have looked at their city. `Notice`
// lists it in order; each kind waits for those before it:
//
//   const engine::Wait free([&root] { return IsTimeFor(Notice::News, root); });
//   co_yield free;
//
// Screens take their turns in the `ToDoList`. To move the camera meanwhile, ask `GameboardCameraSystem::IsFree`.
#pragma once

#include <cstdint>

namespace game {

struct ModelRoot;

enum class Notice : uint8_t {
  OfflineEarnings,  // what the city has earned since the last visit
  Quest,            // intros and outros
  News              // finished tasks, land that can be opened
};

bool IsTimeFor(Notice notice, const ModelRoot& root);

}  // namespace game
