/*
 * Processes a visit to another player's city, either plain or with reactions. Both kinds advance
 * the daily tasks, but reactions also update the visitor's weekly count and remembered hosts, and
 * are appended to a text owned by the host. `RequestData` must have asked for that text before
 * `Process` runs, because `logActions` searches it for the same entry before appending. The
 * action's timestamp, not the current clock, picks the week for both steps.
 */
#include "game/transactions/actions/visit_city.h"

#include <algorithm>

#include "game/data/progress/daily_task_helper.h"
#include "game/transactions/actions/turn.h"
#include "game/transactions/actions/visit_text.h"

namespace game {

namespace {

// Stores liked hosts for a week.
void rememberHost(PlayerBlob& blob, int64_t host, const base::OffsetDate& now) {
  constexpr base::TimeSpan kRememberedFor{7 * base::TimeSpan::kDay};
  for (const int64_t other : blob.LastVisitTimes.keys()) {
    // A host seen exactly seven days ago stays; one second more and it is dropped.
    if (now - blob.LastVisitTimes.at(other) > kRememberedFor) blob.LastVisitTimes.remove(other);
  }
  // Taking the later time keeps an action with an older timestamp from moving a host's last visit
  // back.
  blob.LastVisitTimes.set(host, std::max(now, blob.LastVisitTimes.valueOr(host, {})));
}

}  // namespace

VisitCity::VisitCity(int64_t hostPlayerId, std::string cityId, const base::OffsetDate& timestamp)
    : TimedAction(timestamp), HostPlayerId(hostPlayerId), CityId(Required(std::move(cityId), "City Id is invalid!")) {}

VisitCity::VisitCity(int64_t hostPlayerId, std::string cityId, int32_t salt, std::vector<VisitCityAction> actions,
                     int32_t visitNum, const base::OffsetDate& timestamp)
    : TimedAction(timestamp),
      VisitNum(visitNum),
      HostPlayerId(hostPlayerId),
      CityId(Required(std::move(cityId), "City Id is invalid!")),
      Actions(Required(std::move(actions), "Visit Actions are invalid!")),
      Salt(salt) {
  // `Process` repeats this check, since an action built by the default constructor and filled in
  // later has not passed through here.
  if (!std::all_of(Actions.begin(), Actions.end(), VisitText::IsWritable)) {
    throw base::BadArgument("Visit Actions are invalid!");
  }
}

sdk::BlobId VisitCity::blobId() const {
  return sdk::BlobId(sdk::Pid(HostPlayerId), VisitText::BlobName(CityId, VisitText::Week(Timestamp)));
}

base::Task<> VisitCity::RequestData(OperationContext& operation) {
  operation.BlobContext().RequestPrimaryPlayerBlob();
  // The visit must not fail if this cannot be read; the server writes the likes later.
  if (!Actions.empty()) operation.BlobContext().RequestAppendBlob(blobId(), BlobContext::Need::Helpful);
  co_return;
}

Outcome VisitCity::Process(Turn& turn) {
  // An empty list passes, so a plain visit goes on. The refusal comes before the checkpoint and
  // before any change to the save.
  if (!std::all_of(Actions.begin(), Actions.end(), VisitText::IsWritable)) {
    return TransactionResultType::InvalidVisitAction;
  }
  turn.Checkpoint();
  if (Actions.empty()) {
    DailyTaskHelper::Visit(turn.ProtoDB, turn.Blob, 1);
  } else {
    logActions(turn);
    // Counts reactions, not visits: three likes in one visit advance the task by three.
    DailyTaskHelper::Like(turn.ProtoDB, turn.Blob, static_cast<int32_t>(Actions.size()));
  }
  return turn.Done();
}

// The device and the server both write the visit, so add it only if it is missing.
void VisitCity::logActions(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  // The first visit of a newer week restarts both counts, so its entry gets number 1. A timestamp
  // from an older week leaves the stored week alone and adds to the current count.
  if (const int32_t week = VisitText::Week(Timestamp); blob.VisitWeek < week) {
    blob.VisitWeek = week;
    blob.VisitNum = 0;
    VisitNum = 0;
  }
  // The save is updated before the text is examined, so the early returns below skip just the
  // append.
  ++blob.VisitNum;
  rememberHost(blob, HostPlayerId, Timestamp);

  // The number comes from the action's own field, not from the count raised above: with `VisitNum`
  // 2 the entry says 3. Repeating the action thus builds the same text, which the search below
  // relies on.
  const std::string entry = VisitText::Entry(Salt, VisitNum + 1, turn.Context.PrimaryPid().Value(), Actions);
  const sdk::BlobId blobId = this->blobId();
  base::OptText visits;
  // If the text could not be read, adding might duplicate an entry.
  if (!turn.Operation.BlobContext().TryGetAppendBlob(blobId, visits)) return;
  if (visits && visits->find(entry) != std::string::npos) return;
  turn.Context.ServiceLocator().Storage().AppendToBlob(blobId, entry, VisitText::kLifetimeSeconds);
}

}  // namespace game

CITY_TABLE(VisitCityAction, field<&T::X>("X").wire(1), field<&T::Z>("Z").wire(2), field<&T::Data>("Data").wire(3));

CITY_TABLE(VisitCity, field<&T::VisitNum>("VisitNum").wire(3), field<&T::HostPlayerId>("HostPlayerId").wire(4),
           field<&T::CityId>("CityId").wire(5), field<&T::Actions>("Actions").wire(6), field<&T::Salt>("Salt").wire(7));
