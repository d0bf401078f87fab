/*
 * Turns a Frame into OpenGL calls. Device::draw first plans all views into shared lists of batches
 * and instances, sends the instances to one of three buffers in turn, then draws view by view:
 * shadow map if needed, solid batches, sky, transparent batches. Views and batches refer to the
 * lists by index, so the lists must stay unchanged until the last view is drawn. The finished
 * picture stays in a surface of its own, from which show and picture copy.
 */
#include "engine/draw/gl/device.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <cstring>
#include <glm/matrix.hpp>

#include "engine/draw/gl/graphics_memory.h"
#include "engine/draw/gl/program.h"
#include "engine/draw/shadow_area.h"

namespace engine::gl {

namespace {

const PropertyId kViewProjection = propertyId("_ViewProjection"), kViewBack = propertyId("_ViewBack"),
                 kEye = propertyId("_Eye"), kTime = propertyId("_Time"), kShadowMatrix = propertyId("_ShadowMatrix"),
                 kShadowTexel = propertyId("_ShadowTexel"), kShadowMap = propertyId("_ShadowMap"),
                 kLightDir = propertyId("_LightDir");

// Instances of a frame, three buffers in turn so that none is written while the last frame still reads it.
// Only what differs from the buffer's last content is sent: an unchanged city costs nothing.
struct InstanceBuffer {
  GLuint buffer = 0;
  std::vector<Instance> content;

  size_t send(const std::vector<Instance>& instances) {
    // Comparing blocks of 16 keeps the number of uploads low; one changed instance sends its whole
    // block.
    constexpr size_t kInstancesPerCheck = 16;
    if (!buffer) glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    if (instances.size() > content.size()) {
      // The copy is made as large as the buffer, spare room included, so that later frames can
      // compare any index below its size. 1000 instances make room for 1250, and the next growth
      // comes only beyond that.
      content = instances;
      content.resize(std::max<size_t>(256, instances.size() * 5 / 4));
      glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(content.size() * sizeof(Instance)), content.data(),
                   GL_DYNAMIC_DRAW);
      return instances.size() * sizeof(Instance);
    }
    size_t sentBytes = 0;
    for (size_t i = 0; i < instances.size();) {
      const auto differs = [&](size_t index) {
        const size_t count = std::min(kInstancesPerCheck, instances.size() - index);
        return std::memcmp(&instances[index], &content[index], count * sizeof(Instance)) != 0;
      };
      // Neighbouring blocks that differ are joined into one upload. With 40 instances and a change
      // at 20, block 0 to 15 is skipped, 16 to 31 is sent, and the last 8 are found equal.
      size_t end = i;
      while (end < instances.size() && differs(end)) end = std::min(end + kInstancesPerCheck, instances.size());
      if (end == i) {
        i += kInstancesPerCheck;
        continue;
      }
      // The copy is updated first because the upload reads from it, and the next turn of this
      // buffer compares against it.
      std::copy(instances.begin() + i, instances.begin() + end, content.begin() + i);
      glBufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(i * sizeof(Instance)),
                      static_cast<GLsizeiptr>((end - i) * sizeof(Instance)), &content[i]);
      sentBytes += (end - i) * sizeof(Instance);
      i = end;
    }
    return sentBytes;
  }
};

void setState(const Shader& shader, bool isOverlayModel = false, bool isSolid = false) {
  const auto flag = [](GLenum capability, bool on) {
    if (on) {
      glEnable(capability);
    } else {
      glDisable(capability);
    }
  };
  // Models placed among the interface need the depth test to hide their own far sides, even if
  // their shader does without it.
  flag(GL_DEPTH_TEST, shader.depthTest || isOverlayModel);
  glDepthMask(shader.depthWrite);
  flag(GL_CULL_FACE, !shader.bothSides);
  // The solid part of a mesh is drawn without blending even when its shader blends.
  flag(GL_BLEND, shader.blend != Blend::Solid && !isSolid);
  // Colour and alpha are blended apart: adding and multiplying leave the alpha of the picture as
  // it was, while ordinary blending builds it up with each layer.
  if (shader.blend == Blend::Added)
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
  else if (shader.blend == Blend::Multiplied)
    glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_ZERO, GL_ONE);
  else
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

