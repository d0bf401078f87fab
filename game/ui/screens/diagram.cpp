/*
 * Shows one of four explaining dialogs, picked by name. `ShowDiagram` turns the name into an enum
 * value and hands it to the view model, whose getters build the page and the text keys from it.
 * The controller fades the city's colours out when the dialog starts and back in when it leaves.
 * The state of that fade belongs to the run and not to one controller, so successive diagrams
 * share it.
 */
#include "game/ui/screens/diagram.h"

#include "base/data/per_run.h"
#include "base/text/text.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/screen.h"
#include "game/ui/screens/scrim.h"

namespace game {

enum class Diagram : int32_t { ROAD_BUILDING, CAR_ECONOMY, MERGING, EP };

}  // namespace game

template <>
struct base::Names<game::Diagram> {
  using D = game::Diagram;
  // These names are more than input for the parser: `MERGING` also gives the page
  // `diagrams/merging` and the key `Diagram_MERGING_title`. Renaming one means renaming its page
  // and texts.
  static constexpr EnumName list[] = {
      {"ROAD_BUILDING", D::ROAD_BUILDING}, {"CAR_ECONOMY", D::CAR_ECONOMY}, {"MERGING", D::MERGING}, {"EP", D::EP}};
};

namespace game {

class DiagramDialogViewModel final : public ScreenModel {
 public:
  Diagram diagram = Diagram::EP;
  Diagram GetState() const { return diagram; }
  std::string GetPage() const { return "diagrams/" + base::lowerInvariant(base::nameOf(diagram)); }
  std::string GetTitle() const { return key("_title"); }
  std::string GetBody() const { return key("_body"); }
  std::string GetCTA() const { return key("_cta"); }
  void CloseDialog() {
    if (const auto screen = Controller.lock()) screen->Close();
  }

 private:
  std::string key(const char* part) const { return "Diagram_" + base::nameOf(diagram) + part; }
};

namespace {
class DiagramController : public ModalController {
 public:
  using ModalController::ModalController;

 protected:
  engine::SceneObject* Root() const override { return UIContext::Instance().DialogRoot.get(); }
  void Initialize(engine::SceneObject&) override { fadeDesaturationTo(1); }
  void WhenDialogLeaves() override { fadeDesaturationTo(0); }
  void Exit() override {
    // An end without a closing phase has to bring the colours back here, or the city would stay
    // pale.
    if (!IsClosing()) fadeDesaturationTo(0);
    ModalController::Exit();
  }

 private:
  static void fadeDesaturationTo(float to) {
    constexpr float kSeconds = 0.3f;
    struct Desaturation {
      Sequence fading;
      float share = 0;
    };
    // Shared so that a new fade replaces the running one and goes on from the share reached: a
    // diagram opened when the last one has faded back to 0.4 starts at 0.4, not at 0.
    static base::PerRun<Desaturation> desaturation;
    const auto& root = UIContext::Instance().DialogRoot;
    if (!root) return;
    desaturation->fading.Reset();
    desaturation->fading.Number(root, desaturation->share, to, kSeconds, Ease::Linear, [](float share) {
      DesaturateCity(DesaturationReason::Diagram, desaturation->share = share);
    });
  }
};
}  // namespace

}  // namespace game

BINDABLE(DiagramDialogViewModel, ScreenModel, GetState, GetPage, GetTitle, GetBody, GetCTA, CloseDialog);

namespace game {

void ShowDiagram(std::string_view name) {
  // An unknown name shows the `EP` diagram.
  const Diagram diagram = base::parseNameIgnoringCase<Diagram>(name).value_or(Diagram::EP);
  ShowScreen<DiagramDialogViewModel, DiagramController>({"DiagramDialog", GameController::HIGH},
                                                        [=](auto& model) { model.diagram = diagram; });
}

bool IsDiagramOnTop() { return dynamic_cast<DiagramController*>(ToDoList::Instance().Controller()) != nullptr; }

void RegisterDiagram() { engine::registerComponent<DiagramDialogViewModel>(); }

}  // namespace game
