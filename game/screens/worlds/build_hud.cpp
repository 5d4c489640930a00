#include "game/screens/worlds/build_hud.h"

#include "engine/core/time.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/driving/hud/drive_hud.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/menu_keys.h"
#include "game/screens/roam/freeroam_map.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

bool BuildHud::WireUI(doc::Element& root) {
    const auto hud = root.Find("build-hud");
    if (!hud) return false;
    LocalizeTree(root);
    WireShape(hud);
    WireShape(hud, "narrow", UIButtonDriveHud::kRoomBesideScore);
    WireClick(root.Find<doc::Button>("build-toggle"), [this] { onBuild(); });
    WireClick(root.Find<doc::Button>("build-admin"), [this] { onAdmin(); });
    return true;
}

void BuildHud::OnUpdate() {
    // not a pad's B, which repairs the truck
    static constexpr ButtonKey kKeys[] = {{"build-toggle", Key::B, Key::PadUp}, {"build-admin", Key::O, Key::PadLeftStick}};
    if (!IsWired()) return;
    // hidden, or players could build below those screens
    Root()->Find("build-hud")->Class("hidden", UIPause::IsPaused() || FreeroamMap::opened);
    Root()->Find("build-left")->Class("hidden", !editing_ || Time::Unscaled() >= leftUntil_);
    ShowKeyHints(*Root());
    if (!UIPause::IsPaused() && !FreeroamMap::opened && !editing_) PressByKeys(*Root(), kKeys);
}

void BuildHud::TellNothingLeft() {
    constexpr double kMoment = 6;  // seconds
    leftUntil_ = Time::Unscaled() + kMoment;
}

void BuildHud::Refresh() {
    if (!Root()) return;
    const auto show = [&](const char* name, bool shown) {
        if (const auto element = Root()->Find(name)) element->Class("hidden", !shown);
    };
    if (const auto hud = Root()->Find("build-hud")) hud->Class("editing", editing_);
    show("build-toggle", mayBuild_ && !editing_);
    show("build-admin", mayManage_ && !editing_);
    show("build-locked", (locked_ || isHalted_) && !editing_);
    show("build-visitor", isVisitor_ && !locked_ && !editing_);
    show("build-locked-schedule", !schedule_.empty());
    show("build-unsaved", !unsaved_.empty());
    if (const auto schedule = Root()->Find<doc::Label>("build-locked-schedule")) schedule->Set(schedule_);
    if (const auto why = Root()->Find<doc::Label>("build-unsaved-why")) why->Set(unsaved_);
}

void BuildHud::Describe(Type<BuildHud>& t) { t.Name("BuildHud").Base<UXMLController>(); }

}  // namespace game
