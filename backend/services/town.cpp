// The neighbours' chat: now and then among themselves while a player is online, and in answer to players.
#include "backend/front/backend.h"
#include "backend/front/report.h"
#include "backend/game/neighbours.h"
#include "backend/services/chat.h"
#include "backend/services/realtime.h"
#include "base/data/random.h"
#include "base/tasks/life.h"

namespace backend {
namespace {

using base::Value;

constexpr const char *kTeamChat = "fake_guild_test", *kNameChanges = "fake_namechange_test",
                     *kNotices = "fake_notification_test";

struct Line {
  int neighbour;  // index of the neighbour
  const char* text;
};
constexpr std::initializer_list<Line> kNeighbourTalks[] = {
    {{5, "Who has a stadium? I have one ball left!"},
     {1, "Mine's open. Mind the ducks on the pitch, they think it's theirs."}},
    {{4, "Theo, your factory is smoking out my roses."},
     {6, "Sorry! I'm moving it behind the hill."},
     {4, "Which hill?"}},
    {{0, "Two small shops make one great shop. Just saying."}, {3, "I did it with homes. Now my aunt wants one, too."}},
    {{5, "Has anybody seen a swan? It was blue this morning."}, {1, "It's on my pond. It likes the music."}},
    {{3, "My street has more bakeries than people now."}, {4, "I don't see the problem."}},
    {{6, "First traffic jam of my life! Two cars!"}, {2, "Welcome to the big city, Theo."}},
    {{1, "The contest is not over yet, Selma."}, {2, "Keep running, Jonas."}},
    {{5, "I've painted everything pink. Come and look before I change my mind."}},
    {{1, "A balloon landed on my roof. Whose is it?"}, {6, "Is it polite? Then it's mine."}},
    {{4, "Somebody has picked my roses."}, {5, "They look lovely on my balcony. I mean, who would do that?"}},
    {{2, "Six leaves with one ball! Six!"}, {1, "I saw it. You closed your eyes."}, {2, "That's how it's done."}},
    {{3, "How many homes need a bakery?"}, {4, "One. Mine."}},
    {{0, "A moving truck just asked me the way to your town, Tariq."},
     {3, "Did you tell them?"},
     {0, "They stayed here."}},
    {{6, "My factory makes umbrellas now. No more smoke!"}, {1, "It hasn't rained for weeks, Theo."}, {6, "Oh."}},
    {{5, "Can you hear music at night, too?"}, {2, "That's the choir. They think we're asleep."}},
    {{4, "I've planted a tree for everybody in this chat."}, {6, "Which one is mine?"}, {4, "The crooked one, dear."}},
    {{1, "My ducks have learned to cross the street."}, {3, "Mine wait for the bus."}},
    {{0, "Who left a cake on my doorstep?"}, {4, "Is there any left?"}, {0, "There was a cake on my doorstep."}},
    {{3, "From my new tower I can see all your streets."}, {5, "Wave! I'm the pink one."}},
    {{2, "The goalkeeper has moved away. Can anybody catch?"}, {6, "I caught a cold once."}},
    {{5, "Green or yellow for the town hall?"}, {4, "Pink."}, {5, "I knew it would come to this."}},
    {{6, "Today nobody got lost in my town!"},
     {0, "That's because you have one street, Theo."},
     {6, "Two, since Monday."}},
    {{1, "I've named a street after you, Ines."}, {0, "The long one?"}, {1, "The one with the puddle."}},
    {{4, "My new park has a bench for every hour of the day."}, {3, "Which one is for breakfast?"}},
    {{6, "A cat has moved into my park. Is that normal?"}, {2, "You moved into its park, Theo."}},
    {{5, "I need a name for my new square."}, {1, "The Round Square."}, {5, "Done."}},
    {{3, "Everybody in my town is whistling the same song."}, {5, "Sorry. That was me."}},
    {{0, "We got a letter for the moon."}, {2, "Did you send it on?"}, {0, "It came back. Nobody was home."}},
    {{2, "Training starts at six."}, {6, "In the morning?"}, {2, "There's another six?"}},
    {{4, "Who waters my roses at night?"}, {3, "That's the rain."}, {4, "What a nice young man."}},
    {{1, "There was a deer in my bakery this morning."}, {5, "What did it buy?"}, {1, "It was only looking."}},
    {{6, "I've counted my windows. There are 212!"}, {0, "And who cleans them?"}, {6, "I hadn't counted that."}},
    {{5, "Yellow houses make people friendlier. I've tested it."}, {4, "Mine are friendly in grey, dear."}},
    {{3, "What helps against a traffic jam?"}, {2, "Another street."}, {1, "Free ice cream on the other side."}},
    {{0, "Somebody has knitted a scarf for my lamp post."}, {4, "It looked cold."}},
    {{2, "I lost a ball near your town, Noor."}, {5, "It's a sculpture now."}},
    {{6, "My town has its first queue!"}, {3, "What for?"}, {6, "Nobody knows. I'm in it, too."}},
    {{4, "When I came here, all this was pencil."}, {0, "You say that every week."}, {4, "It was a very nice pencil."}},
    {{1, "Does anybody else's clock strike thirteen?"}, {5, "Only on Mondays."}},
    {{3, "I can hear the sea from my roof."}, {1, "That's my laundry."}},
    {{5, "What rhymes with \"town hall\"?"}, {6, "\"Brown wall\"?"}, {5, "Now I have to paint it again."}},
    {{2, "Has anybody found my whistle? There is a free game in it."}, {4, "So that's what the blackbird has."}},
    {{0, "A bus stopped here today. We don't have a bus."}, {3, "Did anybody get on?"}, {0, "Half the street."}},
    {{4, "I've baked for the whole street."}, {6, "Which street?"}, {4, "Yours, if you hurry."}},
    {{1, "My pond is full. The ducks have put up a sign."}},
    {{3, "Can a town be too quiet?"}, {2, "I'll bring the drums."}},
    {{6, "Everybody in my office has a desk in the corner."}, {3, "How many corners are there?"}, {6, "Eleven."}},
    {{5, "I've found a street that isn't on my map."}, {0, "Where does it lead?"}, {5, "To the edge of the paper."}},
    {{2, "We won! Three to two!"}, {1, "Against whom?"}, {2, "Against the rain."}},
    {{4, "The couple at number seven has had twins."}, {5, "Two small homes, or one great one?"}},
    {{0, "My night watchman is afraid of the dark."}, {6, "Give him a day."}},
    {{3, "I've opened a shop for left shoes."}, {1, "I know somebody with the right ones."}},
    {{1, "Who has sent me forty umbrellas?"}, {6, "The factory. I can't find the switch."}},
    {{5, "Today I've painted nothing at all."}, {4, "Are you ill, dear?"}},
    {{2, "I ran through all your towns this morning."}, {3, "I thought that was the wind."}},
    {{0, "If you could build one more thing, what would it be?"}, {4, "A bench, to look at all the others."}},
    {{6, "My town is on a postcard!"}, {5, "I know. I painted it."}, {6, "Why is it pink?"}},
    {{3, "Somebody has voted for my duck as mayor."}, {1, "Four of us have."}}};
constexpr const char* kNeighbourAnswers[] = {"Hello, neighbour!",
                                             "Good to hear from you.",
                                             "Ha! Come over for a visit.",
                                             "That's what I said yesterday.",
                                             "Your street looks lovely, by the way.",
                                             "I was just thinking of you!"};

class Town : public Service {
 public:
  explicit Town(Backend& backend)
      : Service("town"),
        backend_(backend),
        chat_(*backend.find<Chat>()),
        realtime_(*backend.find<Realtime>()),
        nextTalk_(talkAfterLast()) {
    attempt([this] { greet(); });
    chatSubscription_ = chat_.messageReceived.on([this](const std::string&, const std::string& room) {
      if (room == kTeamChat) react(&Town::willAnswer_, &Town::answer);
      if (room == kNameChanges) react(&Town::willTellNames_, &Town::tellNames);
    });
    if (auto* contests = backend.find<Contests>()) {
      contestSubscription_ = contests->pointsChanged.on(
          [this](const Neighbour& neighbour) { attempt([&] { announcePoints(neighbour); }); });
    }
    after(randomSeconds(40, 90), [this] { startConversation(); });
  }

