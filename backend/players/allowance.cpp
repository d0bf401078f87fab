/*
 * Adds up the bytes of records, in total and for each owner. When the total passes the limit,
 * `keep` drops records through `remove`, one at a time, from whoever has the most at that moment.
 * Both methods change the sums and the two maps together, and the caller deletes what the returned
 * ids stand for.
 */
#include "backend/players/allowance.h"

#include <algorithm>

namespace backend {

std::vector<std::string> Allowance::keep(const std::string& id, const std::string& owner, size_t size) {
  const auto [found, isNew] = records_.try_emplace(id);
  Record& record = found->second;
  // A changed record keeps its first owner and number, so a change does not make it younger.
  if (isNew) record = {owner, 0, ++last_};
  Owner& own = owners_[record.owner];
  own.records[record.number] = id;
  // Unsigned wrap-around makes this right for shrinking records too: going from 50 to 30 bytes
  // takes 20 off both sums.
  own.size += size - record.size;
  size_ += size - record.size;
  record.size = size;

  std::vector<std::string> dropped;
  while (size_ > most_ && records_.size() > 1) {
    const auto most = std::ranges::max_element(owners_, {}, [&](const auto& entry) {
      const bool hasOthers = entry.first != record.owner || entry.second.records.size() > 1;
      return hasOthers ? entry.second.size : 0;
    });
    const auto& records = most->second.records;
    // A copy, as `remove` erases the map entry that holds this text.
    const std::string oldest =
        records.begin()->second == id ? std::next(records.begin())->second : records.begin()->second;
    remove(oldest);
    dropped.push_back(oldest);
  }
  return dropped;
}

void Allowance::remove(const std::string& id) {
  const auto found = records_.find(id);
  if (found == records_.end()) return;
  const auto owner = owners_.find(found->second.owner);
  owner->second.size -= found->second.size;
  size_ -= found->second.size;
  owner->second.records.erase(found->second.number);
  if (owner->second.records.empty()) owners_.erase(owner);
  records_.erase(found);
}

}  // namespace backend
