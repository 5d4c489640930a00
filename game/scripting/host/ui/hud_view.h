#pragma once

#include <cmath>

#include "engine/ui/doc/basics.h"
#include "game/scripting/host/hud_model.h"
#include "game/scripting/host/ui/surface.h"

namespace game {

// Functions of the match that the HUD calls. Any of them may be missing.
struct ScriptHudSources {
    struct Standing {
        std::string name, score;
        bool isOwn = false, isOut = false;
    };
    std::function<std::vector<Standing>()> standings{};  // the best first
    std::function<std::string(HudPhrase, const engine::Value& first, const engine::Value& second)> translate{};
    std::function<bool()> showsErrors{};  // true for an author who tests, false for players
};

// The ready-made texts, bars, banner and scoreboard of scripts, on a layer of their own. Scripts speak to `model`.
class UiToolkitScriptHud final : public IScriptMatchHud, private IScriptHudView {
public:
    UiToolkitScriptHud(UiToolkitSurface&, const IModClock&, ScriptHudSources = {}, HudLimits = {});
    UiToolkitScriptHud(const UiToolkitScriptHud&) = delete;
    ~UiToolkitScriptHud() override { layer_->Remove(); }

    void Tick();  // each frame
    void ShowError(std::string_view message, double seconds = HUGE_VAL);
    doc::Element& Layer() { return *layer_; }

    void Text(String id, String text, String anchor, String style) override { model.Text(id, text, anchor, style); }
    void PhraseText(String id, HudPhrase, const engine::Value& first, const engine::Value& second, String anchor,
                    String style) override;
    void PhraseBanner(HudPhrase, const engine::Value& first, const engine::Value& second, float seconds) override;
    void Scoreboard(bool show) override { model.Scoreboard(show); }
    void Remove(String id) override { model.Remove(id); }

    ScriptHudModel model;

private:
    void AddItem(String id, HudItemKind, String anchor) override;
    void DrawText(String id, String text, String style) override;
    void DrawBar(String id, float value01, String label) override;
    void TintItem(String id, engine::Colour) override;
    void RemoveItem(String id) override;
    void ShowBanner(String text) override;
    void HideBanner() override;
    void ShowScoreboard(bool show) override;
    void RefreshScoreboard() override;

    const IModClock& clock_;
    std::vector<std::string> errors_;  // in the order in which they came
    double lastErrorAt_ = 0, errorsEndAt_ = HUGE_VAL;
    ScriptHudSources sources_;
    doc::Ptr<doc::Element> layer_, board_;
    doc::Ptr<doc::Label> banner_, error_;
    std::map<std::string, doc::Ptr<doc::Element>, std::less<>> anchors_, items_;
};

}  // namespace game
