#pragma once

#include "game/run/scripts/match_host.h"
#include "game/scripting/host/ui/hud_view.h"

namespace game {

// The HUD of one match, on a panel of its own below the drive controls. A truck in a phrase reads as its name; errors show
// only in a test drive.
class ScriptHudView {
    engine::Ref<engine::ui::doc::PanelSettings> panel_;
    UiToolkitSurface surface_;

public:
    static constexpr int SortingOrder = 140;

    explicit ScriptHudView(const IScriptParticipants&, HudLimits = {});
    ~ScriptHudView();

    void Tick();  // each frame

    UiToolkitScriptHud hud;
};

// For what scripts show. Whoever asks destroys it.
engine::ui::doc::PanelSettings& CreateScriptPanel(int sortingOrder);

}  // namespace game
