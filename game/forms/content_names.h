// The content coordinator by the name of its class for everybody, and a runner for routines that load.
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

// Runs a routine with all that it waits for, and says once how it ended.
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

// What the dialog about content shows, one figure at a time.
struct DLCUICoordinator : game::DLCUICoordinator {
  using game::DLCUICoordinator::DLCUICoordinator;
  bool IsDownloading() const { return Downloading.Value(); }
  static bool IsOnline() { return ClientPackages::Current() && ClientPackages::Current()->IsOnline(); }
  float GetDownloadSizeMB() const { return Model().DownloadSizeMB; }
  float GetStorageRequiredMB() const { return Model().StorageRequiredMB; }
};

}  // namespace forms
}  // namespace game
