/*
 * Makes the social component types known to the engine in one call. The button's view model is
 * registered directly, while the other types are local to their own files and are reached through
 * one function in each.
 */
#include "game/social/social_types.h"

#include "game/social/social_button.h"

namespace game {

// The classes are local to these .cpp files.
void RegisterAppRating();
void RegisterChatRow();
void RegisterContestResults();
void RegisterEmojiHandle();
void RegisterPlayInvitation();
void RegisterPushPrompt();
void RegisterSocialPanel();
void RegisterSupport();
void RegisterVisit();
void RegisterVisitViews();

void RegisterSocialTypes() {
  engine::registerComponent<SocialButtonViewModel>();
  RegisterAppRating();
  RegisterChatRow();
  RegisterContestResults();
  RegisterEmojiHandle();
  RegisterPlayInvitation();
  RegisterPushPrompt();
  RegisterSocialPanel();
  RegisterSupport();
  RegisterVisit();
  RegisterVisitViews();
}

}  // namespace game
