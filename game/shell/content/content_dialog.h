// The state behind the dialog about content: still downloading, disk full, offline, everything played, new release
// ready. A screen opens on `Opened` and follows `Changed`: game/entry/content_screen.h.
#pragma once

#include "game/shell/content/dlc_system_coordinator.h"

namespace game {

enum class DLCDialogState { Unknown, OutOfContent, OutOfStorage, Offline, EndOfContent, RestartRequired };

// What a screen reads to draw the dialog. Outside the coordinator it is only reachable as const,
// through Model().
struct DLCUIModel {
  DLCDialogState DialogState = DLCDialogState::Unknown;
  float DownloadSizeMB = 0, StorageRequiredMB = 0, DownloadProgressMB = 0;
  bool IsOnline = false, RestartRequired = false;
  std::string ExceptionString;

  // A fraction despite its name: 2.5 of 10 MB gives 0.25. A size of 0 gives 0 instead of a
  // division by zero.
  float DownloadProgressPercent() const { return DownloadSizeMB > 0 ? DownloadProgressMB / DownloadSizeMB : 0; }
  // Cuts off the decimals, so 99.9 shows as 99, and 100 appears only when the sizes are equal.
  int32_t PercentInt() const { return static_cast<int32_t>(DownloadProgressPercent() * 100); }
  std::string HeaderLocKey() const;
  const char* ContinueOrRestartButtonLocKey() const {
    return RestartRequired ? "DLC_Dialog_Generic_Restart" : "DLC_Dialog_Generic_Ok";
  }
  const char* EndOfContentLocKey() const {
    return IsOnline ? "DLC_Dialog_EndOfContent_Online" : "DLC_Dialog_EndOfContent_Offline";
  }
  static constexpr const char* OutOfContentLocKey = "DLC_Dialog_OutOfContent_Downloading";
  static constexpr const char* RestartRequiredLocKey = "DLC_Dialog_OutOfContent_Restart";
};

class DLCUICoordinator {
 public:
  // Keeps a reference, so the content coordinator must outlive this object.
  explicit DLCUICoordinator(DLCSystemCoordinator& content);
  const DLCUIModel& Model() const { return model_; }
  // True while the coordinator's DownloadingStatus is anything but None.
  Observable<bool> Downloading{false};
  base::Event<> Changed;  // any change to the model
  base::Event<> Closed;   // close the dialog
  // Opened is raised after the model is filled, so a screen can draw from Model() at once.
  base::Event<> Opened, RestartAccepted;

  void OpenDLCDialog(DLCDialogState state);
  void SetState(DLCDialogState state);
  void HandleException(const std::exception_ptr& error, bool needsRestart);
  void OnDownloadProgressUpdated(sdk::content::TransferProgress progress);
  void LogDialogOpenStats(DLCDialogState state) const;
  void CloseDialog();     // the player's choice
  void RestartGame();     // the player's choice
  void LaunchHelpPage();  // the player's choice

  static float ConvertToMB(int64_t bytes);  // rounded to two decimals, never 0

 protected:
  // Unrounded values behind the model's MB figures; SetState() converts them anew each time.
  int64_t storageRequiredBytes_ = 0, downloadSizeBytes_ = 0;

 private:
  void track(const char* action, std::string name) const;
  DLCSystemCoordinator& content_;
  DLCUIModel model_;
  // Declared last and so destroyed first, before the model that its handlers write to.
  base::Subscriptions following_;
};

}  // namespace game

// These names end up in text keys: Offline gives "DLC_Dialog_Header_Offline" in HeaderLocKey(). A
// new state needs an entry here, and a changed name changes the key.
template <>
struct base::Names<game::DLCDialogState> {
  static constexpr EnumName list[] = {
      {"Unknown", game::DLCDialogState::Unknown},           {"OutOfContent", game::DLCDialogState::OutOfContent},
      {"OutOfStorage", game::DLCDialogState::OutOfStorage}, {"Offline", game::DLCDialogState::Offline},
      {"EndOfContent", game::DLCDialogState::EndOfContent}, {"RestartRequired", game::DLCDialogState::RestartRequired}};
};
