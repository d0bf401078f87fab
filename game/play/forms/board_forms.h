// The promised API of the board's view: its buildings, colours and materials, pictures of it, cars and citizens.
#pragma once

#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/snapshot.h"
#include "game/city/agents/car.h"
#include "game/city/agents/citizen.h"
#include "game/city/board/gameboard_random.h"
#include "game/city/routing/road_mask.h"
#include "game/data/schedule/timeline.h"
#include "game/play/city/subdivision_sign.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/colors/color_palette.h"
#include "sdk/localization/localizer_token.h"

namespace game::forms {

// ---- materials and colours ----

class SharedMaterialGetter {
 public:
  explicit SharedMaterialGetter(engine::MeshRenderer* renderer) {
    if (renderer) sharedMaterials = renderer->materials();
  }
  std::vector<std::shared_ptr<engine::Material>> sharedMaterials;
  void Dispose() { sharedMaterials.clear(); }
};
// Writes changed materials back on destruction, unless the model is gone.
class SharedMaterialGetterSetter {
 public:
  explicit SharedMaterialGetterSetter(engine::MeshRenderer* renderer) : target_(renderer) {
    if (renderer) sharedMaterials = renderer->materials();
  }
  ~SharedMaterialGetterSetter() { Dispose(); }
  std::vector<std::shared_ptr<engine::Material>> sharedMaterials;
  void Dispose() {
    if (target_) target_->setMaterials(std::move(sharedMaterials));
    target_ = {};
    sharedMaterials.clear();
  }

 private:
  engine::Ref<engine::MeshRenderer> target_;
};

struct ColorPaletteManager {
  struct PaletteDetails {
    engine::Ref<BuildingColorPalette> Palette;
    int32_t SubType = 0;
  };
  const IProtoDatabase& db;
  std::vector<PaletteDetails> GetPalettesForBuilding(ZoneType zone) const;
  engine::Ref<BuildingColorPalette> GetRandomPaletteByType(ZoneType zone, int32_t subType) const {
    return GetPaletteByProtoId(game::GetRandomPaletteByType(db, zone, subType).value_or(""));
  }
  engine::Ref<BuildingColorPalette> GetPaletteByProtoId(std::string_view id) const {
    return game::GetPaletteByProtoId(db, id);
  }
};

inline glm::vec4 Color32ToVector(engine::Color32 color) {  // for shaders
  return glm::vec4(color.r, color.g, color.b, color.a) / 256.0f;
}

// ---- the surroundings of a tile, and unlocked items ----

class TileLayer;

struct GameboardHelper {
  const ITileGetter& tiles;
  const IProtoDatabase& db;
  // On the tile, or up to this many tiles away.
  bool Exists(TileCoordinates coord, int32_t xRange, int32_t zRange, ZoneType zone) const;
  bool ExistsOther(TileCoordinates coord, int32_t xRange, int32_t zRange, ZoneType zone) const;  // except itself
  int32_t GetRoadIndex(TileCoordinates coord) const { return RoadMask(tiles, db, coord); }
  static bool CheckItemUnlocked(std::string_view itemId);

  // Copies what is on a tile into a layer of the caller. Null if it has no model.
  engine::SceneObject* SpawnEmpty(TileLayer& view, GameboardRandom& random, TileCoordinates coord) const;
  engine::SceneObject* SpawnHole(TileLayer& view, GameboardRandom& random, TileCoordinates coord) const;
  engine::SceneObject* SpawnConstruction(TileLayer& view, GameboardRandom& random, TileCoordinates coord,
                                         const TileData& tileData) const;
  engine::SceneObject* SpawnBuilding(TileLayer& view, const GameboardRandom& random, TileCoordinates coord,
                                     const TileData& tileData) const;
  engine::SceneObject* SpawnRoad(TileLayer& view, TileCoordinates coord) const;
  engine::SceneObject* SpawnEmptyLocked(TileLayer& view, TileCoordinates coord) const;  // as the city shows it
};

// ---- a building ----

struct BuildingViewModel {
  engine::SceneObject& building;
  const ProtoBuilding* ownData = nullptr;  // null: that of the building on the board
  engine::SceneObject* CoinAnchor() const { return RoofAnchor(&building); }
  engine::SceneObject* TapAnchor() const { return building.find("TapAnchor"); }
  float InspectYOffset() const;  // height of what the camera keeps in view
  TileCoordinates Tile() const;
  void SetId(std::string_view id);  // shows the data of another building
  const ProtoBuilding& buildingData() const;
  void SetHappiness(int32_t happiness, float delay, bool animate) const;
  void AddBlip(const ProtoCityItem& itemData, int32_t num, std::function<void()> callback) const;
  void OnCritterClaimed() const;
  void OnCitizenMovedIn(int32_t populationAmount) const;
  void OnPointerClicked() const;  // as if it had been tapped
};

struct TempCoinCollectDoober {
  static std::vector<int32_t> GetNumDoobersPerSpawnForDooberAmount(int32_t amount) {
    return game::GetNumDoobersPerSpawnForDooberAmount(amount);
  }
  template <class T>
  static void Fill(std::vector<T>& list, const T& value) {
    std::ranges::fill(list, value);
  }
};

// ---- the sign of land that can be opened ----
struct SubdivisionSign {
  game::SubdivisionSign& sign;
  void StartForGameboard(bool isReady) const;  // land that was open before is not presented as new
  void UpdateState(bool isReady) const;
  void Purchase() const;  // plays its sound and effect once
  void Focus() const;     // moves the camera there
};

// ---- cars and citizens, and how they are shown ----

struct CarViewModel {
  std::shared_ptr<Car> Model;
  std::string GetState() const;
  Car::State GetVisualState() const {  // a tap doesn't change it
    return Model->VisualState() == Car::State::TAPPED ? Car::State::MONEY : Model->VisualState();
  }
  bool CanTap() const;
  float GetSparkleEmissionRate() const;
  std::string GetNameKey() const;
  std::string GetJobKey() const { return Model->CurrentJob().key; }
  sdk::localization::TokenPtr GetJobToBuilding() const;
  sdk::localization::TokenPtr GetJobFromBuilding() const;
  void PopulationBurstReact(float duration) const;  // flashes, and sparkles on the tile below
};
struct CitizenViewModel {
  enum class State : int32_t { WANDERING, WAITING, RUNNING, PICKED };

