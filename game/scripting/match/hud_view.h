#pragma once

#include "engine/ui/doc/basics.h"
#include "game/scripting/match/match_host.h"

namespace engine::ui::doc {
class Document;
}

namespace game {

// Draws what scripts put over the game, on a panel below the drive controls. Its look is UI/ScriptHud.uss.
class ScriptHudView final : public KRB::Scripting::Modding::IScriptMatchHud, private KRB::Scripting::Modding::IScriptHudView {
public:
    using HudPhrase = KRB::Scripting::Modding::HudPhrase;
    static constexpr int SortingOrder = 140;

    explicit ScriptHudView(const KRB::Scripting::IScriptParticipants&, KRB::Scripting::Modding::HudLimits = {});
    ScriptHudView(const ScriptHudView&) = delete;
    ~ScriptHudView() override;

    void Tick();             // each frame
    void ShowError(String);  // only in a test drive

    void Text(String id, String text, String anchor, String style) override { Model.Text(id, text, anchor, style); }
    // A truck among the arguments reads as its name.
    void PhraseText(String id, HudPhrase, const engine::Value&, const engine::Value&, String anchor, String style) override;
    void PhraseBanner(HudPhrase, const engine::Value&, const engine::Value&, float seconds) override;
    void Scoreboard(bool show) override { Model.Scoreboard(show); }
    void Remove(String id) override { Model.Remove(id); }

    KRB::Scripting::Modding::ScriptHudModel Model;

private:
    template <class T = engine::ui::doc::Element> using Ptr = std::shared_ptr<T>;
    using Label = engine::ui::doc::Label;
    struct Item {
        Ptr<> box, fill;  // only bars have a fill
        Ptr<Label> label;
    };

    void AddItem(String id, KRB::Scripting::Modding::HudItemKind, String anchor) override;
    void DrawText(String id, String text, String style) override;
    void DrawBar(String id, float value01, String label) override;
    void TintItem(String id, engine::Colour) override;
    void RemoveItem(String id) override;
    void ShowBanner(String text) override;
    void HideBanner() override { banner_->Class("hidden"); }
    void ShowScoreboard(bool show) override { scoreboard_->Class("hidden", !show); }
    void RefreshScoreboard() override;

    std::string Translate(HudPhrase, const engine::Value& first, const engine::Value& second) const;

    const KRB::Scripting::IScriptParticipants& participants_;
    engine::Ref<engine::ui::doc::Document> document_;
    Ptr<> root_, scoreboard_;
    Ptr<Label> banner_, error_;
    std::map<std::string, Item> items_;
};

}  // namespace game