// The kind of a flat interface rectangle: 1 to 5 as the painter numbers them, 0 for a picture.
int shapeOf(const Mesh& mesh, uint32_t index) {
  // The number is carried in the normal of the triangle's first vertex; the other two are not
  // looked at.
  const int shape = mesh.vertices()[mesh.indices()[index]].normal.y;
  return shape >= 1 && shape <= 5 ? shape : 0;
}

// Without a graphics chip the processor works out every pixel.
bool drawnByProcessor() {
  const std::string name = graphicsFacts().name;
  return std::ranges::any_of(std::initializer_list<const char*>{"llvmpipe", "softpipe", "SwiftShader"},
                             [&](const char* driver) { return name.find(driver) != std::string::npos; });
}

}  // namespace

// All that lasts from frame to frame, together with the lists that plan refills. OpenGL names in
// here belong to the context that was current when they were made.
struct Device::Inner {
  // One view with its ranges in `batches`. It points into the frame, so it is valid only during
  // the draw call that made it.
  struct PlannedView {
    const View* view;
    glm::mat4 matrix, shadow{1};
    size_t first = 0, end = 0;  // batches of the picture
    size_t shadowFirst = 0, shadowEnd = 0;
  };

  Programs programs;
  GraphicsMemory memory;
  RenderQueue queue;
  InstanceBuffer buffers[3];
  int bufferIndex = 0;
  std::vector<Batch> batches;
  std::vector<Instance> instances;
  std::vector<PlannedView> plans;
  GLuint shadowBuffer = 0, shadowTexture = 0;
  int shadowSize = 0;
  ShadowArea shadowArea;
  // Sum of what the shadow map holds now; it counts only while shadowBuffer is not 0.
  uint64_t shownShadowHash = 0;
  Surface* screen = nullptr;
  DrawCost cost;
  bool usesProgramPerShape = false;  // a separate program for each kind of flat rectangle

  void plan(const Frame& frame);
  void drawBatches(const Frame& frame, const ValueBlock& viewValues, size_t first, size_t end, Target target);
  void makeShadowMap(int size);
  void drawShadows(const Frame& frame, const PlannedView& plan);
  uint64_t shadowHash(const PlannedView& plan) const;
  void drawView(const Frame& frame, const PlannedView& plan, Surface& surface);
  void drawSky(const Frame& frame, const ValueBlock& viewValues, const Material& sky);
  void drawLastFrame(const Surface& surface);
  void drawFullScreenQuad();
  void bind(int unit, PropertyId id, const Texture* texture);
  void drawTriangles(const Batch& batch, uint32_t from, uint32_t size);
  void forget();
};

// Fills the lists for the whole frame before anything is drawn, so that the instances can be sent
// in one go.
void Device::Inner::plan(const Frame& frame) {
  batches.clear();
  instances.clear();
  plans.clear();
  // It must stay at index 0, which is where drawFullScreenQuad looks for its instance.
  instances.push_back({.rows = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}});  // for the sky
  const float* sun = frame.globals.find(kLightDir, ValueKind::Vector);
  for (const View& view : frame.views) {
    PlannedView planned{&view, view.projection * view.view};
    planned.first = batches.size();
    queue.plan(frame.items, view, planned.matrix, RenderQueue::Purpose::Picture, batches, instances);
    // The shadow batches follow directly after those of the picture. Without a sun or a shadow
    // distance their range stays empty, and drawView then leaves the shadows out.
    planned.end = planned.shadowFirst = batches.size();
    if (view.shadowDistance > 0 && sun) {
      shadowArea.follow(view, glm::vec3(sun[0], sun[1], sun[2]));
      // Copied at once, because the next view with shadows moves the same shadowArea.
      planned.shadow = shadowArea.matrix();
      queue.plan(frame.items, shadowArea.view(), planned.shadow, RenderQueue::Purpose::Shadows, batches, instances);
    }
    planned.shadowEnd = batches.size();
    plans.push_back(planned);
  }
  // Sorting after planning is harmless, as each plan carries its own ranges. Views of equal depth
  // keep the order in which they were added.
  std::stable_sort(plans.begin(), plans.end(), [](const PlannedView& a, const PlannedView& b) {
    // Textures that other views may show are drawn first.
    const bool aIsTexture = a.view->target != nullptr, bIsTexture = b.view->target != nullptr;
    return aIsTexture != bIsTexture ? aIsTexture : a.view->depth < b.view->depth;
  });
}

