// Finds faults in the content that would show only as gaps in the running game, or would crash it.
#pragma once

#include <set>
#include <string>

#include "base/data/value.h"
#include "content/records_tool/faults.h"
#include "game/data/definitions/proto_database.h"

namespace content {

// `needed` maps kinds of records to the ids that the game asks for by name.
void checkRecords(const game::ProtoDatabase& db, const base::Value& needed, Faults& faults);

// Each quest must be possible when the story comes to it. A part of `checkRecords`.
void checkQuests(const game::ProtoDatabase& db, Faults& faults);

// Everything that the steps of quests and lessons name must exist, and every flag must be both set and read.
// `readByGame`: flags that the game itself reads. `objectPaths`: see template_objects.h.
void checkSteps(const game::ProtoDatabase& db, Faults& faults);
void checkFlags(const game::ProtoDatabase& db, const std::set<std::string>& readByGame, Faults& faults);
void checkObjectPaths(const game::ProtoDatabase& db, const std::set<std::string>& objectPaths, Faults& faults);

// The paths of templates and effects that records lead to.
std::set<std::string> resourcePaths(const game::ProtoDatabase& db);

// `texts` maps bundles to keys: every name and sentence that a record refers to must exist.
void checkTexts(const game::ProtoDatabase& db, const base::Value& texts, Faults& faults);

// `stickers`, `sounds`: the names of all that are described.
void checkPictures(const game::ProtoDatabase& db, const std::set<std::string>& stickers, Faults& faults);
void checkSounds(const game::ProtoDatabase& db, const std::set<std::string>& sounds, Faults& faults);

}  // namespace content
