// Pictures, from `.picture` recipes: layer on layer, from the lowest to the highest. See picture/canvas.h for the layers.
//     picture 512,512
//     picture 128,96 border=40,40,40,40 density=2      to be stretched: what a sprite needs to know stands beside it

#include "content/make/picture/canvas.h"
#include "content/make/recipe.h"

namespace game::make {
namespace {

std::string SpriteFacts(const Node& recipe) {
    std::string text = "sprite";
    for (const Node::Field& field : recipe.fields) text += " " + field.name + "=" + field.value;
    return text + "\n";
}

const engine::Maker picture{
    ".picture", 9, [](const Node& recipe, std::string_view path) -> MadeFiles {
        const Vec2 size = recipe.At<Vec2>(0);
        if (std::min(size.x, size.y) < 1 || std::max(size.x, size.y) > 4096)
            recipe.Fail("A picture has 1 to 4096 pixels a side");
        Canvas canvas(int(size.x), int(size.y));
        for (const Node& line : recipe.children) {
            const auto lays = [&](auto layer) { return layer(line, canvas); };
            if (!(lays(LayGround) || lays(LayShape) || lays(LayCrowd) || lays(LayPlate) || lays(LayPortrait)))
                line.Fail("A picture has no \"" + line.word + "\"");
        }
        MadeFiles files{{std::string(path) + ".webp", WriteWebP(canvas.Finish())}};
        if (recipe.Find("border") || recipe.Find("density")) Add(files, std::string(path) + ".sprite", SpriteFacts(recipe));
        return files;
    }};

}  // namespace
}  // namespace game::make
