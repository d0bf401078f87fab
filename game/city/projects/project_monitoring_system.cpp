/*
 * Follows the player's progress through each project schedule, here called a book, whose pages are
 * indexes into `ProjectChoices`. The constructor creates one state per book and listens to the
 * board's amounts; once the board is initialized, the states are filled from the save and its
 * changes are followed as well. Most changes then go through `UpdateProjectState`, which raises
 * `OnProjectStatusChanged` if something visible differs. Changes of points or coins that cross no
 * threshold take shorter ways. A routine wakes when a project has waited long enough to be
 * announced as new.
 */
#include "game/city/projects/project_monitoring_system.h"

#include <limits>

#include "base/tasks/clock.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/save/player_blob.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
// The largest number, so that an unknown project loses in `std::min` against one with a price.
constexpr int32_t kNoPrice = std::numeric_limits<int32_t>::max();
using enum ProjectScheduleState;
using Log = sdk::Log<ProjectMonitoringSystem>;
}  // namespace

ProjectMonitoringSystem::ProjectMonitoringSystem(const CitySession& session, GameboardModel& board)
    : session_(session), board_(board) {
  for (const ProtoProjectSchedule& book : session.ProtoDB.GetDataByType<ProtoProjectSchedule>()) {
    ProjectState state;
    state.ItemId = book.ItemId;
    // The state must exist before its listener is added, as `onItemChanged` looks it up without a
    // check.
    states_.set(book.id, std::move(state));
    boardSubscriptions_ +=
        board.GetInventoryObservable(book.ItemId).ChangedValue.on([this, id = book.id](const auto& change) {
          onItemChanged(id, change.NewValue);
        });
  }
  // One listener serves the whole set of books, as they are paid from the same purse.
  boardSubscriptions_ += board.GetInventoryObservable(kCoin).Changed.on([this] { onGoldChanged(); });
  boardSubscriptions_ += board.OnGameboardInitialized.on([this] { OnGameboardInitialized(); });
}

// ---- reading the save ----

const ProtoProjectSchedule* ProjectMonitoringSystem::findBook(std::string_view id) const {
  return session_.ProtoDB.GetDataByTypeAndId<ProtoProjectSchedule>(id);
}
int32_t ProjectMonitoringSystem::pageOf(const std::string& bookId) const {
  // A book without an entry, or with a negative one, is on its first page.
  return std::max(0, session_.LocalBlob.ProjectScheduleProgress.Items().valueOr(bookId, 0));
}
const std::string* ProjectMonitoringSystem::recordedNext(const std::string& bookId) const {
  const base::OptText* id = session_.LocalBlob.ProjectChoiceNext.TryGetValue(bookId);
  // Null both if there is no entry and if the entry is empty. Otherwise the pointer leads into the
  // save itself, so it must not be kept across changes.
  return id && *id ? &**id : nullptr;
}
int32_t ProjectMonitoringSystem::shownAmount(const std::string& item) const {
  return board_.GetInventoryObservable(item).Value();
}
double ProjectMonitoringSystem::secondsSince(const base::OffsetDate& start) const {
  return (base::offsetNow() - start).totalSeconds();
}
float ProjectMonitoringSystem::reminderDelaySeconds() const {
  return session_.ProtoDB.SettingAsFloat("NewProjectReminder");
}

// ---- rules ----

int32_t ProjectMonitoringSystem::GetMinimumCoinReqForProjectChoice(const ProtoProjectSchedule& book) const {
  const auto price = [&](const std::string& id) {
    const auto* project = session_.ProtoDB.GetDataByTypeAndId<ProtoProject>(id);
    return project ? project->GoldCost : kNoPrice;
  };
  const std::string* recorded = recordedNext(book.id);
  // A recorded project has been settled on, so its price counts alone, provided that the project
  // still exists.
  if (recorded && price(*recorded) != kNoPrice) return price(*recorded);
  const auto page = static_cast<size_t>(pageOf(book.id));
  if (page >= book.ProjectChoices.size()) return kNoPrice;
  // With choices for 500 and 300 coins, 300 is enough to go on. If one is unknown, the other's
  // price counts; if both are, `kNoPrice` remains.
  return std::min(price(book.ProjectChoices[page].Project1), price(book.ProjectChoices[page].Project2));
}

