#include "game/scripting/match/hud_view.h"

#include "engine/assets/assets.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/RuntimeEditor/package_runtime_editor/play_mode.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/scripting/scene/mod_runtime.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

using namespace KRB::Scripting::Modding;
using KRB::Scripting::Truck;

template <class T = doc::Element> doc::Ptr<T> Add(doc::Element& parent, std::string_view classes) {
    const auto element = parent.AddNew<T>();
    element->SetClasses(classes);
    element->picks = false;
    if constexpr (std::is_same_v<T, doc::Label>) element->SetMarkup(false);
    return element;
}

LanguageKey KeyOf(HudPhrase phrase) {
    switch (phrase) {
        case HudPhrase::RoundOf: return {"custom_mode_round_x_of_y", "Round {0} of {1}"};
        case HudPhrase::WinsRound: return {"custom_mode_wins_round", "{0} wins round {1}"};
        case HudPhrase::Draw: return {"custom_mode_draw", "Draw"};
        case HudPhrase::KnockedOut: return {"custom_mode_knocked_out", "{0} knocked out {1}"};
        case HudPhrase::IsOut: return {"custom_mode_is_out", "{0} is out"};
        default: return LanguageKey::Raw("");
    }
}

}  // namespace

ScriptHudView::ScriptHudView(const KRB::Scripting::IScriptParticipants& participants, HudLimits limits)
    : Model(*this, KRB::Scripting::SceneModding::EngineModClock::Instance(), limits),
      participants_(participants),
      document_(&SceneObject::Create("~ScriptHud").Add<doc::Document>()),
      root_(std::make_shared<doc::Element>()) {
    document_->markup = Assets::Load<doc::Markup>("UI/ScriptHud");
    document_->settings = &UIPanelSettingsFactory::CreateHud(SortingOrder);
    root_->Class("script-hud");
    root_->picks = false;
    for (const std::string_view anchor : ScriptHudModel::Anchors) Add(*root_, "anchor")->SetName(anchor);
    scoreboard_ = Add(*root_->Find("top-left"), "scoreboard hidden");
    scoreboard_->SetName("scoreboard");
    banner_ = Add<doc::Label>(*root_, "banner hidden");
    banner_->SetName("banner");
    error_ = Add<doc::Label>(*root_, "error hidden");
}

ScriptHudView::~ScriptHudView() {
    if (!document_) return;
    Destroy(document_->settings.Get());
    Destroy(&document_->GetObject());
}

void ScriptHudView::Tick() {
    // The document's own root comes a frame late, and scripts write at once.
    if (const auto shown = document_ ? document_->Root() : nullptr; shown && root_->Parent() != shown.get()) {
        shown->picks = false;
        shown->Add(root_);
    }
    root_->Class("game-paused", GameModeMachine::IsPaused());
    Model.Tick();
}

void ScriptHudView::ShowError(String message) {
    if (!RuntimeEditorPlayMode::IsPlayModeActive()) return;
    error_->Set(message);
    error_->Class("hidden", false);
}

std::string ScriptHudView::Translate(HudPhrase phrase, const Value& first, const Value& second) const {
    const auto named = [&](const Value& value) {
        return value.To<SceneObject>() ? Value(participants_.Name(value.To<SceneObject>())) : value;
    };
    return Language::GetTranslation(KeyOf(phrase).With(named(first), named(second)));
}

void ScriptHudView::PhraseText(String id, HudPhrase phrase, const Value& first, const Value& second, String anchor,
                               String style) {
    Model.Text(id, Translate(phrase, first, second), anchor, style);
}

void ScriptHudView::PhraseBanner(HudPhrase phrase, const Value& first, const Value& second, float seconds) {
    Model.Banner(Translate(phrase, first, second), seconds);
}

void ScriptHudView::AddItem(String id, HudItemKind kind, String anchor) {
    doc::Element& place = *root_->Find(anchor);
    Item& item = items_[id];
    if (item.box) return place.Add(item.box);
    item.box = Add(place, kind == HudItemKind::Bar ? "bar" : "item");
    if (kind == HudItemKind::Bar) item.fill = Add(*item.box, "bar__fill");
    item.label = Add<doc::Label>(*item.box, "hud-text");
}

void ScriptHudView::DrawText(String id, String text, String style) {
    Label& label = *items_.at(id).label;
    label.Set(text);
    for (const std::string_view known : ScriptHudModel::Styles) label.Class("hud-" + std::string(known), style == known);
}

void ScriptHudView::DrawBar(String id, float value01, String label) {
    items_.at(id).fill->Inline().Width(doc::Percent(value01 * 100));
    items_.at(id).label->Set(label);
}

void ScriptHudView::TintItem(String id, Colour colour) {
    const Item& item = items_.at(id);
    if (item.fill) item.fill->Inline().BackgroundColour(colour);
    else item.label->Inline().TextColour(colour);
}

void ScriptHudView::RemoveItem(String id) { items_.extract(id).mapped().box->Remove(); }

void ScriptHudView::ShowBanner(String text) {
    banner_->Set(text);
    banner_->Class("hidden", false);
}

void ScriptHudView::RefreshScoreboard() {
    std::multimap<int, Truck, std::greater<>> byPoints;  // equals keep their order
    for (const Truck truck : participants_.All()) byPoints.emplace(participants_.Points(truck), truck);
    scoreboard_->Clear();
    for (const auto& [points, truck] : byPoints) {
        const auto row = Add(*scoreboard_, "row");
        row->Class("row--own", participants_.IsLocal(truck));
        row->Class("row--out", participants_.IsEliminated(truck));
        Add<Label>(*row, "row__name")->Set(participants_.Name(truck));
        Add<Label>(*row, "row__points")->Set(std::to_string(points));
    }
}

}  // namespace game
