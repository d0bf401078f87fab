// Describes a citizen and lists what the player can ask of them.
#pragma once

#include "game/city/agents/citizen.h"
#include "game/ui/binding/view_model.h"

namespace game {

class InspectScreen;
struct CityRoot;

// View model of the whole card. Before Initialize the property getters fall back to empty text, no
// actions, number 0 and level 1, so a binding can read them early. Db has no such fallback.
class InspectCitizenViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(InspectScreen& screen, const CityRoot& root, std::shared_ptr<Citizen> hero);

  bool HasActions() const { return hero_ && hero_->OffersErrands(); }
  std::string GetName() const;
  std::string GetTypeName() const;
  std::string GetModel() const { return hero_ ? hero_->TemplatePath() : ""; }
  int32_t GetNumber() const { return hero_ ? hero_->Number() : 0; }
  // The stored level starts at zero, the shown one at one.
  int32_t GetLevel() const { return hero_ ? hero_->Data().Level + 1 : 1; }
  std::vector<std::string> GetActions() const { return hero_ ? hero_->Errands() : std::vector<std::string>(); }
  float GetHeight() const {  // of the card
    constexpr float kHeightWithoutRows = 160, kRowHeight = 106;
    // At least one row is counted, so a card without actions keeps room for one: 160 + 106 = 266.
    // Three actions give 160 + 318 = 478.
    return kHeightWithoutRows + kRowHeight * static_cast<float>(std::max<size_t>(GetActions().size(), 1));
  }
  void OnInspectClose();

  // ---- for the rows ----
  const IProtoDatabase& Db() const;
  bool HasBuilding(const ProtoCitizenAction& action) const;  // there is a building for it
  void ExecuteCitizenAction(const ProtoCitizenAction& action);

 private:
  // Weak, so the card doesn't keep a closed screen alive; OnInspectClose does nothing once the
  // screen is gone.
  std::weak_ptr<InspectScreen> screen_;
  const CityRoot* root_ = nullptr;
  std::shared_ptr<Citizen> hero_;
};

// One row of the card. It stores only its action and asks the card for everything about the
// citizen, so the answers follow the citizen's present state.
class InspectCitizenActionCell final : public ViewModelBase {
 public:
  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;

  std::string GetName() const;
  int32_t GetDuration() const { return action_ ? static_cast<int32_t>(action_->Duration) : 0; }
  std::string GetRewardIcon() const;
  int32_t GetRewardAmount() const;
  bool HasBuilding() const { return action_ && card() && card()->HasBuilding(*action_); }
  std::string GetTypeRequirement() const;  // a text key
  bool ShouldShowRequirements() const { return showsRequirements_; }
  void OnButtonPressed();

 private:
  // Null if the parent is missing or of another type, so callers check it before use.
  InspectCitizenViewModel* card() const { return dynamic_cast<InspectCitizenViewModel*>(Parent()); }
  // Points to a record of the database; the row doesn't own it.
  const ProtoCitizenAction* action_ = nullptr;
  // Flipped by a press while no building fits the action.
  bool showsRequirements_ = false;
};

}  // namespace game

BINDABLE(InspectCitizenViewModel, ViewModelBase, HasActions, GetName, GetTypeName, GetModel, GetNumber, GetLevel,
         GetActions, GetHeight, OnInspectClose);
BINDABLE(InspectCitizenActionCell, ViewModelBase, GetName, GetDuration, GetRewardIcon, GetRewardAmount, HasBuilding,
         GetTypeRequirement, ShouldShowRequirements, OnButtonPressed);
