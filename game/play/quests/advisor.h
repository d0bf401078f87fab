// The people who give quests: with a long text in a scene of their own, or with one line above the city.
#pragma once

#include <string>

#include "game/ui/binding/view_model.h"

namespace game {

class IProtoDatabase;
struct ProtoQuest;

// Text key in the package "Dialogs", for example "Quest005_directive".
std::string QuestKey(const ProtoQuest& quest, std::string_view suffix);
std::string AdvisorPicture(const IProtoDatabase& db, const std::string& advisorId);
std::string AdvisorModelOf(const std::string& picture, bool isGlad);  // the same person as a model

class AdvisorPopViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(const IProtoDatabase& db, const ProtoQuest& quest, std::string param, bool isIntro);
  std::string AdvisorImage() const;
  std::string AdvisorModel() const { return AdvisorModelOf(AdvisorImage(), false); }
  std::string AdvisorName() const;
  std::string Text() const;
  void onEnabled() override;

 private:
  const IProtoDatabase* db_ = nullptr;
  const ProtoQuest* quest_ = nullptr;
  std::string textKey_;
  bool isIntro_ = false;
};

}  // namespace game

BINDABLE(AdvisorPopViewModel, ViewModelBase, AdvisorImage, AdvisorModel, AdvisorName, Text);
