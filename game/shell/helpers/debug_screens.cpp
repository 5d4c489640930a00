#include "game/shell/helpers/debug_screens.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/app/application.h"
#include "engine/app/machine.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/framework/core/singleton.h"
#include "game/framework/core/version.h"

using namespace engine;
namespace gui = engine::ui::gui;

namespace game {

// ---- Diagnostics

std::vector<Diagnostics::Diagnostic> Diagnostics::Listed() {
    std::vector<Diagnostic> all;
    collect_.Raise(all);
    return all;
}

Subscription Diagnostics::Register(IDiagnostic& target, std::string name) {
    auto& overlay = FindOrCreate<Diagnostics>("VYRFramework.Diagnostics", true);
    if (std::ranges::count(overlay.Listed(), &target, &Diagnostic::target) > 0)
        throw Error("Duplicate diagnostic, already called Register for this object " + name);
    return overlay.collect_.Add([entry = Diagnostic{std::move(name), &target}](auto& all) { all.push_back(entry); });
}

void Diagnostics::OnUpdate() {
    if (!Input::Pressed(Key::F8)) return;
    show_ = !show_;
    Log::Info("Toggling Diagnostics GUI");
}

void Diagnostics::OnGui() {
    if (!show_) return;
    const std::vector<Diagnostic> all = Listed();
    const auto shown = std::ranges::find(all, selected_, &Diagnostic::target);  // a new choice counts from the next frame
    const float height = float(Screen::Height() - 40);
    gui::Area({20, 20, 300, height}, &gui::Skin(gui::Part::Box));
    scroll_ = gui::Scroll(scroll_);
    for (const Diagnostic& entry : all)
        if (const bool on = entry.target == selected_; gui::Toggle(on, entry.name) && !on) selected_ = entry.target;
    gui::End();
    gui::End();
    if (shown == all.end()) return;
    gui::Area({340, 20, 300, height}, &gui::Skin(gui::Part::Box));
    shown->target->OnDebugGUI();
    gui::End();
}

void Diagnostics::Describe(Type<Diagnostics>& t) { t.Name("VYRFramework.Diagnostics").Base<Behaviour>(); }

// ---- Sliders

void LogBehaviour::OnGui() {
    for (auto& [name, slider] : minMax) {
        gui::Row();
        gui::Label(name);
        slider.value = gui::Slider(slider.value, slider.min, slider.max, {.width = 200, .height = 20});
        gui::End();
    }
}

void LogBehaviour::Describe(Type<LogBehaviour>& t) { t.Name("VYRFramework.Log+LogBehaviour").Base<Behaviour>(); }

// ---- Facts about the machine

Task<> Splash::Show() {
    Log::Info("Showing debug Splash screen");
    SceneObject& object = SceneObject::Create("Splash");
    object.KeepAcrossLoads();
    const Ref<Splash> splash = &object.Add<Splash>();
    co_await Until([splash] { return !splash || splash->close_; });
    if (splash) Destroy(&splash->GetObject());
}

void Splash::OnUpdate() {
    const bool clicked = Input::Pressed(MouseButton(0)) || Input::Pressed(MouseButton(1)) || Input::Pressed(MouseButton(2));
    if (Input::AnyPressed() && !clicked) close_ = true;
}

void Splash::OnGui() {
    const AppInfo& app = Application::Info();
    const MachineFacts& machine = Machine::Facts();
    const Card& card = Graphics::Facts();
    const std::pair<const char*, std::string> facts[] = {
        {"Operating System", machine.system},
        {"Device Name", machine.name},
        {"Device Model", machine.model},
        {"Device Type", machine.kind},
        {"Graphics Device Name", card.name},
        {"Graphics Device Type", card.version},
        {"Graphics Memory Size", fmt::format("{} MB", card.megabytes)},
        {"System Memory Size", fmt::format("{} MB", machine.memory)},
        {"Processor Type", machine.processor},
        {"Processor Frequency", fmt::format("{} MHz", machine.megahertz)},
        {"Processor Count", std::to_string(machine.processors)},
    };
    const float width = float(Screen::Width()), height = float(Screen::Height());
    gui::Area({0.05f * width, 0.05f * height, 0.9f * width, 0.9f * height}, &gui::Skin(gui::Part::Box));
    gui::Label(fmt::format("<size=32><b>{}</b></size>", app.product));
    gui::Label(fmt::format("{}   {}   {}", app.company, app.identifier, Version::Application().Full()));
    for (const auto& [name, value] : facts) {
        gui::Row();
        gui::Label(name, {.width = 0.25f * width});
        gui::Label(value);
        gui::End();
    }
    gui::Stretch();
    if (gui::Button("Continue", {.height = 60})) close_ = true;
    gui::End();
}

void Splash::Describe(Type<Splash>& t) { t.Name("VYRFramework.Splash").Base<Behaviour>(); }

}  // namespace game
