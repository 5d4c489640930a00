#include "game/framework/ui/input/ui_event_utilities.h"

#include <fmt/format.h>

#include <map>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/event_system.h"

using namespace engine;
using ui::EventSystem;

namespace game::UIEventUtilities {

static std::map<Ref<EventSystem>, int> pauseTasks;  // number of tasks that still run

static Task<> PauseFor(Ref<EventSystem> system, Awaited task) {
    Log::Info(fmt::format("Disabling event system {}", system.Id()));
    system->SetEnabled(false);
    pauseTasks[system]++;
    try {
        co_await task;
    } catch (const std::exception&) {  // reported by the code that has started the task
    }
    if (--pauseTasks[system] > 0) co_return;
    pauseTasks.erase(system);
    Log::Info(fmt::format("Re-enabling event system {}", system.Id()));
    if (system) system->SetEnabled(true);
}

void DisableUntilTaskCompletes(EventSystem* source, Awaited task) {
    if (!Main::Here()) throw InvalidOperation("DisableUntilTaskCompletes must be used on the main thread.");
    if (source) PauseFor(source, std::move(task)).Forget();
}
void DisableUntilTaskCompletes(Awaited task) {
    DisableUntilTaskCompletes(Main::Here() ? EventSystem::Current() : nullptr, std::move(task));
}

bool IsAnyGuiObjectUnderScreenPosition(Vec2 screen) { return EventSystem::Current() && EventSystem::IsOverAny(screen); }

bool IsInputFieldFocused(const EventSystem* system) {
    const auto* field = system && system->Selected() ? system->Selected()->Get<ui::canvas::InputField>() : nullptr;
    return field && field->Editing();
}
bool IsInputFieldFocused() { return IsInputFieldFocused(EventSystem::Current()); }

}  // namespace game::UIEventUtilities
