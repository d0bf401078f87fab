// The loading screen: what the game is doing, the progress, and, if it cannot continue, why and what the player can do.
// A component of the loading screen's template; widgets missing from the template are skipped.
#pragma once

#include "base/tasks/life.h"
#include "engine/scene/component.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/button.h"
#include "sdk/localization/translator.h"

namespace game {

class LoadingScreenController final : public engine::Component {
 public:
  enum class ButtonType { TryLoadingAnyway, TryDownloadingAFix, TryAgain };

  engine::Ref<engine::Label> Title, TechnicalDifficulties, ProgressLabel;
  engine::Ref<engine::Label> TryLoadingAnywayText, TryDownloadingAFixText, TryAgainText;
  engine::Ref<engine::Button> TryLoadingAnywayButton, TryDownloadingAFixButton, TryAgainButton;
  engine::Ref<engine::Picture> ProgressBar, Painted;  // both fill from the left: the bar, and the street's colours
  engine::Ref<engine::Rect> Rider;                    // moves along the bar
  engine::Ref<engine::SceneObject> BlackBackground, ErrorContent;
  base::Event<ButtonType> ButtonClicked;

  void UpdateProgress(const std::string& locKey, float progress,
                      const sdk::localization::NamedReplacements& replacements = {});
  // Shows a message for the error; for an unknown cause it differs the second time.
  void HandleException(const std::exception_ptr& error, bool hasFailedAgain = false);
  // Asks the player what to do about an unreadable save.
  base::Task<ButtonType> ShowCorruptProgressMessageAsync();
  void DisableBlackBackground();
  void DismissError();  // hides the error and shows the progress again
  // Fades out and destroys the screen. What is behind it becomes visible only once `hidden` is called.
  void Leave(std::function<void()> hidden = {});

  void onCreated() override;
  void onUpdate() override;  // fills the bar evenly, also when a step ends early

 private:
  void showError(const std::string& messageKey, std::initializer_list<ButtonType> buttons,
                 const std::string& cause = "");
  void hideError();
  void showProgress();
  const engine::Ref<engine::Button>& buttonOf(ButtonType type) const;
  float progress_ = 0, shownProgress_ = 0;
  base::Life life_;
};

}  // namespace game

template <>
struct base::Fields<game::LoadingScreenController> {
  using L = game::LoadingScreenController;
  static constexpr Entry list[] = {field<&L::Title>("Title"),
                                   field<&L::TechnicalDifficulties>("TechnicalDifficulties"),
                                   field<&L::ProgressLabel>("ProgressLabel"),
                                   field<&L::TryLoadingAnywayText>("TryLoadingAnywayText"),
                                   field<&L::TryDownloadingAFixText>("TryDownloadingAFixText"),
                                   field<&L::TryAgainText>("TryAgainText"),
                                   field<&L::TryLoadingAnywayButton>("TryLoadingAnywayButton"),
                                   field<&L::TryDownloadingAFixButton>("TryDownloadingAFixButton"),
                                   field<&L::TryAgainButton>("TryAgainButton"),
                                   field<&L::ProgressBar>("ProgressBar"),
                                   field<&L::Painted>("Painted"),
                                   field<&L::Rider>("Rider"),
                                   field<&L::BlackBackground>("BlackBackground"),
                                   field<&L::ErrorContent>("ErrorContent")};
};
