// Faults of content that the running game would only show as gaps, or would not survive.
#pragma once

#include <set>
#include <string>

#include "base/data/value.h"
#include "content/tool/faults.h"
#include "game/data/definitions/proto_database.h"

namespace content {

// `needed` maps kinds of records to the ids that the game asks for by name.
void checkRecords(const game::ProtoDatabase& db, const base::Value& needed, Faults& faults);

// Each quest must be possible when the story comes to it. A part of `checkRecords`.
void checkQuests(const game::ProtoDatabase& db, Faults& faults);

// What the steps of quests and lessons name must be there; so must whoever sets a flag, and whoever waits for it.
// `readByGame`: flags that the game itself asks for. `pieces`: what the objects of templates are called, pieces.h.
void checkSteps(const game::ProtoDatabase& db, Faults& faults);
void checkFlags(const game::ProtoDatabase& db, const std::set<std::string>& readByGame, Faults& faults);
void checkPlaces(const game::ProtoDatabase& db, const std::set<std::string>& pieces, Faults& faults);

// The paths of templates and effects that records lead to.
std::set<std::string> resourcePaths(const game::ProtoDatabase& db);

// `texts` maps bundles to keys: every name and sentence that a record leads to must be there.
void checkTexts(const game::ProtoDatabase& db, const base::Value& texts, Faults& faults);

// `stickers`: the names of all that are described.
void checkPictures(const game::ProtoDatabase& db, const std::set<std::string>& stickers, Faults& faults);

}  // namespace content