void Device::Inner::bind(int unit, PropertyId id, const Texture* texture) {
  // The shadow map is made here and not by GraphicsMemory, so its id is caught before the texture
  // is looked up.
  if (id == kShadowMap) {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, shadowTexture);
    return;
  }
  memory.bindTexture(unit, texture);
}

void Device::Inner::drawTriangles(const Batch& batch, uint32_t from, uint32_t size) {
  // The offset is in bytes, 4 for each index. OpenGL ES 3.0 has no draw call that takes a first
  // instance, so bindMesh has been given it beforehand.
  glDrawElementsInstanced(GL_TRIANGLES, static_cast<GLsizei>(size), GL_UNSIGNED_INT,
                          reinterpret_cast<const void*>(size_t{from} * 4), static_cast<GLsizei>(batch.instanceCount));
  ++cost.calls;
}

// Draws a range of batches for the picture or the shadow map, and changes program and state only
// when something they depend on has changed.
void Device::Inner::drawBatches(const Frame& frame, const ValueBlock& viewValues, size_t first, size_t end,
                                Target target) {
  const bool isShadowMap = target == Target::ShadowMap;
  const GLuint buffer = buffers[bufferIndex].buffer;
  const Material* lastMaterial = nullptr;
  const DrawItem* lastWithOwnValues = nullptr;
  const auto use = [&](const DrawItem& item, int shape) {
    const Shader& shader = item.material->shader();
    // Every material throws its shadow with the same plain program.
    Program* program =
        programs.get(isShadowMap ? "Model" : shader.name, isShadowMap ? 0 : item.material->variants(), target, shape);
    if (!program) return false;
    program->use();
    // A batch may hold many objects: per-object values apply only if the shader draws objects singly.
    const ValueBlock* blocks[] = {shader.single ? item.slotValues : nullptr,
                                  shader.single ? item.rendererValues : nullptr, &item.material->values, &viewValues,
                                  &frame.globals};
    program->apply(blocks, [this](int unit, PropertyId id, const Texture* texture) { bind(unit, id, texture); });
    return true;
  };
  for (size_t i = first; i < end; ++i) {
    const Batch& batch = batches[i];
    const DrawItem& item = *batch.item;
    const Shader& shader = item.material->shader();
    if (batch.clearDepth) {
      // Clearing obeys the depth mask, so it is opened first. It is then set back to what the
      // shader wants, because the state below is not set again if the material stays the same.
      glDepthMask(GL_TRUE);
      glClear(GL_DEPTH_BUFFER_BIT);
      glDepthMask(shader.depthWrite);
    }
    // Copies of one mesh overlap as a whole, so only a single one can be drawn kind by kind.
    const bool drawsByShape = usesProgramPerShape && shader.pass == Pass::Overlay && batch.instanceCount == 1;
    const bool hasOwnValues = shader.single && (item.rendererValues || item.slotValues);
    // Values of a single object must not leak into the next one, so a batch with its own values
    // forces a new setup both for itself and for its successor. On the first batch lastMaterial is
    // null, which ends the test before batches[i - 1] is read.
    if (item.material != lastMaterial ||
        (!isShadowMap && (hasOwnValues || lastWithOwnValues || batch.solid != batches[i - 1].solid))) {
      // Null makes the next batch set itself up again: after drawing by shape the program in use
      // is that of the last shape, and after a failure there is none for this material.
      lastMaterial = drawsByShape || !use(item, kAnyShape) ? nullptr : item.material;
      if (!drawsByShape && !lastMaterial) continue;
      // For the shadow map, drawShadows has set one state for the whole pass.
      if (!isShadowMap) setState(shader, item.material->variants() & kInterfaceVariant, batch.solid);
      lastWithOwnValues = hasOwnValues ? &item : nullptr;
    }
    memory.bindMesh(*item.mesh, buffer, batch.firstInstance);
    (isShadowMap ? cost.shadowTriangles : cost.triangles) +=
        static_cast<int>(batch.indexCount / 3 * batch.instanceCount);
    if (!drawsByShape) {
      drawTriangles(batch, batch.firstIndex, batch.indexCount);
      continue;
    }
    // Each run of triangles of one shape becomes one call, in their given order, so that later
    // rectangles still cover earlier ones. Two rectangles of shape 1 followed by one of shape 2
    // take two calls, of 12 and 6 indices.
    for (uint32_t from = batch.firstIndex, until = from + batch.indexCount; from < until;) {
      const int shape = shapeOf(*item.mesh, from);
      uint32_t next = from + 3;
      while (next < until && shapeOf(*item.mesh, next) == shape) next += 3;
      if (use(item, shape)) drawTriangles(batch, from, next - from);
      from = next;
    }
  }
}

