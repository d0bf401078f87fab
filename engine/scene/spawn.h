// Copies of templates by name: rows of a list, marks on the board, dialogs.
//
//   spawn("ui/row", &rows).child<Label>("Title").setText(name);
//   RowView& row = spawn<RowView>("ui/row", &rows);
#pragma once

#include "engine/scene/world.h"

namespace engine {

SceneObject& templateNamed(std::string_view path);  // throws a NoObject with the path if it is missing

inline SceneObject& spawn(std::string_view path, SceneObject* parent = nullptr, Attach mode = Attach::Fresh) {
  return copy(templateNamed(path), parent, mode);
}
template <class T>
T& spawn(std::string_view path, SceneObject* parent = nullptr, Attach mode = Attach::Fresh) {
  const SceneObject& original = templateNamed(path);
  original.need<T>();  // checked first, so that nothing is copied if it is missing
  return copy(original, parent, mode).template need<T>();
}

}  // namespace engine
