// What surrounds the levels that players build, from `.landscape` recipes: a template with a wide flat field, a bank round it,
// and beyond that the land of an arena's theme.
//     landscape desert seed=3
//       grove cactus 80 size=1.5,2.8 out=8,80       more of a theme's lines: see arena/scenery.h

#include <sstream>

#include "content/make/arena/scenery.h"
#include "content/make/parts/palette.h"

namespace game::make {
namespace {

constexpr float kField = 180;  // metres from the middle to the bank

// Where the lines of the mesh lie, from the middle: close together on the bank, far apart on the field and the hills. It goes on
// under the horizon, since players build there, too.
std::vector<float> GridLines() {
    std::vector<float> lines;
    for (float at = 0; at < kField - 10; at += 17) lines.push_back(at);
    for (const float beyond : {-7, -4, -2, 0, 3, 8, 16, 26, 38, 52, 68, 86, 105, 200, 600, 1800})
        lines.push_back(kField + beyond);
    for (const float at : std::vector(lines.begin() + 1, lines.end())) lines.insert(lines.begin(), -at);
    return lines;
}

engine::MeshData MakeField(const Terrain& terrain) {
    const auto height = [&](Vec2 at) {
        const float out = std::max(std::fabs(at.x), std::fabs(at.y));
        return out < kField - 6 ? 0 : out > kField + 110 ? -4 : terrain.Height(at);
    };
    const std::vector<float> lines = GridLines();
    const auto side = uint32_t(lines.size());
    engine::MeshData mesh;
    for (const float z : lines)
        for (const float x : lines) {
            mesh.points.push_back({x, height({x, z}), z});
            mesh.normals.push_back(
                Normalise(Vec3{height({x - 1, z}) - height({x + 1, z}), 2, height({x, z - 1}) - height({x, z + 1})}));
        }
    for (uint32_t row = 0; row + 1 < side; row++)
        for (uint32_t a = row * side; a + 1 < (row + 1) * side; a++)
            mesh.indices.insert(mesh.indices.end(), {a, a + side, a + 1, a + 1, a + side, a + side + 1});
    mesh.box = engine::Bounds::Around(mesh.points);
    return mesh;
}

MadeFiles MakeLandscape(const Node& recipe, std::string_view name) {
    Theme theme(recipe.At<std::string>(0));
    for (const Node& line : recipe.children)
        if (!theme.Take(line)) line.Fail("A landscape has no \"" + line.word + "\"");
    theme.stands = 0;  // players build their own
    const int seed = recipe.Get("seed", 1);
    const Lane unseen(engine::ParseNodes("lane u 7 7 4", name).front());  // a terrain wants one; the field is laid over it
    Terrain terrain(unseen, {kField, kField}, seed, theme.hills, theme.sea);
    terrain.Finish();

    const std::string path(name), field = path + "/Field";
    Site site{path, seed, theme, terrain, StandardPalette()};
    site.palette["first"] = site.palette["frame"], site.palette["second"] = site.palette["wall"];
    BuildScenery(site);
    Add(site.files, field + ".mesh", MakeField(terrain));

    std::string text = "object " + LastName(path) + "\n  GroundData groundRenderer=Field bounds={half:(" +
                       Text(Vec3{kField, 0, kField}) + ")}\n";
    text += "  object Field layer=Ground\n" + DrawnBy(field, {"RuntimeEditor/Environment/field"}, "", 2);
    text += "    MeshCollider sharedMesh=" + field + "\n";
    std::istringstream scenery(site.scene);
    for (std::string line; std::getline(scenery, line);) text += "  " + line + "\n";
    Add(site.files, path + ".template", text);
    return std::move(site.files);
}

const engine::Maker landscape{".landscape", 5, &MakeLandscape};

}  // namespace
}  // namespace game::make
