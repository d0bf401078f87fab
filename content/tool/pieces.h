// The names of the objects in all templates: "Coins/Rate" is a Rate directly inside Coins.
#pragma once

#include <set>
#include <string>
#include <string_view>

namespace content {

// The paths of names from the root of each template, including the templates that it uses.
std::set<std::string> piecesIn(const std::string& templates);

// Whether one of the paths ends with `path`.
bool hasPiece(const std::set<std::string>& pieces, std::string_view path);

}  // namespace content
