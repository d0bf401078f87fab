// The content coordinator under its promised class name, and a runner for loading routines.
#pragma once

#include "engine/scene/routine.h"
#include "game/account/client_packages.h"
#include "game/shell/content/content_dialog.h"
#include "game/shell/statistics.h"

namespace game {

class DLCSystemCoordinatorBase : public DLCSystemCoordinator {
 public:
  using DLCSystemCoordinator::DLCSystemCoordinator;
  static std::unique_ptr<DLCSystemCoordinatorBase> GetNewCoordinator(TavrinMatchDlcConfigPtr config) {
    return std::make_unique<DLCSystemCoordinatorBase>(std::move(config));
  }
  DlcGameState GetCurrentDlcGameState() const { return Config().Factory->GetCurrentDlcGameState(); }
  void DebugLog(const std::string& text) const { sdk::content::Info(Config().Logger, "<DLC> {0}", text); }
};

struct TransferProgressEventArgs {
  sdk::content::TransferProgress TransferProgress;
};
struct LoadingProgressEventArgs {
  game::LoadingProgress LoadingProgress;
};

// Runs a routine with all nested ones, and calls back once with the outcome.
struct CoroutineExtension {
  using Callback = std::function<void(bool success, std::exception_ptr error)>;
  static engine::RoutineRef StartCoroutine(engine::SceneObject& host, engine::Routine routine, Callback callback);
};

struct Comparer {
  template <class T>
  static T Max(const T& a, const T& b) {
    return std::max(a, b);
  }
  template <class T>
  static T Min(const T& a, const T& b) {
    return std::min(a, b);
  }
};

namespace forms {

// The values in the content dialog, one function for each.
struct DLCUICoordinator : game::DLCUICoordinator {
  using game::DLCUICoordinator::DLCUICoordinator;
  bool IsDownloading() const { return Downloading.Value(); }
  static bool IsOnline() { return ClientPackages::Current() && ClientPackages::Current()->IsOnline(); }
  float GetDownloadSizeMB() const { return ConvertToMB(downloadSizeBytes_); }
  float GetStorageRequiredMB() const { return ConvertToMB(storageRequiredBytes_); }
};

}  // namespace forms
}  // namespace game