 private:
  // A full disk silences the neighbours, but must not stop the services.
  static void attempt(const std::function<void()>& work) {
    try {
      work();
    } catch (const base::Error& error) {
      report(error.what());
    }
  }
  void greet() {
    tellNames();
    if (chat_.isEmpty(kNotices)) say(neighbours()[0], kNotices, "ScoreChange", 0);  // or a player would own it
    if (chat_.isEmpty(kTeamChat)) {
      say(neighbours()[0], kTeamChat, "Welcome! Come and see my street.");
      say(neighbours()[2], kTeamChat, "The stadium's open. Who's playing?");
    }
    // The player left before a neighbour could answer.
    if (const Value last = chat_.lastMessage(kTeamChat); !last.isNull() && !isNeighbour(last["qid"].asText())) answer();
  }

  void say(const Neighbour& neighbour, const char* room, const char* text, int type = 1) {
    chat_.sendMessage(std::to_string(neighbour.player), room, text,
                      Value::map({{"MessageType", type}, {"_prefName", neighbour.name}}));
  }
  // Makes devices read the neighbour's save again, which they don't if the message has a name.
  void announcePoints(const Neighbour& neighbour) {
    chat_.sendMessage(std::to_string(neighbour.player), kNotices, "ScoreChange", Value::map({{"MessageType", 0}}));
  }
  static float randomSeconds(float least, float most) { return base::random().between(least, most); }
  void after(double seconds, std::function<void()> work) {
    backend_.loop().after(seconds, [alive = life_.ref(), work = std::move(work)] {
      if (alive) attempt(work);
    });
  }

