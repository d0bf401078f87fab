// The player's progress in each book of projects: points collected for the next project, whether they can pay for it,
// and whether there is something new that they have not looked at. Names that others know call a book a
// `ProjectSchedule`.
#pragma once

#include "game/city/board/gameboard_model.h"
#include "game/data/records/project.h"

namespace game {

enum class ProjectScheduleState : int32_t { LOCKED, JUST_UNLOCKED, NEW, ACTIVE, COMPLETE, ALL_COMPLETE };

class ProjectMonitoringSystem {
 public:
  struct ProjectState {
    int32_t Current = 0, Max = 0;  // points
    ProjectScheduleState State = ProjectScheduleState::LOCKED;
    std::string ItemId;
    int32_t MinGoldRequirement = 0;  // price of the cheapest project on offer
    bool MeetsGoldRequirement = false;
    int32_t ReportedReadyPage = -1;  // the last page whose completed points were reported
  };

  ProjectMonitoringSystem(const CitySession& session, GameboardModel& board);
  ~ProjectMonitoringSystem() { reminderRoutine_.stop(); }

  void OnGameboardInitialized();
  const ProjectState* GetProgress(std::string_view bookId) const { return states_.find(bookId); }
  // The book to suggest to the player: the one with the most expensive project that they can have now, or else the one
  // closest to completion.
  const ProtoProjectSchedule* SuggestedSchedule() const;
  bool HasNextProject(const ProtoProjectSchedule& book) const;  // true if its next project is available now
  // Updates the state of a book. `initialLoad`: announce nothing.
  void UpdateProjectState(const std::string& bookId, bool initialLoad);
  base::Task<> MarkProjectAsViewed(std::string bookId);
  base::Event<const std::string&> OnProjectStatusChanged;  // id of the book

  // ---- rules that screens share ----
  int32_t GetMinimumCoinReqForProjectChoice(const ProtoProjectSchedule& book) const;
  bool IsUnlocked(const ProtoProjectSchedule& book) const;
  bool IsComplete(const ProtoProjectSchedule& book) const;
  bool HasNew(const ProtoProjectSchedule& book) const;
  bool IsUnlocked(const ProtoProject& project) const;  // true if completed
  bool MeetsGoldRequirement(const ProtoProject& project) const;
  bool MeetsProjectPointRequirement(const ProtoProject& project) const;
  bool MeetsAllRequirements(const ProtoProject& project) const {
    return MeetsGoldRequirement(project) && MeetsProjectPointRequirement(project);
  }

 private:
  const ProtoProjectSchedule* findBook(std::string_view id) const;
  int32_t pageOf(const std::string& bookId) const;
  const std::string* recordedNext(const std::string& bookId) const;  // project id; null if the save names none
  int32_t shownAmount(const std::string& item) const;
  double secondsSince(const base::OffsetDate& start) const;
  float reminderDelaySeconds() const;

  bool updateState(ProjectState& state, const ProtoProjectSchedule& book, bool initialLoad);
  void trackReady(const ProtoProjectSchedule& book) const;
  void onItemChanged(const std::string& bookId, int32_t now);
  void onGoldChanged();
  void onDiscovered(const ObservableHashSet<base::OptText>::ModifiedEventArgs& change);
  void onProgress(const ObservableDictionary<std::string, int32_t>::ModifiedEventArgs& change);
  void startAnnouncements();
  engine::Routine announceNewProjects();

  const CitySession& session_;
  GameboardModel& board_;
  base::OrderedMap<std::string, ProjectState> states_;  // by book
  base::Subscriptions boardSubscriptions_, playerSubscriptions_;
  bool isReminding_ = false;
  engine::RoutineRef reminderRoutine_;
  base::Life life_;
};

}  // namespace game
