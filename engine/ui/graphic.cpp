/*
 * Keeps what a graphic has painted until something makes it stale. Changes only set a flag; the
 * next request for the drawing paints, applies the effects and raises the version, by which users
 * of the result notice that their copy is old. Below a canvas the graphic adds nothing itself;
 * elsewhere it turns its vertices into meshes for the world.
 */
#include "engine/ui/graphic.h"

#include "engine/scene/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text/glyph_atlas.h"

namespace engine {

struct Graphic::WorldDrawing {
  struct Part {
    Mesh mesh;
    std::shared_ptr<Material> material;
  };
  std::vector<std::unique_ptr<Part>> parts;
  // The version of the graphic from which the meshes were made.
  uint32_t version = 0;
};

// The new number ends a running fade at its next step. The fade itself uses show(), which leaves
// the number alone.
void Graphic::setColor(const Color& color) {
  ++latestFade_;
  show(color);
}

void Graphic::show(const Color& color) {
  // An unset colour differs from every colour, so setting the plain colour explicitly is still
  // stored.
  if (color == color_) return;
  color_ = color;
  repaint();
}

Rect& Graphic::rect() const {
  if (!rect_) rect_ = &object().getOrAdd<Rect>();
  return *rect_;
}

void Graphic::repaint() { isStale_ = true; }

// Effects run in the order of the components, each on the result of the one before.
void Graphic::paintWithEffects() {
  paint(painter_, rect().box());
  for (const auto& component : object().components()) {
    auto* effect = component->active() ? detail::cast<PaintEffect>(*component) : nullptr;
    if (effect && !painter_.empty()) effect->change(painter_);
  }
}

const Painter& Graphic::paintIfStale() {
  if (isStale_ || atlasGeneration_ != GlyphAtlas::shared().generation()) {
    atlasGeneration_ = GlyphAtlas::shared().generation();
    // Counted before painting, so that a difference afterwards means this paint lacked letters.
    const uint32_t missingLetters = GlyphAtlas::shared().missingLetters();
    const bool appears = painter_.empty();
    // Cleared before painting, so that a repaint() called while painting counts for the next
    // frame.
    isStale_ = false;
    painter_.clear();
    if (!guarded(type().name, [&] { paintWithEffects(); }))
      painter_.clear();  // one that fails must not take the others along
    if (missingLetters != GlyphAtlas::shared().missingLetters()) {
      // Tries again next frame.
      isStale_ = true;
      // If letters are missing, new text appears one frame later rather than with gaps; changing text keeps what it
      // has.
      if (appears && !GlyphAtlas::shared().full()) painter_.clear();
    }
    ++version_;
  }
  return painter_;
}

void Graphic::onEnabled() {
  Visible::show();
  // An empty painter makes the next paint count as an appearance.
  painter_.clear();
  repaint();
}
void Graphic::onDisabled() { hide(); }

void Graphic::addTo(Frame& frame) {
  if (object().above<Canvas>()) return;  // then the canvas draws it
  const Painter& painter = paintIfStale();
  // Compared after paintIfStale(), which may have raised the version.
  if (!worldDrawing_ || worldDrawing_->version != version_) {
    worldDrawing_ = std::make_shared<WorldDrawing>();
    worldDrawing_->version = version_;
    for (size_t i = 0; i < painter.parts.size(); ++i) {
      const auto& [texture, first] = painter.parts[i];
      if (first == painter.endOf(i)) continue;
      auto part = std::make_unique<WorldDrawing::Part>();
      assignQuads(part->mesh, {painter.vertices.begin() + static_cast<std::ptrdiff_t>(first),
                               painter.vertices.begin() + static_cast<std::ptrdiff_t>(painter.endOf(i))});
      part->material = interfaceMaterial(texture, material, "Sprite");
      worldDrawing_->parts.push_back(std::move(part));
    }
  }
  for (const auto& part : worldDrawing_->parts) {
    DrawItem item;
    // The item points into the kept drawing, which must therefore live as long as the frame uses
    // it.
    item.mesh = &part->mesh;
    item.material = part->material.get();
    item.world = transform().matrix();
    item.layer = static_cast<uint8_t>(object().layer());
    item.throwsShadow = false;
    frame.items.push_back(item);
  }
}

Routine Graphic::fadeRoutine(Ref<Graphic> graphic, Color from, Color to, float seconds, int number) {
  const double beganAt = frameTime().realNow;
  // The reference is tested every frame, as the graphic may vanish during the fade.
  while (graphic && graphic->latestFade_ == number) {
    const auto share = static_cast<float>((frameTime().realNow - beganAt) / seconds);
    graphic->show(mix(from, to, share));
    if (share >= 1) co_return;
    co_yield NextFrame{};
  }
}

void Graphic::fade(const Color& color, float seconds) {
  // This also keeps the routine from dividing by zero.
  if (seconds <= 0 || !active()) return setColor(color);
  const int number = ++latestFade_;
  // Starts from the present colour, so a fade that replaces another goes on without a jump.
  start(fadeRoutine(this, this->color(), color, seconds, number));
}

}  // namespace engine

// `ownColor` is for copying; it may be empty.
CITY_TABLE_OF(engine, Graphic, prop<&T::color, &T::setColor>("color"), field<&T::color_>("ownColor"),
              field<&T::touchTarget>("touchTarget"));
CITY_TABLE_OF(engine, NonDrawingGraphic);
