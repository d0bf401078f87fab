// The objects in all templates, by path: "Coins/Rate" is a Rate directly inside Coins.
#pragma once

#include <set>
#include <string>
#include <string_view>

#include "base/data/value.h"

namespace content {

// A file of the content as its authors write it, with comments. Errors name the file.
base::Value readSource(const std::string& path);

// The path of each object from the root of its template, including objects of the templates that this one uses.
std::set<std::string> objectPathsIn(const std::string& templateFolder);

// Whether one of the paths ends with `path`.
bool hasObject(const std::set<std::string>& objectPaths, std::string_view path);

}  // namespace content