  // Does the work once for all messages that arrive until then. `isPlanned`: whether it waits to be done.
  void react(bool Town::*isPlanned, void (Town::*work)()) {
    if (std::exchange(this->*isPlanned, true)) return;
    after(randomSeconds(4, 9), [this, isPlanned, work] {
      this->*isPlanned = false;
      (this->*work)();
    });
  }

  // Continues after the last conversation, also after a restart.
  size_t talkAfterLast() const {
    const auto lastSaidId = [this](const auto& talk) { return chat_.latestIdOf(kTeamChat, talk.begin()->text); };
    const auto* last = std::ranges::max_element(kNeighbourTalks, {}, lastSaidId);
    return lastSaidId(*last) > 0 ? static_cast<size_t>(last - std::begin(kNeighbourTalks)) + 1 : 0;
  }

  // Sends a neighbour's name again once so many messages have followed that games no longer load it.
  void tellNames() {
    for (const Neighbour& neighbour : neighbours()) {
      if (!chat_.hasRecentMessageFrom(std::to_string(neighbour.player), kNameChanges))
        say(neighbour, kNameChanges, "NameChange", 0);
    }
  }
  void answer() {
    if (base::lowerInvariant(chat_.lastMessage(kTeamChat)["text"].asText()).find("game") != std::string::npos) {
      const auto host = std::ranges::find_if(neighbours(), &Neighbour::hasStadium);
      return say(*host, kTeamChat, "I have one! Come over and play.");
    }
    // Never the same answer twice in a row.
    lastAnswer_ =
        (lastAnswer_ + 1 + base::random().index(std::size(kNeighbourAnswers) - 1)) % std::size(kNeighbourAnswers);
    say(neighbours()[base::random().index(neighbours().size())], kTeamChat, kNeighbourAnswers[lastAnswer_]);
  }
  // Rarely, so that the conversations last for weeks; but soon after a player returns.
  void startConversation() {
    const bool isHeard = realtime_.isAnybodyOnline();
    after(isHeard ? randomSeconds(900, 1500) : randomSeconds(10, 20), [this] { startConversation(); });
    if (!isHeard) return;
    double delaySeconds = 0;
    for (const Line& line : kNeighbourTalks[nextTalk_++ % std::size(kNeighbourTalks)]) {
      after(delaySeconds, [this, line] { say(neighbours()[line.neighbour], kTeamChat, line.text); });
      delaySeconds += randomSeconds(5, 14);
    }
  }

  Backend& backend_;
  Chat& chat_;
  Realtime& realtime_;
  size_t nextTalk_, lastAnswer_ = base::random().index(std::size(kNeighbourAnswers));
  bool willAnswer_ = false, willTellNames_ = false;
  base::Subscription chatSubscription_, contestSubscription_;
  base::Life life_;
};

}  // namespace

std::unique_ptr<Service> makeTown(Backend& backend) {
  if (!backend.options().seedCitizens) return nullptr;
  return std::make_unique<Town>(backend);
}

}  // namespace backend
