#pragma once

#include "game/run/scripts/match_host.h"
#include "game/scripting/host/ui/hud_view.h"

namespace game {

// The HUD of one match, on a panel of its own below the drive controls. A truck in a phrase reads as its name; errors show
// only in a test drive.
class ScriptHudView {
    engine::Ref<engine::ui::doc::PanelSettings> panel_;
    VYRGames::Scripting::Ui::UiToolkitSurface surface_;

public:
    static constexpr int SortingOrder = 140;

    explicit ScriptHudView(const KRB::Scripting::IScriptParticipants&, KRB::Scripting::Modding::HudLimits = {});
    ~ScriptHudView();

    void Tick();  // each frame

    VYRGames::Scripting::Ui::UiToolkitScriptHud Hud;
};

// For what scripts show. Whoever asks destroys it.
engine::ui::doc::PanelSettings& CreateScriptPanel(int sortingOrder);

}  // namespace game
