/*
 * Declares the single call that registers the social component types.
 */
#pragma once

namespace game {
void RegisterSocialTypes();
}
