// Engines, scoops, pipes, shocks, gearboxes and props, from `.part` recipes: a template with one mesh.

#include "content/make/parts/palette.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

const engine::Maker part{".part", 5, [](const Node& recipe, std::string_view path) -> MadeFiles {
                             Builder builder;
                             BuildParts(recipe.children, builder, StandardPalette());
                             Builder::Made made = std::move(builder).FinishWithZones();

                             MadeFiles files;
                             const std::string name(path);
                             Add(files, name + ".mesh", made.mesh);
                             Add(files, name + ".template",
                                 "object " + LastName(path) + " layer=Truck\n" +
                                     DrawnBy(name, made.materials, recipe.Get<std::string>("material", "Chassis/paint"), 1));
                             return files;
                         }};

}  // namespace
}  // namespace game::make
