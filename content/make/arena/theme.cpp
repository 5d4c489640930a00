#include "content/make/arena/theme.h"

#include "content/make/recipe.h"

namespace game::make {

Theme::Theme(const std::string& name) {
    const Node recipe = ReadRecipe("Assets/Scenes/Levels/Themes/" + name + ".theme");
    for (const Node& line : recipe.children)
        if (!Take(line)) line.Fail("A theme has no \"" + line.word + "\"");
}

bool Theme::Take(const Node& line) {
    const auto layers = [&](std::string(&names)[3]) {
        for (std::size_t i = 0; i < 3; i++) names[i] = line.At<std::string>(i);
    };
    if (line.word == "floor") {
        layers(floor);
    } else if (line.word == "land") {
        layers(land);
        hills = line.Get("hills", 0.f);
        sea = line.Get("sea", false);
    } else if (line.word == "stands") {
        stands = line.At<int>(0);
        rows = line.Get("rows", 8);
        upperRows = line.Get("upper", 0);
    } else if (line.word == "grove" || line.word == "landmark" || line.word == "horizon") {
        scenery.push_back(line);
    } else {
        return false;
    }
    return true;
}

}  // namespace game::make
