/*
 * Shows loading progress and, over it, errors with the buttons that fit them. Callers set a target
 * for the bar, and `onUpdate` moves the shown value towards it frame by frame. An error is turned
 * into a message key, which selects both title and text. Taps leave through `ButtonClicked`, to
 * which the question about a corrupt save also listens for its answer.
 */
#include "game/entry/loading_screen_controller.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/text/markup.h"
#include "game/data/save/newer_save.h"
#include "game/shell/content/dlc_system_coordinator.h"
#include "game/ui/motion/arrival.h"
#include "sdk/localization/qloc.h"

namespace game {

using Type = LoadingScreenController::ButtonType;
using sdk::localization::NamedReplacements;
using sdk::localization::QLoc;

namespace {

constexpr Type kButtons[] = {Type::TryLoadingAnyway, Type::TryDownloadingAFix, Type::TryAgain};

// Switches the widget's whole object, not just the component.
template <class T>
void setShown(const engine::Ref<T>& widget, bool isShown) {
  if (!widget) return;
  if constexpr (std::is_same_v<T, engine::SceneObject>) {
    widget->setActive(isShown);
  } else {
    widget->object().setActive(isShown);
  }
}

void setText(const engine::Ref<engine::Label>& label, const std::string& text) {
  if (label) label->setText(text);
}

// The message's key for an error.
std::string messageFor(const std::exception_ptr& error, bool hasFailedAgain) {
  // Rethrowing reveals the type behind the pointer. A null pointer must not be rethrown, so it
  // goes straight to the general message, as does an `IoError` of a kind not handled below.
  try {
    if (error) std::rethrow_exception(error);
  } catch (const OfflineException&) {
    return "Offline";
  } catch (const OutOfStorageException&) {
    return "OutOfStorage";
  } catch (const NewerSave&) {
    return "NewerSave";
  } catch (const base::IoError& failure) {
    if (failure.kind() == base::IoKind::Denied) return "UnauthorizedAccess";
    if (failure.kind() == base::IoKind::NoSpace) return "OutOfStorage";
  } catch (...) {
  }
  return hasFailedAgain ? "TechnicalDifficulties2" : "TechnicalDifficulties";
}

}  // namespace

void LoadingScreenController::onCreated() {
  for (const Type type : kButtons) {
    const engine::Ref<engine::Button>& button = buttonOf(type);
    if (button) listen(button->clicked, [this, type] { ButtonClicked.raise(type); });
  }
  setText(TryLoadingAnywayText, QLoc::T("Startup", "TryLoadingAnyway"));
  setText(TryDownloadingAFixText, QLoc::T("Startup", "TryDownloadingAFix"));
  setText(TryAgainText, QLoc::T("Startup", "TryAgain"));
  setText(ProgressLabel, "");
  showProgress();
  hideError();
  setShown(ErrorContent, false);
  setShown(BlackBackground, false);
}

// Any type without its own case gets `TryAgainButton`, so a new type needs a case here and an
// entry in `kButtons`, which is also the list that `hideError` goes through.
const engine::Ref<engine::Button>& LoadingScreenController::buttonOf(Type type) const {
  return type == Type::TryLoadingAnyway     ? TryLoadingAnywayButton
         : type == Type::TryDownloadingAFix ? TryDownloadingAFixButton
                                            : TryAgainButton;
}

// The text changes at once, the bar only gets a new target. `progress` runs from 0 to 1, as it
// also serves as an anchor.
void LoadingScreenController::UpdateProgress(const std::string& locKey, float progress,
                                             const NamedReplacements& replacements) {
  setText(ProgressLabel, QLoc::T("Startup", locKey, replacements));
  progress_ = progress;
}

void LoadingScreenController::onUpdate() {
  constexpr float kWholeBarSeconds = 0.5f;
  constexpr double kLongestStepSeconds = 1 / 30.0f;  // while the city is built, a frame may take much longer
  if (shownProgress_ == progress_) return;
  // A full bar takes half a second, and a frame counts for at most 1/30 second, so one step adds
  // no more than about 0.067. At 60 frames per second the way from 0.2 to 0.5 takes about 9
  // frames.
  const auto step = static_cast<float>(std::min(engine::frameTime().delta, kLongestStepSeconds)) / kWholeBarSeconds;
  // `min` lands exactly on the target, so the equality test above can end the movement. A lower
  // target takes effect at once.
  shownProgress_ = std::min(shownProgress_ + step, progress_);
  showProgress();
}

void LoadingScreenController::showProgress() {
  for (const auto& filled : {ProgressBar, Painted}) {
    if (filled) filled->setAmount(shownProgress_);
  }
  if (!Rider) return;
  // Equal anchors move the rider without stretching it; 0.25 puts it a quarter of the way along.
  Rider->setAnchorMin({shownProgress_, 0.5f});
  Rider->setAnchorMax({shownProgress_, 0.5f});
}

void LoadingScreenController::showError(const std::string& messageKey, std::initializer_list<Type> buttons,
                                        const std::string& cause) {
  setShown(ErrorContent, true);
  setShown(BlackBackground, true);
  setText(Title, QLoc::T("Startup", messageKey + "_Title"));
  // The error's text is escaped, as the label would otherwise read parts of it as markup.
  const std::string detail = cause.empty() ? "" : "<br><size=75%>" + engine::escapeMarkup(cause) + "</size>";
  setText(TechnicalDifficulties, QLoc::T("Startup", messageKey) + detail);
  setShown(TechnicalDifficulties, true);
  for (const Type type : buttons) setShown(buttonOf(type), true);
}

void LoadingScreenController::hideError() {
  setShown(TechnicalDifficulties, false);
  for (const Type type : kButtons) setShown(buttonOf(type), false);
}

// Whatever has happened, a new start is what helps. If the message cannot name the cause, the error's own text is shown
// as well, so that the player can report it.
void LoadingScreenController::HandleException(const std::exception_ptr& error, bool hasFailedAgain) {
  const std::string message = messageFor(error, hasFailedAgain);
  // The prefix also matches "TechnicalDifficulties2", so the cause appears on repeated failures
  // too. Without an error there is no text to add.
  const bool isUnknown = error && message.starts_with("TechnicalDifficulties");
  showError(message, {Type::TryAgain}, isUnknown ? base::messageOf(error) : "");
}

// Waits for a tap on one of the two buttons. The subscription belongs to this coroutine and ends
// with it, and `life_` ends the wait if the screen goes first. Afterwards the buttons are hidden,
// but the black background stays until the caller removes it.
base::Task<Type> LoadingScreenController::ShowCorruptProgressMessageAsync() {
  showError("CorruptProgress", {Type::TryAgain, Type::TryLoadingAnyway});
  const base::TaskSource<Type> picked;
  const base::Subscription clickSubscription = ButtonClicked.on([picked](Type type) { picked.tryDone(type); });
  const auto answer = picked.task();
  const Type type = co_await base::within(life_, answer);
  hideError();
  co_return type;
}

void LoadingScreenController::Leave(std::function<void()> hidden) {
  auto* canvas = object().below<engine::Canvas>();
  auto* arrival = object().get<Arrival>();
  // Keeps the buttons from being tapped while the screen fades.
  if (canvas) canvas->object().getOrAdd<engine::OpacityGroup>().takesTouches = false;
  // An `Arrival` takes over the callback and the rest of the exit. Without one, the callback runs
  // at once and the screen is destroyed after it.
  if (arrival) return arrival->Begin(std::move(hidden));
  if (hidden) hidden();
  engine::destroy(object());
}

void LoadingScreenController::DisableBlackBackground() { setShown(BlackBackground, false); }

void LoadingScreenController::DismissError() {
  setShown(ErrorContent, false);
  DisableBlackBackground();
}

}  // namespace game