bool ProjectMonitoringSystem::IsUnlocked(const ProtoProjectSchedule& book) const {
  return session_.LocalBlob.DiscoveredIds.Contains(book.ItemId);
}
bool ProjectMonitoringSystem::IsComplete(const ProtoProjectSchedule& book) const {
  // With 3 choices the pages are 0 to 2, and progress 3 means that the book is finished.
  return static_cast<size_t>(pageOf(book.id)) >= book.ProjectChoices.size();
}
bool ProjectMonitoringSystem::HasNew(const ProtoProjectSchedule& book) const {
  const base::OffsetDate* newSince = session_.LocalBlob.NewProjects.find(book.id);
  // A book without an entry in `NewProjects` is not new, however long it has been open.
  return newSince && secondsSince(*newSince) >= reminderDelaySeconds();
}

bool ProjectMonitoringSystem::HasNextProject(const ProtoProjectSchedule& book) const {
  const ProjectState* state = GetProgress(book.id);
  return state && state->State == COMPLETE && state->MeetsGoldRequirement;
}

const ProtoProjectSchedule* ProjectMonitoringSystem::SuggestedSchedule() const {
  const ProtoProjectSchedule* best = nullptr;
  double highestRank = -1;
  for (const ProtoProjectSchedule& book : session_.ProtoDB.GetDataByType<ProtoProjectSchedule>()) {
    const ProjectState* state = GetProgress(book.id);
    if (!state || state->State == LOCKED || state->State == ALL_COMPLETE) continue;
    const double share = state->Max > 0 ? std::min(1.0, static_cast<double>(state->Current) / state->Max) : 1;
    // Books that can be paid for now rank above the rest, the dearest first: one for 500 coins
    // gets 502. Others rank by their points, 30 of 40 being 0.75, and one that lacks only coins
    // gets 1.
    const double rank = HasNextProject(book) ? 2.0 + state->MinGoldRequirement : share;
    // In a tie the earlier book stays. The start value of -1 lets a book without any points be
    // suggested, too.
    if (rank <= highestRank) continue;
    best = &book;
    highestRank = rank;
  }
  return best;
}

bool ProjectMonitoringSystem::IsUnlocked(const ProtoProject& project) const {
  const int32_t* currentPage = session_.LocalBlob.ProjectScheduleProgress.TryGetValue(project.ProjectScheduleId);
  if (!currentPage || project.ProjectScheduleId.empty() || project.ProjectIndex >= *currentPage) return false;
  const std::string* recorded = recordedNext(project.ProjectScheduleId);
  // With progress 3, projects of page 1 are unlocked and those of page 3 are not. Those of page 2
  // are unlocked, except the one that is recorded as next.
  return project.ProjectIndex < *currentPage - 1 || !recorded || *recorded != project.id;
}
bool ProjectMonitoringSystem::MeetsGoldRequirement(const ProtoProject& project) const {
  return shownAmount(kCoin) >= project.GoldCost;
}
bool ProjectMonitoringSystem::MeetsProjectPointRequirement(const ProtoProject& project) const {
  const ProtoProjectSchedule* book = findBook(project.ProjectScheduleId);
  if (!book || static_cast<size_t>(project.ProjectIndex) >= book->ProjectChoices.size()) return false;
  // A recorded project may be the other half of a choice; its requirement is that of the player's current page.
  const std::string* recorded = recordedNext(book->id);
  // If the player is on page 3 and the recorded project has index 2, the points of page 3 are
  // required.
  const auto page = static_cast<size_t>(recorded && *recorded == project.id ? pageOf(book->id) : project.ProjectIndex);
  return page < book->ProjectChoices.size() && shownAmount(book->ItemId) >= book->ProjectChoices[page].Points;
}

// ---- events ----

void ProjectMonitoringSystem::OnGameboardInitialized() {
  // The board can be initialized again; without this, each change would be handled once more every
  // time.
  playerSubscriptions_.end();
  const PlayerBlob& blob = session_.LocalBlob;
  playerSubscriptions_ +=
      blob.ProjectScheduleProgress.CollectionModified.on([this](const auto& change) { onProgress(change); });
  playerSubscriptions_ +=
      blob.DiscoveredIds.CollectionModified.on([this](const auto& change) { onDiscovered(change); });
  for (const std::string& id : states_.keys()) {
    // Set before the update, which compares the player's coins with it.
    if (const ProtoProjectSchedule* book = findBook(id))
      states_.at(id).MinGoldRequirement = GetMinimumCoinReqForProjectChoice(*book);
    // As an initial load, this neither shows books as just unlocked nor counts them as newly
    // ready.
    UpdateProjectState(id, true);
  }
  for (const auto& [id, newSince] : blob.NewProjects) {
    // One project whose delay is still running is enough to start the routine, which then goes
    // through the others by itself.
    if (secondsSince(newSince) < reminderDelaySeconds()) return startAnnouncements();
  }
}

