#include "content/make/props/shape.h"

#include "content/make/paint/paint.h"
#include "content/make/parts/palette.h"
#include "content/make/props/courses.h"

namespace game::make {

void BuildShape(const std::vector<Node>& lines, const Tints& tints, Builder& builder) {
    Palette palette = StandardPalette();
    palette["tint"] = tints.first.WithAlpha(0.5f);
    palette["tint2"] = tints.second.WithAlpha(0.5f);

    std::vector<Node> parts;
    for (const Node& line : lines) {
        builder.colour =
            ReadColour(line, "colour", line.word == "mound" ? Colour{0.56f, 0.41f, 0.28f} : Colour{0.55f, 0.56f, 0.6f});
        builder.colour.a = 0.1f;
        if (line.word == "mound") BuildMound(line, builder);
        else if (line.word == "ribbon") BuildRibbon(line, builder);
        else if (line.word == "blades") BuildBlades(line, builder);
        else if (line.word == "pane") BuildPane(line, builder);
        else parts.push_back(line);
    }
    BuildParts(parts, builder, palette);
}

Builder::Made MakeShape(const std::vector<Node>& lines) {
    const auto with = [&](const Tints& tints) {
        Builder builder;
        BuildShape(lines, tints, builder);
        return std::move(builder).Finish();
    };
    // Tints are found by changing the colour: the first tint takes away red, the second green.
    Builder::Made made = with({});
    const std::vector<engine::Colour32> marked = with({{0, 1, 1}, {1, 0, 1}}).mesh.colours;
    for (std::size_t i = 0; i < marked.size(); i++)
        made.mesh.uv2.push_back(
            {float(marked[i].r != made.mesh.colours[i].r), float(marked[i].g != made.mesh.colours[i].g)});
    return made;
}

}  // namespace game::make
