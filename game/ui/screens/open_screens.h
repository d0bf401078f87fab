// What the player is busy with. A module asks here about screens of the modules above it, whose headers it cannot
// include:
//
//   if (IsMergeScreenOnTop()) return;
//
// Such a screen takes its name from here, so a misspelt name does not compile.
#pragma once

namespace game {

namespace screens {
inline constexpr const char *kTools = "BuildAll", *kMerge = "Merge", *kVisit = "Visit", *kBuilding = "BuildingInspect",
                            *kAdvisor = "AdvisorScene", *kCelebration = "ProjectCompleteDialog",
                            *kBooks = "EnhancementDialog", *kFirstLook = "FirstLook";
}

// On top:
bool AreToolsOnTop();        // to build, or to demolish
bool IsMergeScreenOnTop();   // a building is in the player's hand, or the storage is open
bool IsVisitOnTop();         // in a neighbour's city, with no other screen over it
bool IsBuildingCardOnTop();  // one of the player's own, or a neighbour's
bool AreProjectBooksOnTop();
bool IsAdvisorOnTop();  // an advisor or a celebration, which must end before the next screen

// On top, interrupted or still to come:
bool IsAdvisorPending();
bool IsCelebrationPending();  // and everything else that `ShowAnnouncement` shows
bool IsFirstLookPending();    // right after the start, before the counters come

}  // namespace game
