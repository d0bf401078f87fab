// Two players share a phone, and the change from one to the other is broken off at any step. Each of them has their own
// city afterwards, here and at the server, no matter who plays next.
#include <gtest/gtest.h>

#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

enum class Interruption { Refuses, EndsTheGame, Full, NoAnswer };

class ChangedPlayer : public testing::TestWithParam<Interruption> {
 protected:
  struct Person {
    sdk::Pid id;
    int32_t marks = 0;
  };
  ChangedPlayer() { sdk::Config::SetCurrent(std::make_shared<sdk::Config>()); }  // the errors are intended
  void logIn(const Person& person) { phone.player.SetValue(world.link.player = person.id); }
  void markAndSync(Person& person, int32_t times) {
    for (; times-- > 0; ++person.marks) {
      world.clock->advance(1.0);
      world.addMarker(phone);
      phone.processor().SynchronizeAsync().value();
    }
  }
  void start(const Person& person) {
    phone.kill();
    phone.files = std::make_shared<game::SaveFiles>();
    world.link.nextFault = [] { return kit::Link::Fault::None; };
    logIn(person);
    phone.start();
    phone.processor().PullAsync().value();
  }
  game::HardSyncResultType changePlayerTo(const Person& person) {
    return phone.processor().HardSynchronizeAsync([&] { return logIn(person), base::finished(); }).value().ResultType;
  }
  int32_t storedMarks(const Person& person) {
    game::PlayerBlob blob(person.id, world.definitions.get({}, {}).get(), nullptr);
    blob.Deserialize(world.players.readSave(person.id).BlobText);
    return blob.GetInventoryAmount("Marker");
  }

  kit::World world{{.seedCitizens = false, .restored = true}};  // it would also take a lost save back
  kit::Device& phone = world.phone;
  Person ada{world.player}, ben{sdk::Pid(20000000002)};
};

TEST_P(ChangedPlayer, LeavesEachTheirOwnCity) {
  using Fault = kit::Link::Fault;
  world.createPlayer(phone);
  markAndSync(ada, 3);
  ASSERT_EQ(changePlayerTo(ben), game::HardSyncResultType::NoRemoteBlob);
  phone.processor().StartOver();
  phone.processor().InitializeLastProcessedChecksum();
  world.createPlayer(phone);
  markAndSync(ben, 40);  // sent more often: the server would take this save for a newer one of Ada's

  bool broke = true;
  for (int step = 0; broke; ++step) {
    for (const bool hasArrived : {false, true}) {  // whose key is beside the save at the next start
      for (Person* from : {&ben, &ada}) {
        Person* to = from == &ben ? &ada : &ben;
        SCOPED_TRACE(std::to_string(step) + (from == &ben ? ", Ben to Ada" : ", Ada to Ben") +
                     (hasArrived ? ", arrived" : ""));
        start(*from);
        markAndSync(*from, 1);
        const auto files = std::make_shared<kit::FaultyFiles>();
        phone.kill();
        phone.files = files;
        phone.start();
        world.addMarker(phone);
        ++from->marks;
        int calls = 0;
        if (GetParam() == Interruption::NoAnswer)
          world.link.nextFault = [&] { return calls++ == step ? Fault::ResponseLost : Fault::None; };
        else if (GetParam() == Interruption::Full)
          files->isFull = true;
        else
          files->callsUntilFailure = step, files->diesWithFailure = GetParam() == Interruption::EndsTheGame;
        changePlayerTo(*to);
        broke = GetParam() == Interruption::NoAnswer ? calls > step : files->callsUntilFailure < 0 && !files->isFull;

        Person& next = hasArrived && phone.player.Value() == to->id ? *to : *from;
        start(next);
        markAndSync(next, 1);
        ASSERT_EQ(world.markersOf(phone), next.marks);
        for (const Person* person : {from, to}) ASSERT_EQ(storedMarks(*person), person->marks);
      }
    }
  }
}

constexpr const char* kInterruptionNames[] = {"FileRefused", "Killed", "FullDisk", "ResponseLost"};

INSTANTIATE_TEST_SUITE_P(After, ChangedPlayer,
                         testing::Values(Interruption::Refuses, Interruption::EndsTheGame, Interruption::Full,
                                         Interruption::NoAnswer),
                         [](const auto& info) { return kInterruptionNames[static_cast<int>(info.param)]; });

}  // namespace
}  // namespace backend
