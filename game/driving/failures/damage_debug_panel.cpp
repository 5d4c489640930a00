#include "game/driving/failures/damage_debug_panel.h"

#include <fmt/format.h>

#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/core/lifecycle.h"
#include "engine/input/input.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/failures/failure_kinds.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

static void Bootstrap() {
    if (Application::Info().development) DamageDebugPanel::Ensure();
}
static const StartupHook bootstrap{Startup::AfterFirstScene, &Bootstrap};

static DamageController* Dc() {
    const TruckRoot* truck = Generator::Trucks::playerTruck.Get();
    return truck ? truck->damageController.Get() : nullptr;
}

static void ToggleSim() {
    using enum DamageSeverity;
    if (DamageController* damage = Dc()) damage->severity = damage->severity == Sim ? Spectacle : Sim;
}

DamageDebugPanel& DamageDebugPanel::Ensure() {
    if (auto* existing = Find::First<DamageDebugPanel>()) return *existing;
    SceneObject& object = SceneObject::Create("DamageDebugPanel");
    object.KeepAcrossLoads();
    return object.Add<DamageDebugPanel>();
}

doc::Document* DamageDebugPanel::ResolveDocument() {
    return &SceneObject::Create("DamageDebugPanel_UIDoc", &GetTransform()).Add<doc::Document>();
}

void DamageDebugPanel::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/DamageDebugPanel");
}

// The document decides which stages have a button.
bool DamageDebugPanel::WireUI(doc::Element& root) {
    panel_ = root.Find("panel");
    if (!panel_) return false;
    root.picks = false;
    modeLabel_ = root.Find<doc::Label>("mode");
    WireClick(root.Find<doc::Button>("close"), [this] { SetOpen(false); });
    WireClick(root.Find<doc::Button>("toggle-mode"), ToggleSim);
    WireClick(root.Find<doc::Button>("repair"), [this] { Repair(); });
    for (int kind = 0; kind < kFailureKinds; kind++)
        for (int stage = 0; stage < kFailureKindTable[kind].stages; stage++) {
            const auto id = TruckFailureId(kind);
            const int points =
                // this happens to front wheels only
                id == TruckFailureId::LinkRod && stage == 3 ? 2 : kFailureKindTable[kind].points;
            if (const auto button =
                    root.Find<doc::Button>(fmt::format("failure-{}-stage-{}", kFailureKindTable[kind].name, stage)))
                WireClick(button, [=, this] { FireNext(id, stage, points); });
        }
    SetOpen(false);
    return true;
}

void DamageDebugPanel::SetOpen(bool open) {
    open_ = open;
    panel_->Class("hidden", !open);
}

void DamageDebugPanel::OnUpdate() {
    if (!IsWired()) return;
    if (Input::Pressed(Key::F5)) SetOpen(!open_);
    if (open_ && modeLabel_)
        modeLabel_->Set(!Dc() ? "no truck" : Dc()->severity == DamageSeverity::Sim ? "Sim" : "Spectacle");
}

void DamageDebugPanel::FireNext(TruckFailureId id, int stage, int pointCount) {
    if (!Dc()) return;
    int& point = nextPointByButton_[{id, stage}];
    Dc()->RaiseFailure(id, TruckFailureParam::Pack(point, stage), true);
    point = (point + 1) % pointCount;
}

void DamageDebugPanel::Repair() {
    if (!Dc()) return;
    nextPointByButton_.clear();
    Dc()->ResetFailures();
    for (DamageTarget* target : Dc()->GetAll<DamageTarget>(Where::Below, Inactive::Include)) target->RestoreTarget();
}

void DamageDebugPanel::Describe(Type<DamageDebugPanel>& t) { t.Name("DamageDebugPanel").Base<UXMLController>(); }

}  // namespace game
