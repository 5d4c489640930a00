// Pictures, from `.picture` recipes: layer on layer, from the lowest to the highest. See picture/canvas.h for the layers.
//     picture 512,512

#include "content/make/picture/canvas.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

const engine::Maker picture{".picture", 2, [](const Node& recipe, std::string_view path) -> MadeFiles {
                                const Vec2 size = recipe.At<Vec2>(0);
                                if (std::min(size.x, size.y) < 1 || std::max(size.x, size.y) > 4096)
                                    recipe.Fail("A picture has 1 to 4096 pixels a side");
                                Canvas canvas(int(size.x), int(size.y));
                                for (const Node& line : recipe.children) {
                                    const auto lays = [&](auto layer) { return layer(line, canvas); };
                                    if (!(lays(LayGround) || lays(LayShape) || lays(LayCrowd) || lays(LayPortrait)))
                                        line.Fail("A picture has no \"" + line.word + "\"");
                                }
                                return {{std::string(path) + ".png", WritePng(canvas.Finish())}};
                            }};

}  // namespace
}  // namespace game::make