// Two frames with the same hash have the same shadows: an unchanged city's shadow map is not redrawn.
uint64_t Device::Inner::shadowHash(const PlannedView& plan) const {
  uint64_t sum = 14695981039346656037ull;
  const auto add = [&sum](const void* data, size_t size) {
    // Takes whole words of 8 bytes; the matrix, for example, is 64 bytes and gives eight.
    for (size_t offset = 0; offset + 8 <= size; offset += 8) {
      uint64_t word;
      std::memcpy(&word, static_cast<const char*>(data) + offset, 8);
      sum = (sum ^ word) * 1099511628211ull;
      // Multiplying carries a change only towards the higher bits; this brings it back down, so
      // that later words mix with it.
      sum ^= sum >> 29;
    }
  };
  add(&plan.shadow, sizeof plan.shadow);
  for (size_t i = plan.shadowFirst; i < plan.shadowEnd; ++i) {
    const Batch& batch = batches[i];
    // The version stands for the content of the mesh, so a changed mesh changes the sum without
    // its vertices being read. Part and form share a word: part 3 in its far form gives 7.
    const uint64_t what[] = {batch.item->mesh->id(), batch.item->mesh->version(),
                             uint64_t{batch.item->part} << 1 | batch.far};
    add(what, sizeof what);
    for (uint32_t index = batch.firstInstance; index < batch.firstInstance + batch.instanceCount; ++index)
      add(instances[index].rows, sizeof instances[index].rows);
  }
  return sum;
}

// The storage of a texture made by glTexStorage2D cannot change its size, so another size means a
// new texture and framebuffer.
void Device::Inner::makeShadowMap(int size) {
  if (shadowBuffer) {
    glDeleteFramebuffers(1, &shadowBuffer);
    glDeleteTextures(1, &shadowTexture);
  }
  shadowSize = size;
  glActiveTexture(GL_TEXTURE0);
  glGenTextures(1, &shadowTexture);
  glBindTexture(GL_TEXTURE_2D, shadowTexture);
  glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, size, size);
  for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
    glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
  for (const GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
    glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
  // Reading the map in a shader then gives the result of a depth comparison instead of a depth,
  // and the linear filter can soften the edge between lit and shaded.
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
  glGenFramebuffers(1, &shadowBuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, shadowBuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, shadowTexture, 0);
  // There is no colour attachment, only depth, so colour output is switched off.
  const GLenum none = GL_NONE;
  glDrawBuffers(1, &none);
}

void Device::Inner::drawShadows(const Frame& frame, const PlannedView& plan) {
  const int size = plan.view->shadowSize;
  const uint64_t sum = shadowHash(plan);
  // All views share one map, so two views with different shadows redraw it in turn. Size is
  // checked apart because the sum leaves it out, and shadowBuffer because after a lost context an
  // equal sum says nothing.
  if (shadowBuffer && shadowSize == size && shownShadowHash == sum) return;
  shownShadowHash = sum;
  if (!shadowBuffer || shadowSize != size) makeShadowMap(size);
  glBindFramebuffer(GL_FRAMEBUFFER, shadowBuffer);
  glViewport(0, 0, size, size);
  // A scissor left on would also limit the clearing.
  glDisable(GL_SCISSOR_TEST);
  glEnable(GL_DEPTH_TEST);
  glDepthMask(GL_TRUE);
  glDisable(GL_BLEND);
  glDisable(GL_CULL_FACE);
  glClear(GL_DEPTH_BUFFER_BIT);
  // Pushes the stored depths a little away from the light, more on steep slopes, so that lit
  // surfaces do not shade themselves through rounding. It has to be off again before the picture
  // is drawn.
  glEnable(GL_POLYGON_OFFSET_FILL);
  glPolygonOffset(3.0f, 6.0f);
  ValueBlock values;
  values.set(kViewProjection, plan.shadow);
  drawBatches(frame, values, plan.shadowFirst, plan.shadowEnd, Target::ShadowMap);
  glDisable(GL_POLYGON_OFFSET_FILL);
}

