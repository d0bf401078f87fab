// Where the player stands in each series of projects: what he has collected for the next one, whether he can pay for
// it, and whether there is something new that he has not looked at.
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
    int32_t MinGoldRequirement = 0;  // coins for the cheapest one on offer
    bool MeetsGoldRequirement = false;
    int32_t ToldReady = -1;  // the last step of which it has been told that all points are there
  };

  ProjectMonitoringSystem(const CitySession& session, GameboardModel& board);
  ~ProjectMonitoringSystem() { newReminder_.stop(); }

  void OnGameboardInitialized();
  const ProjectState* GetProgress(std::string_view scheduleId) const { return projects_.find(scheduleId); }
  // Which one shall the player open? The dearest that he can have now, or else the one that is nearest to it.
  const ProtoProjectSchedule* Ripest() const;
  bool CanHave(const ProtoProjectSchedule& schedule) const;  // its next project, now
  // Looks anew where that schedule stands. `initialLoad`: nothing of it is news.
  void UpdateProjectState(const std::string& scheduleId, bool initialLoad);
  base::Task<> MarkProjectAsViewed(std::string scheduleId);
  base::Event<const std::string&> OnProjectStatusChanged;  // of this schedule

  // ---- rules that screens share ----
  int32_t GetMinimumCoinReqForProjectChoice(const ProtoProjectSchedule& schedule) const;
  bool IsUnlocked(const ProtoProjectSchedule& schedule) const;
  bool IsComplete(const ProtoProjectSchedule& schedule) const;
  bool HasNew(const ProtoProjectSchedule& schedule) const;
  bool IsUnlocked(const ProtoProject& project) const;  // it has been completed
  bool MeetsGoldRequirement(const ProtoProject& project) const;
  bool MeetsProjectPointRequirement(const ProtoProject& project) const;
  bool MeetsAllRequirements(const ProtoProject& project) const {
    return MeetsGoldRequirement(project) && MeetsProjectPointRequirement(project);
  }

 private:
  const ProtoProjectSchedule* schedule(std::string_view id) const;
  int32_t progress(const std::string& scheduleId) const;
  const std::string* next(const std::string& scheduleId) const;  // the recorded project that comes next
  int32_t count(const std::string& item) const;
  double age(const base::OffsetDate& since) const;
  float reminder() const;

  bool advance(ProjectState& state, const ProtoProjectSchedule& schedule, bool initialLoad);
  void tellReady(const ProtoProjectSchedule& schedule) const;
  void onItemChanged(const std::string& scheduleId, int32_t now);
  void onGoldChanged();
  void onDiscovered(const ObservableHashSet<base::OptText>::ModifiedEventArgs& change);
  void onProgress(const ObservableDictionary<std::string, int32_t>::ModifiedEventArgs& change);
  void remind();
  engine::Routine showNewProject();

  const CitySession& session_;
  GameboardModel& board_;
  base::OrderedMap<std::string, ProjectState> projects_;
  base::Subscriptions ofBoard_, ofPlayer_;
  bool reminding_ = false;
  engine::RoutineRef newReminder_;
  base::Life life_;
};

}  // namespace game
