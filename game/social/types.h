/*
 * Declares the entry point that registers the social component types.
 */
#pragma once

namespace game {
void registerSocialTypes();
}
