// Objects that are copied from templates, and kept in lists until their mode closes.
#include <fmt/format.h>
#include <map>
#include <vector>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/sprite/kit.h"
#include "game/framework/diagnostics/bug.h"
#include "game/shell/generator.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game::Generator {
namespace {

class Registry {
public:
    void Add(std::string type, SceneObject& object) { byType_[std::move(type)].push_back(&object); }

    void Clear(std::string_view type) {
        const auto found = byType_.find(type);
        if (found == byType_.end()) return;
        const auto all = std::move(found->second);
        byType_.erase(found);
        for (const Ref<SceneObject>& object : all) DestroyNow(object.Get());
    }

private:
    std::map<std::string, std::vector<Ref<SceneObject>>, std::less<>> byType_;
};

Registry objects, menus;
std::vector<Ref<UITimer>> timers;

SceneObject& Place(const std::string& path, std::string name, Transform* parent, Vec3 position, Quat rotation) {
    SceneObject& object = Assets::Instantiate(path, parent);
    object.GetTransform().SetLocalPosition(position);
    object.GetTransform().SetRotation(rotation);
    object.SetName(std::move(name));
    return object;
}

}  // namespace

void Global::ManualUpdate() { Timers::ManualUpdate(); }

// ---- Objects

SceneObject* Objects::CreateImmediate(std::string name, std::string type, std::string_view path, Transform* parent,
                                      Vec3 position, Quat rotation, float life) {
    try {
        SceneObject& object = Place("Assets/" + std::string(path), std::move(name), parent, position, rotation);
        if (life != 0) Destroy(&object, life);
        else objects.Add(std::move(type), object);
        return &object;
    } catch (const std::exception& e) {
        Log::Error(fmt::format("Unable to load prefab {} due to: {}", path, e.what()));
        return nullptr;
    }
}

void Objects::ClearAllFromType(std::string_view type) { objects.Clear(type); }

// ---- Sprite menus

void UI::UpdateRootScale() { ui::sprite::Kit::scale = float(Screen::Height()) / 800; }

SceneObject& UI::CreateImmediate(std::string name, std::string type, std::string_view path, Transform* parent, Vec3 position,
                                 Quat rotation) {
    Bug::Breadcrumb(name + " " + std::string(path));
    UpdateRootScale();
    SceneObject& object = Place("UI/" + std::string(path), std::move(name), parent, position, rotation);
    menus.Add(std::move(type), object);
    return object;
}

void UI::ClearAllFromType(std::string_view type) { menus.Clear(type); }

// ---- Timers

UITimerCountUp& Timers::CreateCountUp(TimerFormat format) {
    UI::UpdateRootScale();
    auto& timer = *Place("Assets/UI_ALL/ui_timer_countup", "TimerCountUp", nullptr, {}, {}).Get<UITimerCountUp>();
    timer.format = format;
    timers.push_back(&timer);
    return timer;
}

void Timers::ManualUpdate() {
    for (std::size_t i = 0; i < timers.size(); i++)  // by index, since a timer may add another
        if (timers[i]) timers[i]->ManualUpdate();
}

void Timers::ClearAll() {
    for (const Ref<UITimer>& timer : std::exchange(timers, {}))
        if (timer) DestroyNow(&timer->GetObject());
}

}  // namespace game::Generator
