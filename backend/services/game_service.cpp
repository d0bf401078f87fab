// The game's own calls. Their logic is in backend/game.
#include "backend/game/game_server.h"

#include "backend/front/backend.h"
#include "backend/front/report.h"
#include "backend/game/neighbours.h"
#include "backend/services/experiments.h"
#include "backend/services/identity.h"
#include "backend/services/payments.h"
#include "backend/services/profane_words.h"
#include "base/data/hash.h"
#include "base/tasks/clock.h"
#include "base/tasks/life.h"
#include "game/data/save/player_blob.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/registry.h"

namespace backend {
namespace {

using base::Value;
using game::GeneratedSerializer;

constexpr int64_t kNewScoresSeconds = 600;  // until the neighbours get new points

// Connects the calls of the game to GameServer. Arguments arrive as base64 of a serialized object
// in "payload", and results go back in the same form inside JSON. As Contests it also keeps the
// neighbours' points current and raises pointsChanged for those that updateNeighbours returns.
class GameService : public Service, public Contests {
 public:
  // Players must be registered before this service, as the result of find is dereferenced here.
  // Experiments and Payments may be absent: the code tests both pointers before use.
  explicit GameService(Backend& backend)
      : Service("game"),
        backend_(backend),
        players_(*backend.find<Players>()),
        experiments_(backend.find<Experiments>()),
        definitions_(players_.folder(), backend.options().definitions),
        server_(players_, definitions_,
                {backend.options().seedCitizens, backend.options().allowCheats, backend.options().restored}) {
    game::RegisterActions();
    server_.isProfane = [](const std::string& text) { return !profaneIn(text).empty(); };
    if (const auto* payments = backend.find<Payments>()) {
      // The function keeps a bare pointer, so Payments must live as long as server_ can ask for
      // purchases.
      server_.findPurchase = [payments](const std::string& id) -> std::optional<game::PurchaseRecord> {
        const Value found = payments->find(id);
        if (found.isNull()) return std::nullopt;
        return game::PurchaseRecord{.ProductId = std::string(found["product_id"].asText()),
                                    .TransactionId = id,
                                    .PlayerId = std::string(found["player_id"].asText())};
      };
    }
    server_.openAccount = [this](sdk::Pid player) {
      const auto opened = impersonate(backend_.tokens(), players_, player);
      return opened.IsSuccessful() ? ActionServices::Account::Success(sdk::JsonText(sdk::ToJson(opened.SuccessValue())))
                                   : ActionServices::Account::Error(opened.ErrorValue());
    };
    if (hasNeighbours_) {
      // Fills in the points without updateContests, so that pointsChanged is not raised during
      // construction. contest_ and scoresUpdatedAt_ already hold the present from their
      // initialisers.
      updateNeighbours(players_, server_);
      scheduleContests();
    }
    for (const char* path : {"tallmast-prod", "tallmast-prod:{label}"}) {
      on("POST", std::string(path) + "/init", [this](const Call& call) {
        const sdk::Pid player = playerOf(call);
        catchUpWithContests();
        return init(player, call.json()["question"]);
      });
      on("POST", std::string(path) + "/batch", [this](const Call& call) {
        catchUpWithContests();
        return batch(playerOf(call), call);
      });
      on("POST", std::string(path) + "/giveback", [this](const Call& call) { return giveBack(playerOf(call), call); });
    }
  }

  void forgetPlayer(const std::string& player) override {
    const sdk::Pid visitor(player);
    // Other players' saves may hold traces of the visitor, so all are gone through before the
    // server forgets the player himself. The try is inside the loop: a save that fails costs only
    // its own cleanup.
    for (const sdk::Pid host : players_.all()) {
      try {
        server_.forgetVisitor(host, visitor);
      } catch (const base::Error& error) {  // a damaged save, or one of a newer game, must not stop the deletion
        report(error.what());
      }
    }
    server_.forget(visitor);
  }

