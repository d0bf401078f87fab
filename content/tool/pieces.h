// What the objects of all templates are called: "Coins/Rate" is a Rate right inside Coins.
#pragma once

#include <set>
#include <string>
#include <string_view>

namespace content {

// The paths of names from the root of each template, also into the templates that it is made of.
std::set<std::string> piecesIn(const std::string& templates);

// Whether one of them ends so.
bool hasPiece(const std::set<std::string>& pieces, std::string_view path);

}  // namespace content
