/*
 * Shows a translated line when the processor reports trouble with a save, and hides it after ten
 * seconds of real time. An endsAt_ of zero means that no end is awaited.
 */
#include "game/play/city/trouble_notice.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "engine/ui/label.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

void TroubleNotice::Initialize(ClientTransactionProcessor& processor) {
  troubleSubscription_ = processor.TroubleReported.on(engine::safely(
      [this](SaveTrouble trouble) { showText(T("Dialogs", "SaveTrouble" + std::string(base::nameOf(trouble)))); }));
}

void TroubleNotice::showText(const std::string& text) {
  constexpr double kSeconds = 10;  // enough for a slow reader
  object().find("Toast")->setActive(true);
  object().child<engine::Label>("Toast/Label").setText(text);
  // A new report moves the end on: with one at 100 seconds and another at 104, the text goes at
  // 114.
  endsAt_ = engine::frameTime().realNow + kSeconds;
}

void TroubleNotice::onUpdate() {
  if (endsAt_ == 0 || engine::frameTime().realNow < endsAt_) return;
  endsAt_ = 0;
  object().find("Toast")->setActive(false);
}

}  // namespace game
