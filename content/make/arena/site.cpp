#include "content/make/arena/site.h"

namespace game::make {

void Site::Put(const std::string& prop, Vec3 at, float heading, Builder& into, Vec3 size) {
    if (!props.contains(prop)) props[prop] = ReadRecipe(kProps + prop + ".part");
    const engine::Mat4 before = into.place;
    into.place = before * engine::Mat4::Pose(at, engine::Quat::Euler({0, heading, 0}), size);
    into.foot = at.y;
    BuildParts(props[prop].children, into, palette);
    into.foot = -engine::kInfinity;
    into.place = before;
}

std::string Site::Drawn(const std::string& name, Builder&& builder, const std::string& material, int level) {
    const Builder::Made made = std::move(builder).Finish();
    if (made.mesh.points.empty()) return "";
    Add(files, path + "/" + name + ".mesh", made.mesh);
    return std::string(std::size_t(level) * 2, ' ') + "object " + name + " layer=Scenery\n" +
           DrawnBy(path + "/" + name, made.materials, material, level + 1);
}

}  // namespace game::make
