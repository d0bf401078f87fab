// The views of a visit: whose city it is, how the host is doing, and the loading screen.
#pragma once

#include "game/data/observable/observable.h"
#include "game/ui/binding/view_model.h"
#include "sdk/localization/localizer_token.h"

namespace game {

struct CityRoot;

// Reads the host name and the progress through plain pointers. They keep nothing alive, so both
// observables have to outlive their use here.
class LoadingScreenViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  // This overload would hide the base class's `Initialize`; the using-declaration above keeps both
  // callable.
  void Initialize(const Observable<std::string>& hostName, const Observable<float>& progress);
  sdk::localization::TokenPtr GetHostName() const;
  // Gives 0 while there is no observable, so a binding may ask before `Initialize`. Afterwards
  // each call reads the current value.
  float GetProgress() const { return progress_ ? progress_->Value() : 0; }

 private:
  const Observable<std::string>* hostName_ = nullptr;
  const Observable<float>* progress_ = nullptr;
};

class VisitBarViewModel final : public ViewModelBase {
 public:
  float GlowFrequency = 1;
  void SetHost(int64_t host, const Observable<std::string>& hostName);
  sdk::localization::TokenPtr GetHostName() const;
  std::string GetFigure() const { return figure_; }
  float GetGlow() const { return glow_; }
  void GoHome();
  void onEnabled() override;

 private:
  engine::Routine shine();
  // Null until a host is known, and not owned.
  const Observable<std::string>* hostName_ = nullptr;
  std::string figure_;
  float glow_ = 0;
  // Declared last, so it is destroyed first, while the fields above still exist.
  base::Subscription nameSubscription_;
};

class VisitPanelViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(const CityRoot& root, int64_t host);
  int32_t GetCityScore() const;
  int32_t GetPopulation() const;
  int32_t GetCoinsPerHour() const;
  void onEnabled() override;
  void onDisabled() override;

 private:
  base::Subscriptions subscriptions_;
};

}  // namespace game

// The lists below repeat member names from the classes, so a renamed getter has to be renamed here
// as well.
BINDABLE(LoadingScreenViewModel, ViewModelBase, GetHostName, GetProgress);
BINDABLE(VisitBarViewModel, ViewModelBase, GlowFrequency, GetHostName, GetFigure, GetGlow, GoHome);
BINDABLE(VisitPanelViewModel, ViewModelBase, GetCityScore, GetPopulation, GetCoinsPerHour);
