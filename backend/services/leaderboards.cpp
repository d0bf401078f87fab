// Scores by board and player. All players can read all boards, but write only their own scores.
#include "backend/front/backend.h"
#include "backend/players/json_file.h"
#include "backend/players/players.h"

namespace backend {
namespace {

using base::Value;

// The extra text and the tier are each held to kMaxExtraBytes on their own. The sizes count bytes,
// not characters, so accented text reaches a limit sooner. The name limit applies to writes and
// removals, as only those can create a board.
constexpr size_t kMaxExtraBytes = 1000, kMaxNameBytes = 100;
constexpr int64_t kMaxRanksEachSide = 500;  // before and after the requested rank

// Ends the request by throwing, so callers need no return after it. The status is 400 for each
// refusal here, and the particular code travels in the ERROR-CODE header.
[[noreturn]] void refuse(int code, const char* category, const char* message) {
  Response response = plainError(400, category, message);
  response.headers.emplace_back("ERROR-CODE", std::to_string(code));
  throw Refusal(std::move(response));
}

// Answers from boards_, which the constructor fills from the stored files. Changes to stored
// scores go through saveScores, which keeps file and memory in step. Rankings are not stored but
// worked out again for each request that needs one.
class Leaderboards : public Service {
 public:
  explicit Leaderboards(Backend& backend) : Service("leaderboards"), folder_(backend.find<Players>()->folder()) {
    // The board's name comes from inside the record, where saveScores puts it, and not from the
    // name of the file.
    for (const Value& board : JsonFile::all(folder_, "boards"))
      boards_[std::string(board["name"].asText())] = board["scores"];
    on("PUT", path("leaderboard/{board}/id/{player}"),
       [this](const Call& call) { return write(call, Change::Replace); });
    on("POST", path("leaderboard/{board}/id/{player}"), [this](const Call& call) { return write(call, Change::Add); });
    on("DELETE", path("leaderboard/{board}/id/{player}"), [this](const Call& call) { return remove(call); });
    on("POST", path("leaderboard/{board}/ids/get"), [this](const Call& call) { return scoresOfPlayers(call); });
    on("GET", path("id/{player}"), [this](const Call& call) { return scoresOnAllBoards(call); });
    on("GET", path("leaderboard/{board}"), [this](const Call& call) { return page(call, Centre::Rank); });
    on("GET", path("leaderboard/{board}/id/{player}"), [this](const Call& call) { return page(call, Centre::Player); });
  }

  void forgetPlayer(const std::string& player) override {
    // Saving assigns to a key that is already in the map, so the iteration stays valid. Boards
    // without this player are not written again.
    for (const auto& [name, scores] : boards_) removeScore(name, player);
  }

 private:
  enum class Change { Replace, Add };
  enum class Centre { Rank, Player };

  static std::string path(const std::string& rest) { return "leaderboards/v2/app/{app}/" + rest; }
  static Response respond(std::string_view name, const Value& content, const Value& metadata = {}) {
    Value data = Value::map({{name, content}});
    if (!metadata.isNull()) data.asMap().set("metadata", Value::map({{name, metadata}}));
    return plainResponse(Value::map({{"data", data}}));
  }

  // Checks that the score is the caller's own before anything else. A new board starts here as an
  // empty map in memory, and gets a file only when a score is first saved.
  std::string ownBoard(const Call& call) {
    std::string name(call["board"]);
    if (call["player"] != call.player()) refuse(108, "auth", "The score is another player's.");
    if (name.size() > kMaxNameBytes) refuse(203, "access", "The name is too long.");
    if (!boards_.contains(name)) boards_[name] = Value::map();
    return name;
  }
  void removeScore(const std::string& name, const std::string& player) {
    // Changes a separate value and leaves boards_ to saveScores, so a failed write leaves memory
    // as it was.
    Value scores = boards_[name];
    if (scores.asMap().remove(player)) saveScores(name, scores);
  }
  // Writes the file first: if that fails, the scores in memory are unchanged, so a retry does not add twice.
  void saveScores(const std::string& name, const Value& scores) {
    JsonFile(folder_, "boards", name).write(Value::map({{"name", name}, {"scores", scores}}));
    boards_[name] = scores;
  }

  // With a stored score of 40, a POST with "incr" 5 gives 45, while a PUT with "score" 5 gives 5.
  // A player without a score starts from 0, so a first POST with 5 gives 5.
  Response write(const Call& call, Change change) {
    const bool adds = change == Change::Add;
    const std::string name = ownBoard(call);
    const Value& body = call.json();
    const Value& points = body[adds ? "incr" : "score"];
    if (points.isNull()) refuse(adds ? 307 : 308, "score", "none");
    Value score = boards_[name][call.player()];
    const bool isNew = score.isNull();
    if (isNew) score = Value::map({{"score", 0}, {"extra", ""}, {"tier", ""}});
    score.asMap().set("score", (adds ? score["score"].asInt() : 0) + points.asInt());
    const auto setText = [&](const char* part, const Value& text) {
      if (!text.isText()) return;
      if (text.asText().size() > kMaxExtraBytes) refuse(320, "score", "The extra text is too long.");
      score.asMap().set(part, text);
    };
    // The default tier counts only for a player's first score, and goes in before the loop so that
    // an explicit "tier" in the same body replaces it. Parts that are missing or not text leave
    // the stored ones alone.
    if (isNew) setText("tier", body["default_tier"]);
    for (const char* part : {"extra", "tier"}) setText(part, body[part]);
    // By now no check is left that could refuse the request, so a refused one never changes a
    // stored score.
    Value scores = boards_[name];
    scores.asMap().set(call.player(), score);
    saveScores(name, scores);
    return respond(name, Value::map({{call.player(), score}}));
  }
  // Answers true even if the player had no score on the board, so repeating a removal gives the
  // same reply.
  Response remove(const Call& call) {
    const std::string name = ownBoard(call);
    removeScore(name, call.player());
    return respond(name, Value::map({{call.player(), true}}));
  }