void Device::Inner::drawSky(const Frame& frame, const ValueBlock& viewValues, const Material& sky) {
  Program* program = programs.get(sky.shader().name, 0, Target::Picture);
  if (!program) return;
  program->use();
  const ValueBlock* blocks[] = {&sky.values, &viewValues, &frame.globals};
  program->apply(blocks, [this](int unit, PropertyId id, const Texture* texture) { bind(unit, id, texture); });
  setState(sky.shader());
  drawFullScreenQuad();
}

void Device::Inner::drawFullScreenQuad() {
  // Instance 0 is the identity that plan puts first.
  memory.bindMesh(*quadMesh(), buffers[bufferIndex].buffer, 0);
  glDrawElementsInstanced(GL_TRIANGLES, 6, GL_UNSIGNED_INT, nullptr, 1);
  ++cost.calls;
}

// Puts the finished picture back into the draw buffer when its samples are gone and a view will
// cover only part of it. The caller must have bound that buffer.
void Device::Inner::drawLastFrame(const Surface& surface) {
  Program* program = programs.get("Backdrop", 0, Target::Picture);
  if (!program) return;
  program->use();
  // Whatever texture the program asks for, it gets the picture of this surface.
  program->apply({}, [&](int unit, PropertyId, const Texture*) {
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, surface.texture);
  });
  glViewport(0, 0, surface.width, surface.height);
  for (const GLenum capability : {GL_SCISSOR_TEST, GL_DEPTH_TEST, GL_CULL_FACE, GL_BLEND}) glDisable(capability);
  drawFullScreenQuad();
}

// Draws one view into its rectangle of the surface. The shadow map comes first, since it binds a
// framebuffer and viewport of its own that are replaced further down.
void Device::Inner::drawView(const Frame& frame, const PlannedView& plan, Surface& surface) {
  const View& view = *plan.view;
  ValueBlock values;
  const glm::mat4 toWorld = glm::inverse(view.view);
  const bool isParallel = view.projection[3][3] != 0;  // without perspective, the view direction is the same everywhere
  // The last component tells the two apart: 0 for a direction, 1 for a position. A camera looks
  // along its negative z axis, hence the minus.
  values.set(kEye, isParallel ? glm::vec4(-glm::vec3(toWorld[2]), 0) : glm::vec4(view.eye, 1));
  values.set(kViewProjection, plan.matrix);
  values.set(kViewBack, glm::inverse(plan.matrix));
  values.set(kTime, frame.time);
  if (plan.shadowEnd > plan.shadowFirst) {
    drawShadows(frame, plan);
    const float texel = 1.0f / static_cast<float>(view.shadowSize);
    // Size of a shadow texel in the world. The row's length is clip units per world unit, and the
    // map is 2 clip units wide: for 2048 texels over 100 world units it is 0.02, which gives 2 /
    // 2048 / 0.02, about 0.049.
    const float world = 2.0f * texel / glm::length(glm::vec3(plan.shadow[0][0], plan.shadow[1][0], plan.shadow[2][0]));
    values.set(kShadowMatrix, plan.shadow);
    values.set(kShadowTexel, glm::vec4(texel, 1, world * 2.2f, 0));
  }

  // The part is given in fractions of the surface, counted from the lower left corner, and cut to
  // whole pixels.
  const int left = static_cast<int>(view.part.x * surface.width),
            bottom = static_cast<int>(view.part.y * surface.height);
  const int width = static_cast<int>(view.part.z * surface.width),
            height = static_cast<int>(view.part.w * surface.height);
  glBindFramebuffer(GL_FRAMEBUFFER, surface.drawBuffer);
  const bool coversAll = (view.clear == View::Clear::Color || view.sky) && view.part == glm::vec4(0, 0, 1, 1);
  // The flag is reset even when nothing is restored, so only the first view to reach the surface
  // after its samples went can pay for this.
  if (std::exchange(surface.areSamplesGone, false) && !coversAll) drawLastFrame(surface);
  glViewport(left, bottom, width, height);
  // The viewport does not limit glClear, the scissor does; without it, clearing one view would
  // wipe the others.
  glEnable(GL_SCISSOR_TEST);
  glScissor(left, bottom, width, height);
  // An earlier batch may have left the mask closed, and the depth would then not be cleared.
  glDepthMask(GL_TRUE);
  if (view.clear != View::Clear::Nothing) {
    glClearColor(view.background.r, view.background.g, view.background.b, view.background.a);
    glClear(GL_DEPTH_BUFFER_BIT | (view.clear == View::Clear::Color ? GL_COLOR_BUFFER_BIT : 0));
  }
  // The leading solid batches go before the sky and everything from the first other batch on goes
  // after it, so that transparent things blend with the sky behind them.
  size_t solid = plan.first;
  while (solid < plan.end && batches[solid].solid) ++solid;
  drawBatches(frame, values, plan.first, solid, Target::Picture);
  if (view.sky) drawSky(frame, values, *view.sky);  // where nothing solid hides it
  drawBatches(frame, values, solid, plan.end, Target::Picture);
  glDisable(GL_SCISSOR_TEST);
}

