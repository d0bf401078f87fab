#include "game/play/forms/city_forms.h"

#include "engine/draw/models_below.h"
#include "game/city/agents/citizen.h"

namespace game::forms {

base::OptText GameboardModel::GetGhostTile(int32_t tile) const {
  if (!board_.GhostTileList) return std::nullopt;
  const auto offered = board_.GhostTileList();
  const std::string* building = offered.find(tile);
  return building ? base::OptText(*building) : std::nullopt;
}

void LandSubdivisionSystem::ToggleInspectVisual(engine::SceneObject* land, bool turnOn) {
  const auto* ground = land ? land->get<Ground>() : nullptr;
  if (!ground || !ground->GroundRenderer) return;
  engine::MeshRenderer& paper = *ground->GroundRenderer;
  MaterialMapper& looks = MaterialMapper::Instance();
  auto materials = paper.materials();
  for (auto& material : materials)
    material = turnOn ? looks.RemapMaterial(material, MaterialMapType::SUBDIVISION_BORDER)
                      : looks.RestoreMaterial(material, MaterialMapType::SUBDIVISION_BORDER);
  paper.setMaterials(std::move(materials));
  setValue(paper.object(), "_GridFade", turnOn ? 1.0f : 0.0f);
}

const RoutingCoord* RoutingSystem::FindRoute(int32_t start, int32_t stop) const {
  const RouteMapPtr routes = ways.FindAllRoutes(start);  // which the system keeps, too
  return routes ? routes->find(stop) : nullptr;
}

bool CitySimFast::TryGetJobData(int32_t workerSource, JobData& jobData) const {
  const JobData* known = rates.GetJobData(workerSource);
  jobData = known ? *known : JobData();
  return known;
}

void RouteBuilder::Initialize(game::CitySim& sim, int32_t coord) {
  sim_ = &sim;
  home_ = coord;
  waypoints_.clear();
}

void RouteBuilder::FinalizeCar(Car::Purpose state, RoutingType type, float pauseSeconds) {
  sim_->BuildTrip({home_, waypoints_, type, pauseSeconds}, life_,
                  [&sim = *sim_, state](Route route) { sim.SendCar(state, std::move(route)); });
}

void RouteBuilder::FinalizeCitizen(std::shared_ptr<const CitizenData> citizen, RoutingType type, float pauseSeconds,
                                   int32_t indexHint) {
  sim_->BuildTrip({home_, waypoints_, type, pauseSeconds}, life_,
                  [&sim = *sim_, citizen = std::move(citizen), indexHint](Route route) {
                    sim.Earnings.Grant({route.data.front().index}, "CitizenSent", 1);
                    Citizen::Make(sim, citizen, std::move(route), indexHint);
                  });
}

}  // namespace game::forms