void ProjectMonitoringSystem::UpdateProjectState(const std::string& bookId, bool initialLoad) {
  if (board_.IsVisiting()) return;  // the board shows the neighbour's points
  const ProtoProjectSchedule* book = findBook(bookId);
  ProjectState* state = states_.find(bookId);
  if (book && state && updateState(*state, *book, initialLoad)) OnProjectStatusChanged.raise(bookId);
}

// False if nothing visible has changed.
bool ProjectMonitoringSystem::updateState(ProjectState& state, const ProtoProjectSchedule& book, bool initialLoad) {
  const ProjectScheduleState before = state.State;
  // `exchange` stores the new state and returns the old one, so this is true only when the state
  // really changes.
  if (!IsUnlocked(book)) return std::exchange(state.State, LOCKED) != LOCKED;
  if (IsComplete(book)) return std::exchange(state.State, ALL_COMPLETE) != ALL_COMPLETE;
  const int32_t page = pageOf(book.id);
  // The index is valid, because `IsComplete` has ruled out pages beyond the last.
  const int32_t required = book.ProjectChoices[static_cast<size_t>(page)].Points, amount = shownAmount(book.ItemId);
  // The order matters. A book that has just been unlocked shows that first, even with enough
  // points; the next update finds another state before it and goes on to the cases below. Enough
  // points then take precedence over being new, and 50 of 50 is enough.
  const ProjectScheduleState now = before == LOCKED && !initialLoad ? JUST_UNLOCKED
                                   : amount >= required             ? COMPLETE
                                   : HasNew(book)                   ? NEW
                                                                    : ACTIVE;
  // Points beyond the required number are not shown, so a book that stays complete reports
  // nothing. In the other states a changed amount or requirement is visible.
  if (now == before && (now == COMPLETE || (state.Max == required && state.Current == amount))) return false;
  state.State = now;
  state.Max = required;
  state.Current = amount;
  // The other states keep the old value, which does no harm: `HasNextProject` reads it only when
  // the state is `COMPLETE`.
  if (now == NEW || now == COMPLETE) state.MeetsGoldRequirement = shownAmount(kCoin) >= state.MinGoldRequirement;
  // Keep the highest value: while the server's save replaces the local one, the player's progress briefly seems to be
  // 0.
  const int32_t reported =
      std::exchange(state.ReportedReadyPage, std::max(state.ReportedReadyPage, now == COMPLETE ? page : page - 1));
  // `reported` is the value from before this update. When page 2 becomes ready, it is 1, so the
  // page is counted and 2 is stored. If the points fall and rise again, it is 2 and nothing is
  // counted twice. An initial load stores the page without counting it.
  if (now == COMPLETE && page > reported && !initialLoad) trackReady(book);
  return true;
}

void ProjectMonitoringSystem::trackReady(const ProtoProjectSchedule& book) const {
  const std::string* recorded = recordedNext(book.id);
  const base::OptText pair = book.StatProjectPair(pageOf(book.id), recorded ? base::OptText(*recorded) : std::nullopt);
  const int32_t score = DailyTaskHelper::CalculateCityScore(session_.ProtoDB, session_.LocalBlob);
  TrackCount({.counter = "hud_click",
              .kingdom = "project",
              .phylum = "ready",
              .class_ = book.id,
              .family = pair.value_or(""),
              .genus = std::to_string(score)});
}

void ProjectMonitoringSystem::onItemChanged(const std::string& bookId, int32_t now) {
  ProjectState& state = states_.at(bookId);
  if (board_.IsVisiting() || state.State == LOCKED || state.State == ALL_COMPLETE) return;
  const bool wasComplete = state.State == COMPLETE;
  // Crossing the requirement in either direction changes the state and needs the full update. With
  // 50 required, going from 48 to 49 only stores the amount and raises the event, 49 to 50 goes
  // through the update, and 50 to 51 is stored silently.
  if (wasComplete != (now >= state.Max)) return UpdateProjectState(bookId, false);
  state.Current = now;
  if (!wasComplete) OnProjectStatusChanged.raise(bookId);
}

void ProjectMonitoringSystem::onGoldChanged() {
  if (board_.IsVisiting()) return;
  const int32_t coins = shownAmount(kCoin);
  for (const std::string& id : states_.keys()) {
    ProjectState& state = states_.at(id);
    const bool canPay = coins >= state.MinGoldRequirement;
    // Coins matter only to books that have their points, and only when the answer changes: with a
    // price of 300, going from 200 to 250 raises nothing.
    if (state.State != COMPLETE || canPay == state.MeetsGoldRequirement) continue;
    state.MeetsGoldRequirement = canPay;
    OnProjectStatusChanged.raise(id);
  }
}

