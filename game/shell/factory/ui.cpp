#include <map>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/kit.h"
#include "game/framework/diagnostics/bug.h"
#include "game/shell/factory/generator.h"

using namespace engine;

namespace game::Generator {

static std::map<std::string, std::vector<Ref<SceneObject>>, std::less<>> objects;  // by type

void UI::UpdateRootScale() { ui::sprite::Kit::scale = float(Screen::Height()) / 800; }

SceneObject& UI::CreateImmediate(std::string name, std::string type, std::string_view path, Transform* parent, Vec3 position,
                                 Quat rotation) {
    Bug::Breadcrumb(name + " " + std::string(path));
    UpdateRootScale();
    auto& object = Assets::Instantiate("UI/" + std::string(path), parent);
    object.GetTransform().SetLocalPosition(position);
    object.GetTransform().SetRotation(rotation);
    object.SetName(std::move(name));
    objects[std::move(type)].push_back(&object);
    return object;
}

void UI::ClearAllFromType(std::string_view type) {
    const auto found = objects.find(type);
    if (found == objects.end()) return;
    const auto all = std::move(found->second);
    objects.erase(found);
    for (const Ref<SceneObject>& object : all) DestroyNow(object.Get());
}

}  // namespace game::Generator
