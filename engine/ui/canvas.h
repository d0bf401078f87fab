// The root of an interface. One of its units is one unit of the world, with the middle of the screen at 0: its camera
// shows more units on a larger screen, and nothing is ever scaled.
#pragma once

#include <deque>
#include <glm/vec4.hpp>

#include "base/data/field_table.h"
#include "engine/ui/graphic.h"

namespace engine {

class Camera;

class Canvas : public Component, public Visible {
 public:
  static constexpr int kUpdateOrder = UpdateOrder::Entry - 10;  // early, so that others read correct sizes

  int order = 0;                    // canvases with a higher order are on top
  glm::vec2 design{800, 1422.22f};  // the minimum area that is visible; zero: one unit per pixel
  float unitsPerPixel() const;
  Camera* camera() const;  // the first that draws its layer
  static ActiveList<Canvas>& all();

  struct Touched {
    SceneObject* object;
    float distance;  // 0 if the point is inside; otherwise the units to the edge
  };
  // Objects below that take touches and lie under a point of the screen, topmost first; also those that are smaller
  // than a finger and lie just beside the point.
  void findHits(const glm::vec2& screenPoint, std::vector<Touched>& found) const;

  void onCreated() override { fitToScreen(); }
  void onEnabled() override;
  void onUpdate() override { fitToScreen(); }
  void onDisabled() override;
  void addTo(Frame& frame) override;
  bool claimsOthers() const override { return true; }

  // Batches rebuilt for the last frame, for tests and tools.
  int rebuilt() const { return rebuiltCount_; }

 private:
  friend ActiveList<Canvas>;
  int activeIndex_ = -1;

  struct Piece {  // one part of one graphic, as it was drawn
    uint64_t graphic;
    uint32_t version, place, first, end;
    float opacity;
    friend bool operator==(const Piece&, const Piece&) = default;
  };
  struct Batch {
    std::vector<Piece> pieces, nextPieces;
    std::vector<Graphic*> graphics;  // of `nextPieces`
    std::shared_ptr<Texture> texture;
    std::shared_ptr<Material> ownMaterial, material;
    glm::vec4 clip{0};
    Mesh mesh;
    size_t size = 0;
  };
  struct Inherited {  // settings that apply to a subtree
    float opacity = 1;
    glm::vec4 clip{-1e9f, -1e9f, 1e9f, 1e9f};
  };

  void fitToScreen();
  void addTree(SceneObject& object, Inherited inherited, Frame& frame);
  void add(Graphic& graphic, const Inherited& inherited, Frame& frame);
  void addModel(Visible& model, const Inherited& inherited, Frame& frame);
  void finishBatch(Frame& frame);

  std::deque<Batch> batches_;  // reused between frames; a deque, so that the meshes do not move
  std::deque<glm::vec4> clips_;
  size_t usedBatches_ = 0;
  bool isBatchOpen_ = false, lastWasModel_ = false;  // whether a batch, or models, were added last
  int rebuiltCount_ = 0, nextOrder_ = 0;
};

// The camera that shows an object: that of the canvas above it, else the one that draws its layer.
Camera* cameraOf(const SceneObject& object);

// A material for this texture, and for letters. Shared by all callers with the same arguments.
std::shared_ptr<Material> interfaceMaterial(const std::shared_ptr<Texture>& texture,
                                            const std::shared_ptr<Material>& customMaterial,
                                            std::string_view shader = "Interface");
// Gives a mesh rectangles of four vertices each.
void assignQuads(Mesh& mesh, std::vector<Vertex> vertices);

}  // namespace engine

CITY_FIELDS_OF(engine, Canvas);
