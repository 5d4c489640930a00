#include "game/qa/goals/goal_banner.h"

#include <fmt/format.h>

#include <array>
#include <cmath>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/qa/goals/goal_hud.h"

using namespace engine;

namespace game {
namespace {

using State = GoalBannerModel::State;

Ref<SnagwireGoalBannerManaged> banner;

constexpr std::pair<const char*, const char*> kControls[] = {
    {"prev", "prev"}, {"next", "next"}, {"skip", "skip"}, {"speed", "speed"}, {"report", "report"}};

// A piece of confetti that is thrown out of the middle of the card. Its speed is that for each tick of 16 ms.
struct Chip {
    doc::Ptr<doc::Element> element;
    float x, y, vx, vy;
};
constexpr int kChips = 18, kBurstMs = 1100;

}  // namespace

void SnagwireGoalBannerManaged::Show(const GoalBannerModel& model) {
    if (!banner) {
        SceneObject& host = SceneObject::Create("Snagwire_GoalBanner");
        host.KeepAcrossLoads();
        banner = &host.Add<SnagwireGoalBannerManaged>();
    }
    banner->model_ = model;
    banner->shown_ = true;
    banner->Refresh();
}

void SnagwireGoalBannerManaged::Hide() {
    if (!banner) return;
    banner->shown_ = false;
    banner->Refresh();
}

doc::Document* SnagwireGoalBannerManaged::ResolveDocument() { return &GetObject().Add<doc::Document>(); }
doc::PanelSettings* SnagwireGoalBannerManaged::CreatePanelSettings() { return &UIPanelSettingsFactory::Create(28000); }
void SnagwireGoalBannerManaged::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/SnagwireGoalBanner");
}

bool SnagwireGoalBannerManaged::WireUI(doc::Element& root) {
    card_ = root.Find("card");
    if (!card_) return false;
    WireClickable(card_, [this] { Peek(); });
    for (const auto& [button, action] : kControls)
        WireClickable(root.Find(button), [action] { SnagwireGoalHud::HandleAction(action); });
    return true;
}

void SnagwireGoalBannerManaged::Refresh() {
    if (!IsWired()) return;
    peek_.Stop();
    miss_.Stop();
    card_->Class("hidden", !shown_);
    if (!shown_) return;

    const auto show = [&](const char* name, const std::string& text) { card_->Find<doc::Text>(name)->Set(text); };
    const auto dim = [&](const char* name, bool on) { card_->Find(name)->Class("dim", on); };
    show("body", model_.body);
    show("miss", model_.missReason);
    show("position", model_.count ? fmt::format("{}/{}", model_.index, model_.count) : "");
    show("speed", model_.speed.empty() ? "1x" : model_.speed);
    dim("prev", model_.count < 2);
    dim("next", model_.count < 2);
    card_->Find("speed")->Class("fast", !model_.speed.empty() && model_.speed != "1x");
    card_->Find("report")->Class("hidden", !model_.canReport);
    card_->Find("controls")->Class("hidden", !model_.showControls);
    card_->Class("celebrate", model_.state == State::Celebrate);
    card_->Find("miss")->Class("hidden", model_.missReason.empty());
    if (!model_.missReason.empty()) miss_ = card_->After(2500, [this] { card_->Find("miss")->Class("hidden"); });
    if (model_.state == State::Celebrate) ConfettiBurst();
    if (model_.state == State::Shake) ShakeAnim();
}

void SnagwireGoalBannerManaged::Peek() {
    card_->Class("hidden");
    peek_ = Root()->After(5000, [this] { card_->Class("hidden", !shown_); });
}

// From side to side, by 8 units at first, twice in a third of a second.
void SnagwireGoalBannerManaged::ShakeAnim() {
    shake_.Stop();
    shake_ = card_->Every(20, [this, tick = 0]() mutable {
        const float part = tick++ / 16.f;
        card_->Inline().Translate(doc::Shift{(1 - part) * std::sin(part * 4 * std::numbers::pi_v<float>) * 8, 0});
        if (part < 1) return;
        card_->Inline().Translate(doc::Unset);
        shake_.Stop();
    });
}

void SnagwireGoalBannerManaged::ConfettiBurst() {
    static constexpr std::array kColours{Colour(1, 0.86f, 0.3f), Colour(0.36f, 0.78f, 1), Colour(1, 0.45f, 0.55f),
                                         Colour(0.55f, 0.95f, 0.55f), Colour(0.8f, 0.55f, 1)};
    for (const auto& old : card_->FindAll("", "chip")) old->Remove();
    std::vector<Chip> chips;
    for (int i = 0; i < kChips; i++) {
        const float side = float(i) / (kChips - 1) - 0.5f;
        chips.push_back({card_->AddNew(), side * 200 + 220, 24, side * 3.2f, (i % 5) * -0.5f - 2.4f});
        chips.back().element->picks = false;
        chips.back().element->Class("chip");
        chips.back()
            .element->Inline()
            .Position(doc::Position::Absolute)
            .Width(6)
            .Height(9)
            .BackgroundColour(kColours[i % 5]);
    }
    confetti_ = card_->Every(16, [this, chips = std::move(chips), ms = 0]() mutable {
        ms += 16;
        for (Chip& chip : chips) {
            chip.vy += 0.55f;
            chip.element->Inline()
                .Left(chip.x += chip.vx)
                .Top(chip.y += chip.vy)
                .Opacity(1 - std::min(1.f, float(ms) / kBurstMs));
        }
        if (ms < kBurstMs) return;
        for (const Chip& chip : chips) chip.element->Remove();
        confetti_.Stop();
    });
}

void SnagwireGoalBannerManaged::Describe(Type<SnagwireGoalBannerManaged>& t) {
    t.Name("SnagwireGoalBannerManaged").Base<UXMLController>();
}

}  // namespace game