void ProjectMonitoringSystem::onDiscovered(const ObservableHashSet<base::OptText>::ModifiedEventArgs& change) {
  const bool isSingleChange =
      change.Modification == HashSetModification::Add || change.Modification == HashSetModification::Remove;
  for (const std::string& id : states_.keys()) {
    // Adding or removing one item concerns just the books that collect it. Any other modification
    // names no single item, so each book is checked. This is also how a locked book opens during
    // play.
    if (!isSingleChange || states_.at(id).ItemId == change.SingleItem) UpdateProjectState(id, false);
  }
}

void ProjectMonitoringSystem::onProgress(const ObservableDictionary<std::string, int32_t>::ModifiedEventArgs& change) {
  using enum DictionaryModification;
  const bool isSingleChange = change.Modification == Set || change.Modification == Add || change.Modification == Remove;
  for (const std::string& id : states_.keys()) {
    const ProtoProjectSchedule* book = findBook(id);
    if (!book || (isSingleChange && id != change.Key)) continue;
    // The price belongs to the new page and has to be in place before the update reads it.
    states_.at(id).MinGoldRequirement = GetMinimumCoinReqForProjectChoice(*book);
    UpdateProjectState(id, false);
  }
  onGoldChanged();  // the next page may cost more, also if its points are there already
  if (isSingleChange && change.Modification != Remove && session_.LocalBlob.NewProjects.contains(change.Key))
    startAnnouncements();
}

void ProjectMonitoringSystem::startAnnouncements() {
  // The flag keeps a second routine from starting; `announceNewProjects` clears it when it has
  // finished.
  if (std::exchange(isReminding_, true)) return;
  reminderRoutine_ = session_.StartRoutine(announceNewProjects());
}

// Waits for the next project that the player has not looked at for long enough, until all have been announced.
engine::Routine ProjectMonitoringSystem::announceNewProjects() {
  const float delaySeconds = reminderDelaySeconds();
  const auto& waiting = session_.LocalBlob.NewProjects;
  while (true) {
    size_t reported = 0;
    for (const auto& [id, state] : states_) reported += state.State == NEW;
    // As many books are shown as new as there are entries waiting, so nothing is left to announce.
    if (reported >= waiting.size()) break;
    // A copy, since the entry may have left the save by the time the wait is over.
    std::string next;
    double least = std::numeric_limits<double>::max();
    for (const auto& [id, newSince] : waiting) {
      const ProjectState* state = states_.find(id);
      if (!state || (state->State != ACTIVE && state->State != JUST_UNLOCKED)) continue;  // others can't become new
      const double secondsLeft = delaySeconds - secondsSince(newSince);
      if (secondsLeft >= least) continue;
      next = id;
      least = secondsLeft;
      // This one is due already, so no other needs to be compared.
      if (secondsLeft <= 0) break;
    }
    if (next.empty()) break;
    // The extra second makes sure that the delay has passed on waking: 60 seconds of delay, 45 of
    // them gone, give a wait of 16. During a visit the update below does nothing, so the loop
    // tries again after a second or more.
    if (least > 0 || board_.IsVisiting()) co_yield engine::Seconds{std::max(least, 0.0) + 1};
    UpdateProjectState(next, false);
    // Gives up the frame after each update, so that the loop cannot spin even if the state stays
    // as it was.
    co_yield engine::NextFrame{};
  }
  isReminding_ = false;
}

// The id is taken by value because the coroutine uses it after the commit, when the caller's
// string may be gone.
base::Task<> ProjectMonitoringSystem::MarkProjectAsViewed(std::string bookId) {
  if (bookId.empty() || !session_.Processor) co_return;
  const auto committing = session_.Processor->CommitAsync(std::make_shared<ViewProject>(bookId));
  const TransactionResultPtr result = co_await base::within(life_, committing);
  if (!result->IsSuccess()) Log::Warn("The project {0} could not be marked as seen: {1}", bookId, result->ToString());
  const ProjectState* state = states_.find(bookId);
  // Even after a failure, a book that was just unlocked moves on to its regular state, so that it
  // does not stay at `JUST_UNLOCKED` once the player has looked at it.
  if (result->IsSuccess() || (state && state->State == JUST_UNLOCKED)) UpdateProjectState(bookId, false);
}

}  // namespace game