// The names died with their context, so they are dropped and not deleted: in the new context the
// same numbers could belong to something else. Emptying the instance copies makes the next send
// allocate its buffers again.
void Device::Inner::forget() {
  programs.forget();
  memory.forget();
  for (InstanceBuffer& buffer : buffers) buffer = {};
  shadowBuffer = 0;
  screen = nullptr;
}

Device::Device() : inner_(std::make_unique<Inner>()) { useProgramPerShape(drawnByProcessor()); }

// The context must be current here. Instance buffers that were never used have the name 0, which
// glDeleteBuffers ignores.
Device::~Device() {
  inner_->memory.free();
  for (InstanceBuffer& buffer : inner_->buffers) glDeleteBuffers(1, &buffer.buffer);
  if (inner_->shadowBuffer) {
    glDeleteFramebuffers(1, &inner_->shadowBuffer);
    glDeleteTextures(1, &inner_->shadowTexture);
  }
}

DrawCost Device::draw(const Frame& frame, int width, int height) {
  Inner& inner = *inner_;
  inner.cost = {};
  inner.memory.nextFrame();
  inner.plan(frame);
  inner.bufferIndex = (inner.bufferIndex + 1) % 3;
  // Has to happen before the first view, as all of them draw from this buffer.
  const size_t sentBytes = inner.buffers[inner.bufferIndex].send(inner.instances);
  glFrontFace(GL_CW);
  // Id 0 stands for the screen's picture; show and picture look it up by the same id.
  inner.screen = &inner.memory.surface(0, width, height);
  for (const Inner::PlannedView& plan : inner.plans) {
    const Texture* target = plan.view->target.get();
    Surface& surface = target ? inner.memory.surface(target->id(), target->width(), target->height()) : *inner.screen;
    inner.drawView(frame, plan, surface);
    // Resolved right away, so that a later view can show the finished texture.
    if (target) surface.resolveSamples();
  }
  // The screen is resolved once, after all views, because show and picture read its plain buffer.
  inner.screen->resolveSamples();
  inner.cost.instances = static_cast<int>(inner.instances.size());
  inner.cost.uploadedBytes = inner.memory.uploadedBytes + sentBytes;
  return inner.cost;
}

void Device::useProgramPerShape(bool enabled) { inner_->usesProgramPerShape = enabled; }

void Device::show(int windowWidth, int windowHeight, unsigned framebuffer) {
  const Surface* screen = inner_->memory.findSurface(0);
  if (!screen) return;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, screen->plainBuffer);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer);
  // At equal size the pixels are copied as they are; only a stretched copy is smoothed.
  const bool isSameSize = screen->width == windowWidth && screen->height == windowHeight;
  glBlitFramebuffer(0, 0, screen->width, screen->height, 0, 0, windowWidth, windowHeight, GL_COLOR_BUFFER_BIT,
                    isSameSize ? GL_NEAREST : GL_LINEAR);
}

namespace {
Image readPixels(const Surface* surface) {
  if (!surface) return {};
  Image image(surface->width, surface->height);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, surface->plainBuffer);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  std::vector<uint8_t> rows(image.rgba.size());
  glReadPixels(0, 0, image.width, image.height, GL_RGBA, GL_UNSIGNED_BYTE, rows.data());
  const size_t row = static_cast<size_t>(image.width) * 4;
  // OpenGL gives the bottom row first and an Image starts at the top, so the rows are turned over:
  // with 3 rows, row 0 is taken from row 2.
  for (int y = 0; y < image.height; ++y) std::memcpy(image.at(0, y), &rows[(image.height - 1 - y) * row], row);
  return image;
}
}  // namespace

Image Device::picture() { return readPixels(inner_->memory.findSurface(0)); }
Image Device::picture(const Texture& target) { return readPixels(inner_->memory.findSurface(target.id())); }

void Device::onContextLost() { inner_->forget(); }

}  // namespace engine::gl
