// What the player sees while the game gets ready: what is going on, how far it is, and, when it cannot go on, why and
// what he can do. It stands on the loading screen's template; widgets that the template lacks are passed over.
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
  engine::Ref<engine::Picture> ProgressBar,
      Painted;                      // both filled from the left: the bar, and the colours of the street
  engine::Ref<engine::Rect> Rider;  // moves along the bar
  engine::Ref<engine::SceneObject> BlackBackground, ErrorContent;
  base::Event<ButtonType> ButtonClicked;

  void UpdateProgress(const std::string& locKey, float progress,
                      const sdk::localization::NamedReplacements& replacements = {});
  // Says in the player's words what is wrong; that nobody knows the cause sounds other the second time.
  void HandleException(const std::exception_ptr& error, bool failedAgain = false);
  // The save cannot be read: what shall be done?
  base::Task<ButtonType> ShowCorruptProgressMessageAsync();
  void DisableBlackBackground();
  void GoOn();  // the trouble is answered: how far it is can be seen again
  // Makes way for what is ready behind it, and is gone. Nothing of that is seen before `hidden` is called.
  void Leave(std::function<void()> hidden = {});

  void onCreated() override;

 private:
  void showError(const std::string& messageKey, std::initializer_list<ButtonType> buttons,
                 const std::string& cause = "");
  void hideError();
  void showProgress(float progress);
  const engine::Ref<engine::Button>& buttonOf(ButtonType type) const;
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
