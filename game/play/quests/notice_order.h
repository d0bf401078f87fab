// Decides when the game may speak to the player on its own. Each notice has a row in the table of notice_order.cpp,
// which lists what it waits for. To add a notice, add a row, and wait for its turn:
//
//   co_yield TurnOf(Notice::NewLand, root);
//
// If a notice doesn't come, the log tells why: "New land waits for a celebration."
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
  // These hurry once the player has asked for a quest's reward, which also waits for discoveries:
  NextQuest,
  QuestEnd,
  QuestEndWhenIdle,  // for quests whose outro begins with WAIT_FOR_IDLE
  QuestBuilding,     // the camera shows what was built for the quest
  QuestGift,         // the camera shows new land or a balloon
  Advisor,
  Discovery,
  DiscoveredAnimal,
  // These don't:
  NewLand,
  TaskNote,
  YesterdaysPrizes,
  WantedPoint,  // the camera shows where a point waits that the quest asks for
  ContestResult,
  Lesson,
  Question  // for the player's name, for messages or for stars
};

// Ready in each frame in which the notice may come. Ask in every frame, as `co_yield` does.
engine::Wait TurnOf(Notice notice, const CityRoot& root);

// `catchesUp`: the server has not told yet whether the player has opened the chest on another device.
engine::Wait UntilOfflineEarningsMayShow(const CityRoot& root, std::function<bool()> catchesUp);

}  // namespace game
