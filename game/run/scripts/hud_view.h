#pragma once

#include "game/run/scripts/match_host.h"
#include "game/scripting/host/ui/hud_view.h"

namespace game {

// The HUD of one match, on a panel of its own below the drive controls. A truck in a phrase reads as its name; errors show
// only in a test drive.
class ScriptHudView final : public IScriptHudRenderer {
    engine::Ref<engine::ui::doc::PanelSettings> panel_;
    UiToolkitSurface surface_;

public:
    static constexpr int SortingOrder = 140;

    explicit ScriptHudView(const IScriptParticipants&, HudLimits = {});
    ~ScriptHudView() override;

    void Tick();  // call it each frame

    static std::string Translate(HudPhrase, const engine::Value& first, const engine::Value& second);

    // Ignores calls that are meant for another player's screen.
    void Text(String id, String text, String anchor, String style) override { hud.Text(id, text, anchor, style); }
    void Text(String id, String text, String anchor, String style, Truck target) override {
        if (IsForHere(target)) hud.Text(id, text, anchor, style);
    }
    void PhraseText(String id, HudPhrase phrase, const engine::Value& first, const engine::Value& second, String anchor,
                    String style) override {
        hud.PhraseText(id, phrase, first, second, anchor, style);
    }
    void PhraseBanner(HudPhrase phrase, const engine::Value& first, const engine::Value& second, float seconds) override {
        hud.PhraseBanner(phrase, first, second, seconds);
    }
    void Bar(String id, float value01, String label, String anchor, Truck target) override {
        if (IsForHere(target)) hud.model.Bar(id, value01, label, anchor);
    }
    void Tint(String id, engine::Colour colour, Truck target) override {
        if (IsForHere(target)) hud.model.Tint(id, colour);
    }
    void Banner(String text, float seconds, Truck target) override {
        if (IsForHere(target)) hud.model.Banner(text, seconds);
    }
    void Scoreboard(bool show) override { hud.Scoreboard(show); }
    void Remove(String id) override { hud.Remove(id); }
    void Clear() override { hud.model.Clear(); }

    UiToolkitScriptHud hud;

private:
    bool IsForHere(Truck target) const { return !target || match_.IsLocal(target); }

    const IScriptParticipants& match_;
};

// Makes a panel for what scripts show. The caller destroys it.
engine::ui::doc::PanelSettings& CreateScriptPanel(int sortingOrder);

}  // namespace game
