// Names of the social side that nothing in the game needs any more.
#pragma once

#include "engine/scene/routine.h"
#include "engine/ui/widgets/text_field.h"
#include "game/social/network/social_picture_cache.h"

namespace game {

// Held a field for the player's name; the name dialogs have their own.
class LocalPlayerNameEditor final : public engine::Component {
 public:
  engine::Ref<engine::TextField> InputField;
};

std::string ToUri(const std::string& path);                            // "file:///…"; an address stays as it is
engine::Routine LoadTexture(JXSocialPictureCache::HandlePtr picture);  // until it is there, or cannot be had

}  // namespace game
