/*
 * Searches a table of enumeration names from the front, so among entries with the same value or
 * name the first one wins, and turns values into text with that search.
 */
#include "base/data/names.h"

#include "base/text/text.h"

namespace base {

const EnumName* findName(EnumTable table, int64_t value) {
  for (const EnumName& entry : table)
    if (entry.value == value) return &entry;
  return nullptr;
}

const EnumName* findValue(EnumTable table, std::string_view name) {
  for (const EnumName& entry : table)
    if (entry.name == name) return &entry;
  return nullptr;
}

const EnumName* findValueIgnoringCase(EnumTable table, std::string_view name) {
  for (const EnumName& entry : table)
    if (equalIgnoringCase(entry.name, name)) return &entry;
  return nullptr;
}

std::string enumText(EnumTable table, int64_t value) {
  const EnumName* found = findName(table, value);
  return found ? std::string(found->name) : std::to_string(value);
}

std::string flagsText(EnumTable table, int64_t value) {
  if (const EnumName* exact = findName(table, value)) return std::string(exact->name);
  std::vector<std::string> parts;
  int64_t remainingFlags = value;
  // Going backwards lets later entries, such as combinations, claim their bits first. With A=1,
  // B=2, AB=3 and C=4, the value 7 gives up C, then AB, and reads "AB, C".
  for (auto entry = table.rbegin(); entry != table.rend(); ++entry) {
    // An entry of 0 would match whatever is left, so it counts only as an exact value.
    if (entry->value == 0 || (remainingFlags & entry->value) != entry->value) continue;
    remainingFlags &= ~entry->value;
    parts.insert(parts.begin(), std::string(entry->name));
  }
  return remainingFlags == 0 ? join(parts, ", ") : std::to_string(value);
}

}  // namespace base
