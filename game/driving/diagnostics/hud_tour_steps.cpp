// Lets tours show displays that belong to the beginning and the end of runs.
#include "engine/core/tour.h"
#include "engine/scene/scene_object.h"
#include "game/driving/hud/start_lights.h"
#include "game/shell/factory/generator.h"

using namespace engine;

namespace game {
namespace {

template <class T> T& Create(const char* name) { return *Generator::UI::CreateImmediate(name, "Tour", name).Get<T>(); }

Task<> ShowLights(std::vector<std::string>) {
    auto& lights = Create<UILightSimple>("ui_lights");
    lights.PlaceOverLeftButtons();
    lights.Show(0, 0);
    co_return;
}

const TourStep showLights{"show lights", &ShowLights};

}  // namespace
}  // namespace game
