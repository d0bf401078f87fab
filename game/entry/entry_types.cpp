/*
 * Tells the engine about the game's classes, so that templates can name them. RegisterGameTypes is
 * the single way in: it registers the engine's, the device's and the debug types, calls the
 * functions that register classes kept in their own .cpp files, then registers the shared asset
 * types and last the components. The component calls follow the folders of the includes, so a new
 * class goes into the call of its folder. A misspelt class fails to compile, but one left out
 * compiles without complaint and stays unregistered. Run the function before the first template is
 * loaded.
 */
#include "game/entry/entry_types.h"

#include "engine/draw/draw_types.h"
#include "engine/sound/sound_types.h"
#include "engine/ui/widgets/widget_types.h"
#include "game/city/critters/critter.h"
#include "game/city/traffic/route_shapes.h"
#include "game/city/traffic/traffic_settings.h"
#include "game/debug/debug_menu.h"
#include "game/entry/content_screen.h"
#include "game/entry/game_component.h"
#include "game/entry/loading_screen_controller.h"
#include "game/input/input_system.h"
#include "game/input/lets_clicks_pass.h"
#include "game/performance/controllers.h"
#include "game/performance/frame_rate_display.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/view_clearer.h"
#include "game/play/city/city_life.h"
#include "game/play/city/player_city.h"
#include "game/play/city/subdivision_sign.h"
#include "game/play/city/trouble_notice.h"
#include "game/play/critters/actions.h"
#include "game/play/critters/animal.h"
#include "game/play/critters/balloon.h"
#include "game/play/critters/balloon_compass.h"
#include "game/play/critters/gameboard_view_critters.h"
#include "game/play/critters/park_offset.h"
#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/collect_score.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/inspect/building_bubble.h"
#include "game/play/inspect/citizen_card.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/inspect/paint_picker.h"
#include "game/play/markers/building_markers.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/leaving_bubble.h"
#include "game/play/markers/makes_room.h"
#include "game/play/markers/tap_target.h"
#include "game/play/minigame/pachinko.h"
#include "game/play/minigame/parts.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_cursor.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/reward_cells.h"
#include "game/play/quests/tutorial/focus_rect.h"
#include "game/play/quests/tutorial/skip_button.h"
#include "game/play/tools/build_cost.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/build_panel_scrim.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/merge_compass.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/storage_cell.h"
#include "game/play/tools/tool_callouts.h"
#include "game/shell/asset_group.h"
#include "game/shell/build_info.h"
#include "game/social/notifications/native_replies.h"
#include "game/social/social_button.h"
#include "game/social/social_panel.h"
#include "game/social/visit_views.h"
#include "game/ui/binding/binder.h"
#include "game/ui/binding/bound_members.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/binding/palette_binder.h"
#include "game/ui/binding/spawn_binders.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/tween_binders.h"
#include "game/ui/binding/value_binders.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/context/viewport_follower.h"
#include "game/ui/motion/arrival.h"
#include "game/ui/motion/button_shine.h"
#include "game/ui/motion/motions.h"
#include "game/ui/motion/rewrites.h"
#include "game/ui/motion/unfolds.h"
#include "game/ui/pickups/doober.h"
#include "game/ui/pickups/flag_disabler.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/dialog_base.h"
#include "game/ui/screens/screen.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/widgets/adaptive.h"
#include "game/ui/widgets/basic_button.h"
#include "game/ui/widgets/basic_slider.h"
#include "game/ui/widgets/button_groups.h"
#include "game/ui/widgets/cells.h"
#include "game/ui/widgets/city_picture.h"
#include "game/ui/widgets/hiding.h"
#include "game/ui/widgets/model_view.h"
#include "game/ui/widgets/pages.h"
#include "game/ui/widgets/rect_followers.h"
#include "game/ui/widgets/safe_area.h"
#include "game/ui/widgets/sheet_picture.h"
#include "game/ui/widgets/taps.h"
#include "game/ui/widgets/tooltip.h"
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
#include "game/view/audio/game_audio_settings.h"
#include "game/view/audio/triggers.h"
#include "game/view/board/board_look.h"
#include "game/view/board/building_manager.h"
#include "game/view/board/construction_state.h"
#include "game/view/buildings/building_asset.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/camera/gameboard_camera_settings.h"
#include "game/view/colors/color_palette.h"
#include "game/view/colors/color_profile.h"
#include "game/view/colors/ghost_material.h"
#include "game/view/colors/global_shader_manager.h"
#include "game/view/colors/material_mapper.h"
#include "game/view/colors/mesh_painter.h"
#include "game/view/colors/paint_controller.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "game/view/life/car_building_interaction.h"
#include "game/view/life/car_load.h"
#include "game/view/life/mood.h"
#include "game/view/life/mover.h"
#include "game/view/tween/tween.h"
#include "sdk/device/register_types.h"

