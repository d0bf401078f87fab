/*
 * Turns the coordinator's download status and progress, and errors passed in, into one model for a
 * dialog, and counts what the player sees and chooses. Content events and the public methods fill
 * the model and then raise Changed; Opened and Closed tell a screen when to appear and go. Sizes
 * are kept in bytes and converted later, so HandleException() has to come before SetState() or
 * OpenDLCDialog() for the required storage to show.
 */
#include "game/shell/content/content_dialog.h"

#include <cmath>

#include "engine/scene/safely.h"
#include "game/reports/debug_log.h"
#include "game/shell/statistics.h"
#include "sdk/core/device_info.h"

namespace game {

using sdk::content::TransferProgress;

namespace {

// An empty name means that opening the dialog in this state isn't counted.
std::string statNameOf(DLCDialogState state) {
  switch (state) {
    case DLCDialogState::OutOfContent:
      return "dlcDownloading";
    case DLCDialogState::OutOfStorage:
      return "dlcStorageFull";
    case DLCDialogState::RestartRequired:
      return "dlcSoftRestart";
    default:
      return "";
  }
}

}  // namespace

std::string DLCUIModel::HeaderLocKey() const { return "DLC_Dialog_Header_" + base::nameOf(DialogState); }

// 1572864 bytes give 1.5, and 0 bytes give 0.01.
float DLCUICoordinator::ConvertToMB(int64_t bytes) {
  return std::max(0.01f, static_cast<float>(std::nearbyint(static_cast<double>(bytes) / 1048576 * 100) / 100));
}

DLCUICoordinator::DLCUICoordinator(DLCSystemCoordinator& content) : content_(content) {
  const auto showStatus = [this] {
    // Read before the update, as only the change from downloading to not downloading closes the
    // dialog, and only while it shows OutOfContent.
    const bool wasDownloading = Downloading.Value();
    Downloading.SetValue(content_.DownloadingStatus.Value() != DlcCheckpointStatus::None);
    if (!wasDownloading || Downloading.Value() || model_.DialogState != DLCDialogState::OutOfContent) return;
    track("complete", statNameOf(model_.DialogState) + "_" + std::to_string(downloadSizeBytes_));
    Closed.raise();
  };
  following_ += content_.DownloadingStatus.Changed.on(engine::safely(showStatus));
  following_ += content_.DownloadProgressUpdated.on(
      engine::safely([this](TransferProgress progress) { OnDownloadProgressUpdated(progress); }));
  // Picks up a download that was already running before the subscription. It can't close anything,
  // as Downloading starts as false.
  showStatus();
}

void DLCUICoordinator::OpenDLCDialog(DLCDialogState state) {
  SetState(state);
  LogDialogOpenStats(state);
  Opened.raise();
}

void DLCUICoordinator::SetState(DLCDialogState state) {
  model_.DialogState = state;
  model_.DownloadSizeMB = ConvertToMB(downloadSizeBytes_);
  model_.StorageRequiredMB = ConvertToMB(storageRequiredBytes_);
  model_.IsOnline = content_.Config().IsOnline();
  Changed.raise();
}

// The error must not be null, as it is rethrown to find its type. The empty handlers keep expected
// errors out of the log.
void DLCUICoordinator::HandleException(const std::exception_ptr& error, bool needsRestart) {
  model_.RestartRequired = needsRestart;
  try {
    std::rethrow_exception(error);
  } catch (const OutOfStorageException& full) {
    storageRequiredBytes_ = full.BytesRequired;
  } catch (const OfflineException&) {
  } catch (const RestartRequiredException&) {
  } catch (...) {
    model_.ExceptionString.clear();
    JXDebugLog::SplunkLog("Unknown exception occured: " + base::describe(error), JXDebugLog::ErrorType::DLCSystem);
  }
  Changed.raise();
}

void DLCUICoordinator::OnDownloadProgressUpdated(sdk::content::TransferProgress progress) {
  downloadSizeBytes_ = progress.ExpectedBytes;
  model_.DownloadProgressMB = ConvertToMB(progress.ReceivedBytes);
  model_.DownloadSizeMB = ConvertToMB(downloadSizeBytes_);
  Changed.raise();
}

void DLCUICoordinator::track(const char* action, std::string name) const {
  TrackCount({"DLC", "dialog", action, std::move(name), base::nameOf(sdk::DeviceInfo::ClientId()), ""});
}

void DLCUICoordinator::LogDialogOpenStats(DLCDialogState state) const {
  if (const std::string name = statNameOf(state); !name.empty()) track("view", name);
}

void DLCUICoordinator::CloseDialog() {
  if (model_.DialogState == DLCDialogState::OutOfStorage) track("close", "dlcStorageFull");
  Closed.raise();
}

void DLCUICoordinator::RestartGame() {
  track("accept", "dlcSoftRestart");
  // Closed comes first, so the dialog's listeners have run before the restart begins.
  Closed.raise();
  RestartAccepted.raise();
}

void DLCUICoordinator::LaunchHelpPage() { track("show_me", "dlcStorageFull"); }

}  // namespace game