  std::shared_ptr<Citizen> Model;
  std::string GetState() const { return Model->IsRunning() ? "RUNNING" : "WANDERING"; }
  State GetVisualState() const { return Model->IsRunning() ? State::RUNNING : State::WANDERING; }
  static bool CanTap() { return false; }  // its model takes no taps itself
  std::string GetId() const { return Model->Record().id; }
  int32_t GetNumber() const { return Model->Number(); }
  std::string GetName() const { return Model->Data().Name.value_or(""); }
  std::string GetNameKey() const { return GetId() + "_name"; }
  int32_t GetLevel() const { return Model->Data().Level; }
  const std::vector<std::string>& GetActions() const { return Model->Errands(); }
  bool IsPicked() const { return Model->OffersErrands(); }
  void SetActions(std::vector<std::string> actions) const { Model->SetErrands(std::move(actions)); }
  void Jump() const;
  void ExecuteAction(const ProtoCitizenAction&, int32_t /*tile*/) const {
    SetActions({});
    Jump();
  }
};

// ---- timeline actions ----

struct ITimelineAction {
  virtual ~ITimelineAction() = default;
  virtual void TimelineAction() = 0;
  virtual std::string DebugString() const;  // the name of its class
};
struct Timeline : game::Timeline {
  using game::Timeline::Insert;
  void Insert(float timeFromNow, const std::shared_ptr<ITimelineAction>& action);  // null inserts an empty event
  static ITimelineAction* ActionOf(const TimelineEvent& event);                    // null if it is a plain function
};

// Belongs to a tile and can be cancelled.
class KillableTimelineAction : public ITimelineAction {
 public:
  KillableTimelineAction(game::Timeline& timeline, int32_t coord) : timeline(timeline), coord(coord) {}
  void TimelineAction() override {
    if (!killed) Run();
  }
  virtual void Run() = 0;
  virtual void Kill() { killed = true; }
  virtual std::string DebugDetails() const { return ""; }
  std::string DebugString() const override;

 protected:
  game::Timeline& timeline;
  const int32_t coord;
  bool killed = false;
};

struct EmptyAction final : ITimelineAction {
  void TimelineAction() override {}
};
class GenericTimelineAction final : public ITimelineAction {
 public:
  explicit GenericTimelineAction(std::function<void()> action) : action_(std::move(action)) {}
  void TimelineAction() override { action_(); }
  static void Schedule(Timeline& timeline, std::function<void()> action, float delay) {
    if (action) timeline.Insert(delay, std::make_shared<GenericTimelineAction>(std::move(action)));
  }

 private:
  const std::function<void()> action_;
};
class ArriveTarget final : public ITimelineAction {
 public:
  explicit ArriveTarget(std::function<void()> callback) : callback_(std::move(callback)) {}
  void TimelineAction() override {
    if (const auto once = std::exchange(callback_, {})) once();
  }
  static void Schedule(Timeline& timeline, std::function<void()> callback, float time) {
    timeline.Insert(time, std::make_shared<ArriveTarget>(std::move(callback)));
  }
  template <class City>  // the city is ignored
  static void Schedule(Timeline& timeline, const City&, std::function<void()> callback, float time) {
    Schedule(timeline, std::move(callback), time);
  }

 private:
  std::function<void()> callback_;
};

// ---- pictures of the city ----

struct ViewportFollower {
  static engine::Camera* FindCamera(const engine::SceneObject& object);  // the interface's, if that draws the object
};

struct RenderTextureUtils {
  static constexpr const char* DefaultRenderTextureCameraName = "RenderTextureCamera";
  static std::shared_ptr<engine::Texture> CreateRenderTexture(const engine::Camera& camera) {
    return engine::takePicture(camera);
  }
  static void ScaleQuadToScreenSize(const engine::Camera& camera, engine::Transform& quad);
  // Always gives the same picture: the systems as they are after `seconds`.
  static void RestartParticleSystems(const engine::SceneObject& object, float seconds);
  static engine::SceneObject* FindByName(engine::SceneObject& object, std::string_view name);
};

struct VignetteFactory {  // does nothing; its effect no longer exists
  static void CreateAvatarVignette(engine::SceneObject&, std::span<const uint8_t>) {}
  static void SetLayerAndMask(engine::SceneObject&, int) {}
};
struct JXUIFollowTarget {
  static inline engine::Ref<engine::Camera> _MainCamera;
};

}  // namespace game::forms
