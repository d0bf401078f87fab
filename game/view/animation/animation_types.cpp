/*
 * Hands the animation components and assets to the engine's registration templates in a single
 * function. Components go in as one type list, while data assets are registered one by one.
 */
#include "game/view/animation/animation_types.h"

#include "game/view/animation/accents.h"
#include "game/view/animation/attached.h"
#include "game/view/animation/billboard_video.h"
#include "game/view/animation/draw_order.h"
#include "game/view/animation/effect_chain.h"
#include "game/view/animation/event_helper.h"
#include "game/view/animation/faces_eye.h"
#include "game/view/animation/procedural_motion.h"
#include "game/view/animation/random_start.h"
#include "game/view/animation/shadow_controller.h"
#include "game/view/animation/state_behaviours.h"
#include "game/view/animation/sway.h"

namespace game {

void RegisterAnimationTypes() {
  // These types derive from engine::Component. Of the drawing order classes only the two concrete
  // ones are listed, not their shared base RendererSortingOrderBase. The effects of an EffectChain
  // are missing too, since they are plain shared objects and not components.
  engine::registerComponents<AnimationEventHelper, AnimatorPlayOnceThenHold, AnimatedAlpha, DestroyOnAnimState,
                             EffectChain, SineController, BounceController, LinearController, CoinRotator, ItemShake,
                             SelfDestruct, RandomStartingTransform, AttachRandomPrefab, ShopIconRandomizer,
                             AttachParticle, BillboardVideo, MeshRendererSortingOrder, SkinnedMeshRendererSortingOrder,
                             RenderMeshOnCanvas, AccentPiece, AccentSpawner, FacesEye, ShadowController, Sway>();
  // Types that derive from engine::Asset, such as this one, need registerAsset instead of the
  // component list above.
  engine::registerAsset<AccentAnimCurve>();
  engine::registerAsset<AccentData>();
  engine::registerAsset<AttachPropBehavior>();
  engine::registerAsset<RemovePropBehavior>();
  engine::registerAsset<ChangeMixerSnapshotBehavior>();
  engine::registerAsset<PlaySoundBehavior>();
  engine::registerAsset<SendAnimationEventBehavior>();
  engine::registerAsset<SetIntegerBehavior>();
  engine::registerAsset<RandomIntegerAnimationBehavior>();
  engine::registerAsset<RandomSpeedBehavior>();
  engine::registerAsset<StateTransitionMonitor>();
}

}  // namespace game
