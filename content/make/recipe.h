#pragma once

#include <string>
#include <string_view>

#include "engine/assets/maker.h"
#include "engine/assets/node.h"
#include "engine/scene/mesh.h"

// How makers read files.
namespace game::make {

using engine::MadeFiles;
using engine::Node;

// Reads another recipe that this one refers to, by path and extension. Throws FileError if there is none.
Node ReadRecipe(const std::string& name);

void Add(MadeFiles&, std::string name, std::string_view text);
void Add(MadeFiles&, std::string name, engine::MeshData);
void AddSeen(MadeFiles&, std::string name, engine::MeshData);  // for ground that nothing touches: rounded to a millimetre

std::string LastName(std::string_view path);  // "engine_3" of "Upgrades/engine_3"

// The lines that draw a mesh, with a material for each of its parts; an empty one stands for `otherwise`. `level`: how far
// they are indented.
std::string DrawnBy(std::string_view mesh, const std::vector<std::string>& materials, std::string_view otherwise, int level);

// Text with `$name` replaced by a value. Throws Error for a name that is not given.
std::string Fill(std::string_view text, const std::map<std::string, std::string, std::less<>>& values);
std::string Text(float);
std::string Text(engine::Vec3);  // "1,2,3"

}  // namespace game::make
