// What the game tells the player on its own comes one after the other, once they have looked at their city. `Notice`
// lists it in order; each kind waits for those before it, and some for what the player sees or does:
//
//   const engine::Wait free([&root] { return IsTimeFor(Notice::News, root); });
//   co_yield free;
//
// While you present something in the city, keep a `Flyoff::DialogDelay`, and the hold of
// `GameboardCameraSystem::Present` if the camera must stay there: notices that would disturb it then wait.
//
// Screens take their turns in the `ToDoList`. To move the camera meanwhile, ask `GameboardCameraSystem::IsFree`.
#pragma once

#include <cstdint>
#include <functional>

#include "engine/scene/routine.h"

namespace game {

struct CityRoot;

enum class Notice : uint8_t {
  OfflineEarnings,  // what the city has earned since the last visit
  Quest,            // its intro
  Outro,            // the end of a quest
  News,             // finished tasks, land that can be opened
  QuestPoints,      // the camera shows where a point waits that the quest asks for
  Lesson,           // for an idle player
  Question          // for the player's name, or for stars
};

bool IsTimeFor(Notice notice, const CityRoot& root);

// Even when it is their time, these wait for what they would cover or interrupt:
engine::Wait UntilAdvisorMaySpeak(const CityRoot& root);
// `catchesUp`: the server has not told yet whether the player has opened the chest on another device.
engine::Wait UntilOfflineEarningsMayShow(const CityRoot& root, std::function<bool()> catchesUp);

}  // namespace game