namespace game {

// Each registers classes that are private to its .cpp file, or whose field table is there.
void RegisterAccountScreens(), RegisterAdvisor(), RegisterAnnouncer(), RegisterAppRating(), RegisterCaptcha(),
    RegisterCelebration(), RegisterChatRow(), RegisterCitizenActionMarker(), RegisterCollectDialog(),
    RegisterCollectMarker(), RegisterComplaintMarker(), RegisterContentScreen(), RegisterContestResults(),
    RegisterDailyButton(), RegisterDailyTasks(), RegisterDataProtection(), RegisterDiagram(), RegisterEmailDialogs(),
    RegisterEmojiHandle(), RegisterForcedDialog(), RegisterForcedInput(), RegisterHudRoot(), RegisterInspectCar(),
    RegisterLoadingCover(), RegisterLocator(), RegisterMinigameConfirm(), RegisterMinigameMarker(),
    RegisterNameDialog(), RegisterNetworkLogin(), RegisterOutOfCurrency(), RegisterPlanningButton(),
    RegisterPlayInvitation(), RegisterPopulationInfo(), RegisterProjectBooks(), RegisterProjectCard(),
    RegisterProjectOffer(), RegisterPushPrompt(), RegisterQuestRadial(), RegisterQuestions(), RegisterScoreTooltip(),
    RegisterSettings(), RegisterSimpleDialog(), RegisterStoreButton(), RegisterSubdivisionPurchase(), RegisterSupport(),
    RegisterTermsOfService(), RegisterToolShake();

// The comma fold makes one registerAsset call for each type, from left to right:
// registerAssets<BoardLook, ColorProfile>() becomes registerAsset<BoardLook>(), then
// registerAsset<ColorProfile>(). An empty list is valid and does nothing. Being static, the
// template is private to this .cpp file.
template <class... T>
static void registerAssets() {
  (engine::registerAsset<T>(), ...);
}

// Keeps no record of having run, so a second call goes through all the registrations again. It
// returns nothing and handles no errors, so an exception from one registration would reach the
// caller with the later ones not done.
void RegisterGameTypes() {
  engine::registerDrawTypes();
  engine::registerSoundTypes();
  engine::registerWidgetTypes();
  sdk::RegisterDeviceTypes();
  RegisterBoundNames();
  // No build switch surrounds this call, so the debug types are registered in each program that
  // calls RegisterGameTypes, not only in those that show the developers' menu.
  RegisterDebugTypes();
  // Each argument binds as a reference to a function, and the comma fold calls them one by one in
  // the order given. A function passed here must be callable without arguments.
  const auto callEach = [](auto&... functions) { (functions(), ...); };
  // A new function of this kind needs two entries: its declaration above and its name here. With
  // the declaration alone the program still builds, but its classes stay unregistered. Calling by
  // name also makes the linker bring in the .cpp file from a static library, which a
  // self-registering object in that file could not ensure by itself.
  callEach(RegisterAccountScreens, RegisterAdvisor, RegisterAnnouncer, RegisterAppRating, RegisterCaptcha,
           RegisterCelebration, RegisterChatRow, RegisterCitizenActionMarker, RegisterCollectDialog,
           RegisterCollectMarker, RegisterComplaintMarker, RegisterContentScreen, RegisterContestResults,
           RegisterDailyButton, RegisterDailyTasks, RegisterDataProtection, RegisterDiagram, RegisterEmailDialogs,
           RegisterEmojiHandle, RegisterForcedDialog, RegisterForcedInput, RegisterHudRoot, RegisterInspectCar,
           RegisterLoadingCover, RegisterLocator, RegisterMinigameConfirm, RegisterMinigameMarker, RegisterNameDialog,
           RegisterNetworkLogin, RegisterOutOfCurrency, RegisterPlanningButton, RegisterPlayInvitation,
           RegisterPopulationInfo, RegisterProjectBooks, RegisterProjectCard, RegisterProjectOffer, RegisterPushPrompt,
           RegisterQuestRadial, RegisterQuestions, RegisterScoreTooltip, RegisterSettings, RegisterSimpleDialog,
           RegisterStoreButton, RegisterSubdivisionPurchase, RegisterSupport, RegisterTermsOfService,
           RegisterToolShake);
  // These are registered as assets, not as components. The critters' actions, the classes ending
  // in Behavior and StateTransitionMonitor belong here too, although their names suggest something
  // that acts in a scene. Several have a near namesake among the components below, such as
  // ConstructionAsset and ConstructionState or ColorProfile and MeshColorProfile, so check which
  // of the two you mean before moving or removing one.
  registerAssets<CritterBrain, RouteShapesAsset, ParkOffset, HopAction, MoveAction, LookAction, IdleAction, ZoopAction,
                 BalloonAction, BuildInfo, AssetGroup, SpriteAtlas, DooberMotionParameters, AccentAnimCurve, AccentData,
                 AttachPropBehavior, RemovePropBehavior, ChangeMixerSnapshotBehavior, PlaySoundBehavior,
                 SendAnimationEventBehavior, SetIntegerBehavior, RandomIntegerAnimationBehavior, RandomSpeedBehavior,
                 StateTransitionMonitor, GameAudioSettings, BoardLook, BuildingAsset, ConstructionAsset,
                 BuildingColorPalette, SingleColorPalette, PairedColorPalette, ColorProfile>();
  // RouteShapesAsset, the other traffic class registered in this function, is in the asset list
  // above.
  engine::registerComponents<TrafficSettings>();
  engine::registerComponents<GameComponent, QDKInit, LoadingScreenController>();
  engine::registerComponents<LetsClicksPass>();
  engine::registerComponents<SceneObjectPlatformController, FrameRateText, ParticlePerformanceController,
                             ComponentPerformanceController, SceneObjectPerformanceController>();
  engine::registerComponents<CityHand, ViewClearer>();
  engine::registerComponents<PlayerCity, TroubleNotice, SubdivisionSign, CityLife>();
  // Only the components of the critters are here. CritterBrain, ParkOffset and the actions from
  // HopAction to BalloonAction are registered as assets above.
  engine::registerComponents<Animal, HotAirBalloon, BalloonCompassViewModel, GameboardViewCritters>();
  engine::registerComponents<HUDTween, HUDPanels, HUDPanel, CoinWalletViewModel, CollectScore>();
  // A panel, its rows and its cells are separate classes, and each needs its own entry: with
  // InspectPaintCell left out, the rest would still compile and register, but templates could not
  // name the cell. RegisterInspectCar, called above, adds its own classes.
  engine::registerComponents<InspectPanelViewModel, InspectCakeViewModel, InspectPaintCell, InspectIconCell,
                             InspectBuildingViewModel, InspectRowViewModel, InspectTooltipViewModel, OverInspectSheet,
                             InspectCitizenViewModel, InspectCitizenActionCell>();
  engine::registerComponents<GuitarPick, LeavingBubble, MakesRoom, ShowsTheWay, BuildingMarkers, TapTarget>();
  // The collision shapes are listed one by one, so a new shape needs an entry beside the plane,
  // the capsule and the sphere. RegisterMinigameConfirm and RegisterMinigameMarker, called above,
  // add their own classes.
  engine::registerComponents<MinigamePachinko, MinigameBall, MinigameCollisionPlane, MinigameCollisionCapsule,
                             MinigameCollisionSphere, MinigameTriggerCylinder, MinigamePachinkoBumper,
                             MinigameFlyoffText, MinigameScore>();
  // QuestHints and QuestHint differ by one letter but are two classes, as are HUDPanels and
  // HUDPanel above. Neither entry is a repeat that could be dropped.
  engine::registerComponents<QuestViewModel, QuestRewardCellItem, QuestRewardCellZone, QuestRewardCellBuilding,
                             FlyingGift, QuestHints, QuestHint>();
  engine::registerComponents<FocusRect, FtueSkipButton>();
  // Despite its name, BuildCostBinder is registered here with the building tools and not in the
  // long list of binders below.
  engine::registerComponents<BuildModeViewModel, BuildToolCell, BuildCostViewModel, BuildCostBinder, BuildTipViewModel,
                             BuildPanelScrim, BuildEnabled, ZoningToolViewModel, CakeToolViewModel,
                             FrostingToolViewModel, MergePanelViewModel, MergingToolViewModel, MergeModeViewModel,
                             MergeCompassViewModel, MergeHandleViewModel, StorageCellViewModel>();
  engine::registerComponents<SocialButtonViewModel, SocialPanelViewModel, ChatPanelViewModel, GamePanelViewModel,
                             ContestPanelViewModel, LoadingScreenViewModel, VisitBarViewModel, VisitPanelViewModel>();
  engine::registerComponents<QorvaneKilnCallbacks>();
  // Not every class named as a binder is listed here. UICountBinder, UIModelBinder, UISheetBinder
  // and BuildCostBinder have their entries in other calls of this function, so search those before
  // adding one, or it will be registered twice.
  engine::registerComponents<
      ViewModelBinder, UIFunctionBinder, UITrackingBinder, UITouchTrackingBinder, UIPrefabSpawnBinder,
      SimplePrefabSpawnBinder, UIDialogSpawnBinder, UILayoutViewModelBinder, UITimedBindQueueBinder, UILabelBinder,
      UILocLabelBinder, UIColorBinder, UIColorPaletteBinder, UIFillBinder, UIWidthBinder, UIHeightBinder,
      UIPositionBinder, UIToggleBinder, UIMaterialBinder, UIAnimationBinder, UITransformBinder, UISpriteBinder,
      UIParticleBinder, UIParticleSizer, UIAlphaBinder, UIRotationBinder, UISliderBinder, UIAnimatorBinder,
      UIStateSwitchBinder, UIAnimatorStateSwitchBinder, UILocKeySwitchBinder>();
  engine::registerComponents<ViewportFollower, FreeRoom>();
  engine::registerComponents<Arrival, Arrives, Swells, ButtonShine, Rewrites, UICountBinder, Unfolds>();
  // DooberMotionParameters is registered as an asset above, while DooberParamContainer and
  // UIDoober are components, so the three cannot share one call.
  engine::registerComponents<DooberParamContainer, UIDoober, FlyoffTextSimple, FlyoffTextLocToken, FlyoffTextVisitor,
                             FlyOffProgressBar, FlagDisabler>();
  // This call covers just the dialog classes that are visible through headers.
  // RegisterEmailDialogs, RegisterNameDialog, RegisterSimpleDialog and others like them bring in
  // their own classes through callEach. DialogSimple here does not replace RegisterSimpleDialog
  // there; both are needed.
  engine::registerComponents<ScreenModel, DialogSimple, DialogTween, DialogScrim>();
  engine::registerComponents<
      BasicButton, BasicDraggableButton, BasicSlider, ButtonDisabler, ButtonDisablerAlways, TabControl,
      ButtonGroupViewModel, ClickableLinkHandler, PointsAhead, SelfDisableOnComplete, DisableChildrenWhenDisabled,
      RectTransformFollower, UIGrid, LetterCells, RectTo3DTransformScaler, RectToFullScreenImage, RectToCameraViewport,
      SameLetters, ModelView, UIModelBinder, UISafeArea, ResolutionToHUD, ResolutionToRect, IPhoneXOverlayController,
      SafeAreaToHudBackgroundRect, Tooltip, TooltipViewModel, TooltipPositioner, TooltipButton, CustomScrollRect,
      UIAspectRatioAdjust, AdaptiveDirectionLayoutGroup, AdaptiveDirectionReorderer, AdaptiveSliderDirection,
      InputBlocker, TapReceiver, TapForwarder, CameraLockScrim, ImageMaterialTextureArray, UISheetBinder, CityMap>();
  // AccentPiece and AccentSpawner are components, while AccentAnimCurve and AccentData are assets
  // and are registered above. The two sorting orders, for MeshRenderer and SkinnedMeshRenderer,
  // are separate classes and need an entry each.
  engine::registerComponents<AnimationEventHelper, AnimatorPlayOnceThenHold, AnimatedAlpha, DestroyOnAnimState,
                             EffectChain, SineController, BounceController, LinearController, CoinRotator, ItemShake,
                             SelfDestruct, RandomStartingTransform, AttachRandomPrefab, ShopIconRandomizer,
                             AttachParticle, BillboardVideo, MeshRendererSortingOrder, SkinnedMeshRendererSortingOrder,
                             RenderMeshOnCanvas, AccentPiece, AccentSpawner, FacesEye, ShadowController, Sway>();
  // GameAudioSettings, PlaySoundBehavior and ChangeMixerSnapshotBehavior are in the asset list.
  // PlaySoundBehavior, PlaySFX and PlaySoundSequence are three different classes, so none of them
  // makes another's entry needless.
  engine::registerComponents<PlaySFX, PlaySoundSequence, TriggerSound, TriggerSoundStop, TriggerChangeSnapshot,
                             AnimationSoundHandler, TapReactionSound>();
  engine::registerComponents<ConstructionState, BuildingManager>();
  // GameboardCameraSettings is a component, as are TrafficSettings and HappinessSettings, but
  // GameAudioSettings is an asset. A name ending in Settings does not tell which list a class
  // needs.
  engine::registerComponents<GameboardCameraSettings, GameboardCameraController>();
  // The palettes and ColorProfile are assets and are registered above; MeshColorProfile,
  // MeshColorId and MeshPainter are components.
  engine::registerComponents<MeshColorProfile, Ground, MeshPainter, MeshColorId, GhostedHouse, MaterialMapPresetList,
                             GlobalShaderManager, PaintController>();
  // Templates may name CarBuildingSuck, CarBuildingToss and CarBuildingDestroy separately, so each
  // has its own entry, and so do Blip and BlipQueue.
  engine::registerComponents<Mover, CarLoad, CarBuildingSuck, CarBuildingToss, CarBuildingDestroy, Bounce, Mood, Blip,
                             BlipQueue, HappinessSettings>();
  engine::registerComponents<QTween>();
}

}  // namespace game