  // Readers always get "extra" and "tier" as text, even from a stored record that lacks them.
  static Value withDefaults(const Value& score) {
    return Value::map({{"score", score["score"]},
                       {"extra", score["extra"].isText() ? score["extra"] : Value("")},
                       {"tier", score["tier"].isText() ? score["tier"] : Value("")}});
  }
  // Looks the board up with find, because boards_[name] would create each unknown board that
  // someone reads. The empty map is static so that the returned reference outlives the call.
  const Value& scoresOf(const std::string& name) const {
    static const Value noScores = Value::map();
    const auto found = boards_.find(name);
    return found == boards_.end() ? noScores : found->second;
  }
  Response scoresOfPlayers(const Call& call) {
    call.player();
    const std::string name(call["board"]);
    Value scores = Value::map();
    for (const Value& id : limitedList(call.json()["ids"])) {
      // Players without a score are left out of the answer instead of failing the request.
      if (const Value& score = scoresOf(name)[id.asText()]; score.isMap())
        scores.asMap().set(id.asText(), withDefaults(score));
    }
    return respond(name, scores);
  }

  // Highest score first; with equal scores, the earlier entry stays first.
  std::vector<std::pair<std::string, Value>> rankingOf(const std::string& name) {
    std::vector<std::pair<std::string, Value>> ranking;
    // Every entry gets its own place, even when scores are equal: 90, 70 and 70 rank as 1, 2 and
    // 3.
    for (const auto& [player, score] : scoresOf(name).asMap()) ranking.emplace_back(std::string_view(player), score);
    std::ranges::stable_sort(
        ranking, [](const auto& a, const auto& b) { return a.second["score"].asInt() > b.second["score"].asInt(); });
    return ranking;
  }

  Response scoresOnAllBoards(const Call& call) {
    call.player();
    const std::string player(call["player"]);
    Value results = Value::map();
    for (const auto& [name, scores] : boards_) {
      if (!scores[player].isMap()) continue;
      const auto ranking = rankingOf(name);
      // This search cannot miss, because the player was just found on the same board that the
      // ranking is built from. Ranks start at 1, hence the added one.
      const auto found = std::ranges::find(ranking, player, [](const auto& item) { return item.first; });
      Value entry = withDefaults(scores[player]);
      entry.asMap().set("period_offset", 0);
      entry.asMap().set("rank", found - ranking.begin() + 1);
      entry.asMap().set("bucket", "0");
      results.asMap().set(name, Value::list({entry}));
    }
    return respond(player, results);
  }

  // Returns the ranks around a centre, cut off at both ends of the board. Rank 10 with "before" 3
  // and "after" 2 gives ranks 7 to 12, and a request without numbers gives 1 to 11. A centre far
  // past the end gives an empty list.
  Response page(const Call& call, Centre centre) {
    const bool isAroundPlayer = centre == Centre::Player;
    call.player();
    const std::string name(call["board"]);
    const auto ranking = rankingOf(name);
    int64_t centreRank = call.request.queryNumber("rank", 1);
    const std::string player(isAroundPlayer ? call["player"] : "");
    // A "rank" in the query takes precedence over the player's own rank, and then a player without
    // a score is not refused.
    if (isAroundPlayer && call.request.queryValue("rank").empty()) {
      const auto found = std::ranges::find(ranking, player, [](const auto& item) { return item.first; });
      if (found == ranking.end()) refuse(303, "score", "none");
      centreRank = found - ranking.begin() + 1;
    }
    // Near the top the window is cut short, not shifted: rank 2 with "before" 5 starts at 1.
    const int64_t first = std::max<int64_t>(
        centreRank - std::clamp<int64_t>(call.request.queryNumber("before", 0), 0, kMaxRanksEachSide), 1);
    const int64_t last = centreRank + std::clamp<int64_t>(call.request.queryNumber("after", 10), 0, kMaxRanksEachSide);
    Value list = Value::list();
    for (int64_t rank = first; rank <= last && rank <= static_cast<int64_t>(ranking.size()); ++rank) {
      const auto& [id, score] = ranking[static_cast<size_t>(rank - 1)];
      Value entry = withDefaults(score);
      entry.asMap().set("id", id);
      entry.asMap().set("rank", rank);
      list.asList().push_back(entry);
    }
    const Value metadata = Value::map({{"is_active", true}, {"tier", call.request.queryValue("tier")}});
    // The player's route puts the list under the player's id, while the board's route returns the
    // bare list.
    return respond(name, isAroundPlayer ? Value::map({{player, list}}) : list, metadata);
  }

  const std::string folder_;
  std::map<std::string, Value> boards_;  // scores by player
};

}  // namespace

std::unique_ptr<Service> makeLeaderboards(Backend& backend) { return std::make_unique<Leaderboards>(backend); }

}  // namespace backend
