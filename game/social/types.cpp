/*
 * Registers the social component types with the engine, one after the other. Only the button's
 * view model is visible here; the rest stay private to their files, each of which offers a
 * function that has to be declared and called here.
 */
#include "game/social/types.h"

#include "game/social/social_button.h"

namespace game {

// The classes are local to these .cpp files.
void registerAppRating();
void registerChatRow();
void registerContestResults();
void registerEmojiHandle();
void registerNameDialogs();
void registerPlayInvitation();
void registerPushPrompt();
void registerSocialPanel();
void registerSupport();
void registerVisit();
void registerVisitViews();

void RegisterSocialTypes() {
  engine::registerComponent<SocialButtonViewModel>();
  registerAppRating();
  registerChatRow();
  registerContestResults();
  registerEmojiHandle();
  registerNameDialogs();
  registerPlayInvitation();
  registerPushPrompt();
  registerSocialPanel();
  registerSupport();
  registerVisit();
  registerVisitViews();
}

}  // namespace game
