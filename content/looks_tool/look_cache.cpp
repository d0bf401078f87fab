/*
 * Turns looks into meshes and keeps them by name. A mesh is read from the cache folder when a file
 * for the same form lies there; otherwise the shape is lit, converted and written to that folder.
 * Many looks can be made at once on threads that share a counter and write to separate slots,
 * while the map of ready meshes is touched by the calling thread alone.
 */
#include "content/looks_tool/look_cache.h"

#include <atomic>
#include <exception>
#include <set>
#include <thread>

#include "base/data/hash.h"
#include "base/io/files.h"
#include "content/looks_tool/bake.h"
#include "engine/draw/shader.h"

namespace content {

namespace {
constexpr std::string_view kBakingVersion = "baked 10";  // change the number when baking changes
}

std::shared_ptr<engine::Mesh> LookCache::make(const std::string& name) const {
  Shape shape = book_.build(name), far;
  // An open shape gets no far form; `far` then stays empty.
  if (!shape.isOpen) far = book_.build(name, LookBook::Form::Far);
  std::string file;
  if (!cacheFolder_.empty()) {
    // The key is taken before the light is baked, so both forms are built even when the mesh is
    // already kept.
    std::string form(kBakingVersion);
    for (const Shape* part : {&shape, &far})
      form.append(reinterpret_cast<const char*>(part->corners.data()), part->corners.size() * sizeof(Corner));
    file = base::joinPath(cacheFolder_, base::hex(base::sha1(form)) + ".mesh");
    if (base::fileExists(file)) {
      auto mesh = engine::readMesh(base::readFile(file));
      // The name is not part of the key: looks with equal corners share one file.
      mesh->name = name;
      return mesh;
    }
  }
  bakeLight(shape);
  bakeLight(far);
  auto mesh = toMesh(shape, far, name);
  if (!file.empty()) base::replaceFile(file, engine::writeMesh(*mesh), base::Flush::Never);
  return mesh;
}

std::shared_ptr<engine::Mesh> LookCache::get(const std::string& name) {
  std::shared_ptr<engine::Mesh>& mesh = ready_[name];
  if (mesh) return mesh;
  if (book_.has(name)) return mesh = make(name);
  engine::reportMissing("Look", name);
  return mesh = engine::missingMesh();
}

void LookCache::prepare(const std::vector<std::string>& names) {
  if (!cacheFolder_.empty()) base::makeFolder(cacheFolder_);
  std::vector<std::string> open;
  // The set drops duplicates, so no two threads make the same look.
  for (const std::string& name : std::set<std::string>(names.begin(), names.end())) {
    if (book_.has(name) && !ready_.count(name)) open.push_back(name);
  }
  if (open.empty()) return;
  std::vector<std::shared_ptr<engine::Mesh>> meshes(open.size());
  std::vector<std::exception_ptr> faults(open.size());
  std::atomic<size_t> next{0};
  std::vector<std::jthread> workers;
  for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i) {
    workers.emplace_back([&] {
      for (size_t index; (index = next++) < open.size();) {
        try {
          meshes[index] = make(open[index]);
        } catch (...) {
          // An exception that left the thread would end the program.
          faults[index] = std::current_exception();
        }
      }
    });
  }
  // Destroying the threads joins them; only then are the slots complete.
  workers.clear();
  for (size_t i = 0; i < open.size(); ++i) {
    if (faults[i]) std::rethrow_exception(faults[i]);
    ready_[open[i]] = meshes[i];
  }
}

}  // namespace content
