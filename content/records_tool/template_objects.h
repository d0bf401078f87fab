// The objects in all templates, by path: "Coins/Rate" is a Rate directly inside Coins.
#pragma once

#include <set>
#include <string>
#include <string_view>

namespace content {

// The path of each object from the root of its template, including objects of the templates that this one uses.
std::set<std::string> objectPathsIn(const std::string& templateFolder);

// Whether one of the paths ends with `path`.
bool hasObject(const std::set<std::string>& objectPaths, std::string_view path);

}  // namespace content
