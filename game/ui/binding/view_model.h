// What a screen, a panel, a row or a marker shows. Widgets below it name its members and follow them:
//
//   class Purse : public ViewModelBase {
//    public:
//     int32_t GetCoins() const { return coins_; }
//     void Earn(int32_t coins) { SetProperty(coins_, coins_ + coins, "GetCoins"); }
//   };
//   BINDABLE(Purse, ViewModelBase, GetCoins);
//
// The widget knows nothing else of the model, and the model nothing of its widgets.
#pragma once

#include <span>

#include "base/data/any.h"
#include "base/data/event.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class ViewModelBase : public engine::Component {
 public:
  // Subclasses store the models they show, then call this and `NotifyAllPropertiesChanged`.
  virtual void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {});
  bool IsInitialized() const { return isInitialized_; }
  ViewModelBase* Parent() const { return parent_.get(); }
  engine::Ref<ViewModelBase> ParentRef() const { return parent_; }  // bound as "Parent"

  // Updates the widgets bound to that name, inside the call. If one fails, it is reported and the others still follow.
  // A name that the class does not list is reported, too.
  void NotifyPropertyChanged(std::string_view name);
  void NotifyPropertyChanged(std::string_view name, float delay);  // delay in seconds of game time
  void NotifyPropertiesChanged(std::initializer_list<const char*> names) {
    for (const char* name : names) NotifyPropertyChanged(name);
  }
  void NotifyAllPropertiesChanged();

  base::Event<std::string_view> PropertyChanged;  // for listeners that want every name
  base::Event<> OnDestroyed;
  base::Subscription OnProperty(std::string_view name, std::function<void()> call);

  // Copies the models to the slots if their number and types match. If not, it copies none, returns false, and reports
  // that, unless there are no models at all.
  template <class... T>
  bool ValidateArguments(std::span<const base::Any> models, T&... slots) const {
    size_t index = 0;
    if (models.size() != sizeof...(T) || !(... && (models[index++].as<T>() != nullptr))) {
      if (!models.empty()) reportModels(models, {&base::typeOf<T>()...});
      return false;
    }
    index = 0;
    ((slots = *models[index++].as<T>()), ...);
    return true;
  }

  void onEnabled() override { startPolling(); }
  void onDisabled() override { ++pollingId_; }
  void onDestroyed() override;

 protected:
  template <class T>
  void SetProperty(T& field, std::type_identity_t<T> value, std::string_view name) {
    if (field == value) return;
    field = std::move(value);
    NotifyPropertyChanged(name);
  }

  // For members without change notifications: they are polled, and their widgets told when the value has changed.
  enum class ObserveFrequency : uint8_t { Frame, Second, Minute };  // every 0.1, 0.99 and 60 seconds
  void observe(std::string_view name, ObserveFrequency frequency, bool isAlwaysNew = false);
  void setObserving(bool isObserving);

 private:
  struct Observed {
    std::string name;
    ObserveFrequency frequency;
    bool isAlwaysNew;
    base::Any last;
  };
  struct TextHash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  void report(std::string_view member, std::exception_ptr error) const;
  void reportModels(std::span<const base::Any> models, std::initializer_list<const base::Type*> expectedTypes) const;
  void startPolling();
  static engine::Routine poll(engine::Ref<ViewModelBase> model, int id, ObserveFrequency frequency, double seconds);
  static engine::Routine notifyAfterDelay(engine::Ref<ViewModelBase> model, std::string name, float delay);

  std::unordered_map<std::string, base::Event<>, TextHash, std::equal_to<>> followers_;
  std::vector<Observed> observed_;
  engine::Ref<ViewModelBase> parent_;
  bool isInitialized_ = false, isObserving_ = true;
  int pollingId_ = 0;          // increased to end the routines that poll
  int startedPollingId_ = -1;  // its value when they were last started
};

}  // namespace game

template <>
struct base::Fields<game::ViewModelBase> {
  static constexpr Entry list[] = {prop<&game::ViewModelBase::IsInitialized>("IsInitialized"),
                                   prop<&game::ViewModelBase::ParentRef>("Parent")};
};
