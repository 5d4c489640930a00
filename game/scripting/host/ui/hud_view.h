#pragma once

#include "engine/ui/doc/basics.h"
#include "game/scripting/host/hud_model.h"
#include "game/scripting/host/ui/surface.h"

namespace VYRGames::Scripting::Ui {

// What the HUD needs of the match. Any of them may be missing.
struct ScriptHudSources {
    struct Standing {
        std::string Name, Score;
        bool IsOwn = false, IsOut = false;
    };
    std::function<std::vector<Standing>()> Standings{};  // the best first
    std::function<std::string(Modding::HudPhrase, const engine::Value& first, const engine::Value& second)> Translate{};
    std::function<bool()> ShowsErrors{};  // to an author who tests, not to players
};

// The ready-made texts, bars, banner and scoreboard of scripts, on a layer of their own. Scripts speak to the Model.
class UiToolkitScriptHud final : public Modding::IScriptMatchHud, private Modding::IScriptHudView {
public:
    UiToolkitScriptHud(UiToolkitSurface&, const Modding::IModClock&, ScriptHudSources = {}, Modding::HudLimits = {});
    UiToolkitScriptHud(const UiToolkitScriptHud&) = delete;
    ~UiToolkitScriptHud() override { layer_->Remove(); }

    void Tick() { Model.Tick(); }  // each frame
    void ShowError(std::string_view message);

    void Text(String id, String text, String anchor, String style) override { Model.Text(id, text, anchor, style); }
    void PhraseText(String id, Modding::HudPhrase, const engine::Value& first, const engine::Value& second, String anchor,
                    String style) override;
    void PhraseBanner(Modding::HudPhrase, const engine::Value& first, const engine::Value& second, float seconds) override;
    void Scoreboard(bool show) override { Model.Scoreboard(show); }
    void Remove(String id) override { Model.Remove(id); }

    Modding::ScriptHudModel Model;

private:
    void AddItem(String id, Modding::HudItemKind, String anchor) override;
    void DrawText(String id, String text, String style) override;
    void DrawBar(String id, float value01, String label) override;
    void TintItem(String id, engine::Colour) override;
    void RemoveItem(String id) override;
    void ShowBanner(String text) override;
    void HideBanner() override;
    void ShowScoreboard(bool show) override;
    void RefreshScoreboard() override;

    ScriptHudSources sources_;
    doc::Ptr<doc::Element> layer_, board_;
    doc::Ptr<doc::Label> banner_, error_;
    std::map<std::string, doc::Ptr<doc::Element>, std::less<>> anchors_, items_;
};

}  // namespace VYRGames::Scripting::Ui
