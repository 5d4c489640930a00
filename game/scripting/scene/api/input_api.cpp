#include <algorithm>

#include "engine/core/error.h"
#include "engine/input/action.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "game/framework/util/small_letters.h"
#include "game/scripting/scene/api/api.h"

namespace game {

using namespace engine;

namespace {

enum class ScriptTouchPhase {};
void Describe(Type<ScriptTouchPhase>& t) {
    using enum TouchPhase;
    t.Name("Engine.TouchPhase")
        .Value("None", ScriptTouchPhase(None))
        .Value("Began", ScriptTouchPhase(Began))
        .Value("Moved", ScriptTouchPhase(Moved));
    t.Value("Ended", ScriptTouchPhase(Ended))
        .Value("Cancelled", ScriptTouchPhase(Cancelled))
        .Value("Stationary", ScriptTouchPhase(Stationary));
}

struct ScriptTouch : Touch {
    static void Describe(Type<ScriptTouch>& t) {
        t.Name("Engine.Touch");
        t.Field("id", &ScriptTouch::id);
        t.Property("phase", [](const ScriptTouch& touch) { return ScriptTouchPhase(touch.phase); });
        t.Field("position", &ScriptTouch::position);
        t.Field("delta", &ScriptTouch::delta);
        t.Field("taps", &ScriptTouch::taps);
    }
};

struct InputFront {
    static void Describe(Type<InputFront>& t) { t.Name("Engine.Input"); }
};

const IScriptReservedInput* Reserved() { return EngineScripting::Options().reservedInput; }

bool Shows(Key key) {
    if (!Reserved()) return true;
    const bool isMouse = key >= Key::MouseLeft && key <= Key::Mouse9;
    return !Reserved()->Keys().contains(key) && !(isMouse && Reserved()->IsReservedPoint(Input::MousePosition()));
}

// The engine takes names in any letter case, and keeps an action for each name that it is asked about.
const Action* ShownAction(const std::string& given) {
    constexpr std::size_t kMaxNames = 256, kMaxLength = 64;
    static std::set<std::string> asked;
    if (given.size() > kMaxLength) return nullptr;
    const std::string name = InSmallLetters(given);
    if (Reserved() && std::ranges::count(Reserved()->Buttons(), name, InSmallLetters)) return nullptr;
    if (asked.size() < kMaxNames) asked.insert(name);
    return asked.contains(name) ? &Input::Named(name) : nullptr;
}

template <auto read> bool OfKey(Key key) { return Shows(key) && read(key); }
template <auto read> bool OfAnyKey() { return std::ranges::any_of(Input::HeldKeys(), OfKey<read>); }
template <auto read> auto OfAction(const std::string& name) {
    const Action* const action = ShownAction(name);
    return action ? (action->*read)() : decltype((action->*read)())();
}

std::vector<ScriptTouch> Touches() {
    std::vector<ScriptTouch> shown;
    for (const Touch& touch : Input::Touches())
        if (!Reserved() || !Reserved()->IsReservedPoint(touch.start)) shown.push_back({touch});
    return shown;
}

}  // namespace

void ScriptEngineInput::Describe(Type<ScriptEngineInput>& t) {
    t.Name("VYRGames.Scripting.Engine.ScriptApi.ScriptEngineInput");
    t.Method("Held", &OfKey<&Input::Held>);
    t.Method("Pressed", &OfKey<&Input::Pressed>);
    t.Method("Released", &OfKey<&Input::Released>);
    t.Method("Held", &OfAction<&Action::Held>);
    t.Method("Pressed", &OfAction<&Action::Pressed>);
    t.Method("Released", &OfAction<&Action::Released>);
    t.Method("Axis", &OfAction<&Action::Value>);
    t.Method("RawAxis", &OfAction<&Action::Raw>);
    t.Property("anyHeld", &OfAnyKey<&Input::Held>);
    t.Property("anyPressed", &OfAnyKey<&Input::Pressed>);
    t.Property("mousePosition", &Input::MousePosition);
    t.Property("scroll", &Input::Scroll);
    t.Property("tilt", &Input::Tilt);
    t.Property("touches", &Touches);
    t.Property("touchCount", +[] { return int(Touches().size()); });
    t.Method(
        "GetTouch", +[](int index) {
            const std::vector<ScriptTouch> all = Touches();
            if (index < 0 || index >= std::ssize(all)) throw ArgumentError("There is no such touch.", "index");
            return all[index];
        });
}

}  // namespace game