 private:
  // Stores the player's experiments, so that device and server use the same definitions, also while the device is
  // offline.
  void updateVariants(sdk::Pid player) try {
    // Without experiments this is nullopt, which is stored too, so a save loses its old variants
    // once the experiments are gone. Equal variants are not written again.
    const base::OptText variants = experiments_ ? experiments_->variantsOf(player.ToString()) : std::nullopt;
    if (variants != server_.variantsOf(player)) server_.setVariants(player, variants);
  } catch (const base::IoError&) {  // a damaged save keeps its variants, and the answer says so
  }
  static sdk::Pid playerOf(const Call& call) { return sdk::Pid(call.playerOrDeleted()); }

  // Timers stand still while the machine sleeps. The first caller after that must find the neighbours' current points.
  void catchUpWithContests() {
    // The absolute value makes a clock that was set back count as well: 900 seconds backwards
    // gives 900, which is at least 600, so the points are updated. A change of contest triggers
    // the update at once, however little time has passed.
    const int64_t elapsed = std::abs(secondsNow() - scoresUpdatedAt_);
    if (hasNeighbours_ && (contest_ != contestNow() || elapsed >= kNewScoresSeconds)) updateContests();
  }
  void scheduleContests() {
    // Each run schedules the next. `alive` guards against a timer that fires after the service is
    // destroyed, when `this` must no longer be touched.
    backend_.loop().after(kNewScoresSeconds, [this, alive = life_.ref()] {
      if (!alive) return;
      updateContests();
      scheduleContests();
    });
  }

  void updateContests() {
    contest_ = contestNow();
    scoresUpdatedAt_ = secondsNow();
    for (const Neighbour* neighbour : updateNeighbours(players_, server_)) pointsChanged.raise(*neighbour);
  }

  static int32_t contestNow() { return game::AcknowledgeContest::GetContestNum(base::offsetNow()); }

  // Adds the id of the question and the server's time to a response.
  static Response respond(const Value& question, Value content) {
    // giveBack passes an empty question, which leaves the field out of the answer.
    if (question.isText()) content.asMap().set("question", question);
    content.asMap().set("time", secondsNow());
    return plainResponse(std::move(content));
  }

  static std::string payloadOf(const Call& call) { return base::fromBase64(call.json()["payload"].asText()); }

  Response giveBack(sdk::Pid player, const Call& call) {
    server_.restoreSave(player, GeneratedSerializer::Deserialize<game::SaveGivenBack>(payloadOf(call)));
    return respond({}, Value::map({}));
  }

  Response init(sdk::Pid player, const Value& question) {
    // Comes before init, so that the server already works with the player's current variants.
    updateVariants(player);
    const game::InitEndpointResponse response = server_.init(player);
    // InitResult is dereferenced further down, so a damaged save must be answered before that.
    if (response.IsDamaged) return respond(question, Value::map({{"damaged", true}}));
    Value settled = Value::list();
    for (const std::string& guid : response.Settled) settled.asList().push_back(guid);
    const std::string results = base::base64(GeneratedSerializer::Serialize(*response.InitResult));
    return respond(question, Value::map({{"results", results}, {"settled", settled}}));
  }

  Response batch(sdk::Pid player, const Call& call) {
    const auto args = GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(payloadOf(call));
    // Batch can be missing after deserializing, and both the server call and the answer's Guid
    // need it.
    if (!args.Batch) throw base::BadArgument("The request contains no batch.");
    const std::string results = base::base64(GeneratedSerializer::Serialize(server_.batch(player, args)));
    return respond(args.Batch->Guid.text(), Value::map({{"statusCode", 200}, {"results", results}}));
  }

  Backend& backend_;
  Players& players_;
  const Experiments* const experiments_;
  // The order of these members matters: C++ initialises them as declared, and definitions_ needs
  // players_, while server_ needs both.
  DefinitionsArchive definitions_;
  GameServer server_;
  const bool hasNeighbours_ = backend_.options().seedCitizens;
  int32_t contest_ = contestNow();  // the contest in which neighbours have points
  int64_t scoresUpdatedAt_ = secondsNow();
  base::Life life_;
};

}  // namespace

std::unique_ptr<Service> makeGameService(Backend& backend) {
  // Without definitions there is nothing to judge by; the other services still work.
  if (backend.options().definitions.empty()) return nullptr;
  return std::make_unique<GameService>(backend);
}

}  // namespace backend
