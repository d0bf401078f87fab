// One row for each file whose names templates use.
#include "game/social/table.h"

#include "game/social/social_button.h"

// One list serves twice below: ROW(Visit) first becomes the declaration of registerVisit and then
// the call to it. A new row therefore adds both, and the two cannot drift apart.
#define SOCIAL(ROW)   \
  ROW(AppRating)      \
  ROW(PushPrompt)     \
  ROW(Support)        \
  ROW(ChatRow)        \
  ROW(SocialPanel)    \
  ROW(PlayInvitation) \
  ROW(ContestResults) \
  ROW(NameDialogs)    \
  ROW(VisitViews)     \
  ROW(Visit)          \
  ROW(EmojiHandle)

namespace game {

#define ONE(name) void register##name();
SOCIAL(ONE)
#undef ONE

void registerSocialTypes() {
  engine::registerComponent<SocialButtonViewModel>();
#define ONE(name) register##name();
  SOCIAL(ONE)
#undef ONE
}

}  // namespace game
