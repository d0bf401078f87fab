/*
 * Writes, names, reads and trims the weekly texts in which visitors leave reactions. `Entry`
 * builds what a visit appends, and `Read` splits a range of such a text into entries, fields and
 * tile marks, silently skipping whatever does not parse. `Limit` then works on the collected
 * marks, not on the text. Writer and reader share the version and length constants, so a change of
 * format must be made on both sides.
 */
#include "game/transactions/actions/visit_text.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "base/text/format.h"
#include "base/text/number.h"
#include "base/text/text.h"
#include "game/transactions/actions/visit_city.h"

namespace game {

namespace {

constexpr int32_t kVisitTextVersion = 1;
constexpr double kWeekSeconds = 604800;
constexpr size_t kLongestVisitMark = 40;

template <class N>
bool parseNumber(std::string_view text, N& number) {
  return base::parse(text, number) == base::Parse::Ok;
}

void readAction(const std::string& text, int64_t visitor, VisitMarks& marks) {
  const auto parts = base::split(text, ",");
  int32_t x = 0, z = 0;
  // Exactly three parts are needed, so a comma inside the mark makes the reaction unreadable. A
  // bad reaction is skipped alone; the others of its entry still count.
  if (parts.size() != 3 || parts[2].empty() || parts[2].size() > kLongestVisitMark || !parseNumber(parts[0], x) ||
      !parseNumber(parts[1], z))
    return;
  // Other places are not on the board, and a visitor could name any number of them.
  constexpr int32_t kHalfBoard = TileCoordinates::halfSize;
  // The upper edge is excluded: -kHalfBoard is a valid coordinate, kHalfBoard is not. This must
  // come before `Index`, which packs both into one key.
  if (x < -kHalfBoard || x >= kHalfBoard || z < -kHalfBoard || z >= kHalfBoard) return;
  marks[TileCoordinates::Index(x, z)].push_back(TileVisit(visitor, parts[2]));
}

void readEntry(const std::string& text, int32_t salt, VisitMarks& marks) {
  const auto fields = base::split(text, "|");
  int32_t version = 0, citySalt = 0;
  int64_t visitor = 0;
  // The four leading fields are version, salt, visit number and visitor. The visit number is not
  // parsed here; it serves to tell one visitor's entries apart.
  if (fields.size() < 4 || !parseNumber(fields[0], version) || version != kVisitTextVersion) return;
  if (!parseNumber(fields[1], citySalt) || citySalt != salt || !parseNumber(fields[3], visitor) || visitor <= 0) return;
  for (size_t i = 4; i < fields.size(); ++i) readAction(fields[i], visitor, marks);
}

}  // namespace

int32_t VisitText::Week(const base::OffsetDate& time) {
  static const base::OffsetDate start = base::OffsetDate::utc(base::Date::of(2020, 1, 1));
  // The cast drops the fraction: January 10, 2020 at midnight UTC is 777600 seconds after the
  // start, about 1.29 weeks, and so falls in week 1.
  return static_cast<int32_t>((time - start).totalSeconds() / kWeekSeconds);
}

std::string VisitText::BlobName(const std::string& cityId, int32_t week) {
  // City "c" in week 1 gives "visitTest2_c_1". The host is not in the name; `VisitCity::blobId`
  // adds it.
  return base::format("{0}_{1}_{2}", "visitTest2", cityId, week);
}

bool VisitText::IsWritable(const VisitCityAction& action) {
  // These two characters separate entries and fields. Missing data is accepted and written as an
  // empty mark.
  return !action.Data ||
         (action.Data->find_first_of("~|") == std::string::npos && action.Data->size() <= kLongestVisitMark);
}

std::string VisitText::Entry(int32_t salt, int32_t visitNumber, int64_t visitor,
                             const std::vector<VisitCityAction>& actions) {
  // The leading "~" lets entries be appended without looking at how the text ends.
  std::string entry = base::format("~{0}|{1}|{2}|{3}", kVisitTextVersion, salt, visitNumber, visitor);
  for (const VisitCityAction& action : actions) {
    entry += base::format("|{0},{1},{2}", action.X, action.Z, action.Data.value_or(""));
  }
  return entry;
}

void VisitText::Read(std::string_view text, int32_t from, int32_t to, int32_t salt, VisitMarks& marks) {
  // Without this, a negative length would turn into a huge unsigned one.
  if (to <= from) return;
  std::unordered_set<std::string> seenEntries;
  for (const std::string& entry :
       base::split(base::utf16Substring(text, static_cast<size_t>(from), static_cast<size_t>(to - from)), "~")) {
    // Compares whole entries, so two visits with the same likes both count if their numbers
    // differ. The set lasts for one call.
    if (seenEntries.insert(entry).second) readEntry(entry, salt, marks);
  }
}

void VisitText::Limit(VisitMarks& marks) {
  std::map<int64_t, size_t> marksByVisitor;
  size_t total = 0;
  for (const auto& [tileIndex, visits] : marks) {
    for (const TileVisit& visit : visits) ++marksByVisitor[visit.Visitor];
    total += visits.size();
  }
  if (total <= kMaxMarks) return;
  // Halves the allowance per visitor until the rest fits or one mark each is left. With 5000 and
  // 200 marks, 3000 would keep 3200, so 1500 is used and 1700 remain.
  size_t limitPerVisitor = kMaxMarks;
  const auto countKept = [&] {
    size_t count = 0;
    for (const auto& [visitor, marksLeft] : marksByVisitor) count += std::min(marksLeft, limitPerVisitor);
    return count;
  };
  while (limitPerVisitor > 1 && countKept() > kMaxMarks) limitPerVisitor /= 2;
  std::map<int64_t, size_t> countByVisitor;
  size_t count = 0;
  for (auto& [tileIndex, visits] : marks) {
    std::erase_if(visits, [&](const TileVisit& visit) {
      // The order matters: a mark beyond its visitor's allowance does not use up the total. The
      // total itself bites when even one mark per visitor is too many.
      return ++countByVisitor[visit.Visitor] > limitPerVisitor || ++count > kMaxMarks;
    });
  }
}

}  // namespace game
