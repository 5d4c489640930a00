#include "game/scripting/host/ui/hud_view.h"

#include <fmt/ranges.h>

#include "engine/ui/doc/fields.h"
#include "game/scripting/host/ui/controls.h"

namespace game {
namespace {

constexpr int kLongestError = 600;
constexpr std::size_t kMostErrors = 3;
constexpr double kStaysFor = 3;  // seconds: an error names the line, and the next one only says that the script has stopped

template <class T = doc::Element> doc::Ptr<T> AddHudPart(doc::Element& parent, doc::Word cls) {
    const doc::Ptr<T> part = parent.AddNew<T>();
    part->Class(cls);
    part->picks = false;
    return part;
}

void SetShown(doc::Element& element, bool shown) {
    element.Inline().Display(shown ? doc::Display::Flex : doc::Display::None);
}

}  // namespace

UiToolkitScriptHud::UiToolkitScriptHud(UiToolkitSurface& surface, const IModClock& clock, ScriptHudSources sources,
                                       HudLimits limits)
    : model(*this, clock, limits),
      clock_(clock),
      sources_(std::move(sources)),
      layer_(surface.AddLayer("script-hud", true)) {
    const auto right = AddHudPart(*layer_, "hud-right");  // here texts push the scoreboard down
    for (const std::string_view anchor : ScriptHudModel::Anchors)
        (anchors_[std::string(anchor)] = AddHudPart(anchor == "top-right" ? *right : *layer_, "hud-anchor"))
            ->Class(fmt::format("hud-anchor--{}", anchor));
    board_ = AddHudPart(*right, "hud-board");
    banner_ = AddHudPart<doc::Label>(*layer_, "hud-banner");
    error_ = AddHudPart<doc::Label>(*layer_, "hud-error");
    error_->SetMarkup(false);
    SetShown(*board_, false), SetShown(*banner_, false), SetShown(*error_, false);
}

void UiToolkitScriptHud::Tick() {
    model.Tick();
    if (clock_.UnscaledTime() > errorsEndAt_) ShowError("");
}

void UiToolkitScriptHud::ShowError(std::string_view message, double seconds) {
    const double now = clock_.UnscaledTime();
    if (message.empty() || now - std::exchange(lastErrorAt_, now) > kStaysFor) errors_.clear();
    errorsEndAt_ = std::max(errors_.empty() ? 0 : errorsEndAt_, now + seconds);
    if (!message.empty()) errors_.emplace_back(message);
    if (errors_.size() > kMostErrors) errors_.erase(errors_.begin());
    SetText(*error_, fmt::to_string(fmt::join(errors_, "\n")), kLongestError);
    SetShown(*error_, !message.empty() && sources_.showsErrors && sources_.showsErrors());
}

void UiToolkitScriptHud::PhraseText(String id, HudPhrase phrase, const engine::Value& first, const engine::Value& second,
                                    String anchor, String style) {
    if (sources_.translate) model.Text(id, sources_.translate(phrase, first, second), anchor, style);
}

void UiToolkitScriptHud::PhraseBanner(HudPhrase phrase, const engine::Value& first, const engine::Value& second,
                                      float seconds) {
    if (sources_.translate) model.Banner(sources_.translate(phrase, first, second), seconds);
}

void UiToolkitScriptHud::AddItem(String id, HudItemKind kind, String anchor) {
    doc::Element& place = *anchors_.at(anchor);
    doc::Ptr<doc::Element>& item = items_[id];
    if (item) place.Add(item);
    else if (kind == HudItemKind::Text) item = AddHudPart<doc::Label>(place, "hud-text");
    else item = AddHudPart<doc::ProgressBar>(place, "hud-bar");
}

void UiToolkitScriptHud::DrawText(String id, String text, String style) {
    doc::Element& item = *items_.at(id);
    SetText(item, text, model.limits.textLength);
    for (const std::string_view known : ScriptHudModel::Styles)
        item.Class(fmt::format("hud-text--{}", known), known == style);
}

void UiToolkitScriptHud::DrawBar(String id, float value01, String label) {
    doc::Element& item = *items_.at(id);
    SetText(item, label, model.limits.textLength);
    SetValue(item, value01 * 100, 0);
    for (const doc::Ptr<doc::Element>& part : item.Parts()) part->picks = false;
}

void UiToolkitScriptHud::TintItem(String id, engine::Colour colour) {
    doc::Element& item = *items_.at(id);
    if (const auto fill = item.Find("", "ui-progress-bar__fill")) fill->Inline().BackgroundColour(colour);
    else item.Inline().TextColour(colour);
}

void UiToolkitScriptHud::RemoveItem(String id) {
    if (const auto item = items_.extract(id)) item.mapped()->Remove();
}

void UiToolkitScriptHud::ShowBanner(String text) { banner_->Set(text), SetShown(*banner_, true); }
void UiToolkitScriptHud::HideBanner() { SetShown(*banner_, false); }
void UiToolkitScriptHud::ShowScoreboard(bool show) { SetShown(*board_, show); }

void UiToolkitScriptHud::RefreshScoreboard() {
    board_->Clear();
    if (!sources_.standings) return;
    for (const auto& [name, score, isOwn, isOut] : sources_.standings()) {
        const doc::Ptr<doc::Element> row = AddHudPart(*board_, "hud-board__row");
        row->Class("hud-board__row--own", isOwn);
        row->Class("hud-board__row--out", isOut);
        for (const std::string& text : {name, score}) {
            const doc::Ptr<doc::Label> cell = AddHudPart<doc::Label>(*row, "hud-board__cell");
            cell->SetMarkup(false);
            cell->Set(text);
        }
        row->Children().back()->Class("hud-board__score");
    }
}

}  // namespace game
