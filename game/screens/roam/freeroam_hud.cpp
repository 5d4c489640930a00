#include "game/screens/roam/freeroam_hud.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/input/key.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/shown.h"
#include "game/driving/hud/drive_hud.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/screens/roam/freeroam_map.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

using Hud = FreeroamHudController;
using Stage = FreeroamHudView::Stage;

static constexpr float kUrgent = 10;
static constexpr double kGoShows = 1;

static std::string Say(const LanguageKey& key) { return Language::GetTranslation(key); }
static int WholeSeconds(float left) { return int(std::ceil(left)); }

// Lets pointers through everything but buttons, since the display covers the on-screen pads and menus.
static void LetThrough(doc::Element& root) {
    for (const auto& element : root.FindAll<doc::Element>())
        if (!dynamic_cast<doc::Button*>(element.get())) element->picks = false;
}

// Smaller in narrow windows, or its panels would meet in front of the truck.
doc::PanelSettings* Hud::CreatePanelSettings() {
    doc::PanelSettings& settings = UIPanelSettingsFactory::CreateHud(80);
    settings.scale = {.by = ui::ScreenScale::By::Fit, .reference = {1100, 800}};
    return &settings;
}

bool Hud::WireUI(doc::Element& root) {
    const doc::Ptr<doc::Element> hud = root.Find("hud");
    if (!hud) return false;
    LocalizeTree(root);
    LetThrough(root);
    WireCallback<doc::GeometryChanged>(hud, [hud = hud.get()](doc::GeometryChanged& e) {
        hud->Class("narrow", e.now.width < float(UIPanelSettingsFactory::HudReferenceResolution.width));
        hud->Class("column", e.now.width < UIButtonDriveHud::kRoomBesideScore);
        hud->Class("upright", e.now.width < e.now.height);
    });
    page_ = std::make_unique<EventWidget>(root.shared_from_this(), false);
    compass_.emplace(root.Find("compass"));
    tricks_.emplace(*root.Find("trick-score"));
    WireClick(root.Find<doc::Button>("ev-join-btn"), [this] { onJoin(); });
    WireClick(root.Find<doc::Button>("freeroam-map"), [this] { onMap(); });
    WireClick(root.Find<doc::Button>("freeroam-truck"), [this] { onTruck(); });
    WireClick(root.Find<doc::Button>("ev-dismiss-btn"), [this] { dismissed_ = true; });
    WireClick(root.Find<doc::Button>("fireworks-btn"), [this, &root] {
        constexpr int kPause = 1800;  // milliseconds
        doc::Element* const button = root.Find("fireworks-btn").get();
        onFireworks();
        button->Enable(false);
        button->After(kPause, [button] { button->Enable(true); });
    });
    return true;
}

void Hud::OnUpdate() {
    static constexpr ButtonKey kKeys[] = {{"freeroam-map", Key::N, Key::PadLeftShoulder},
                                          {"freeroam-truck", Key::U, Key::PadRightShoulder},
                                          {"ev-join-btn", Key::Enter, Key::PadA},
                                          {"ev-dismiss-btn", Key::Backspace, Key::PadDown},
                                          // Actions in events, which share keys, since no event has two of them
                                          {"fwk-fire", Key::Space, Key::PadA},
                                          {"sumo-shove", Key::Space, Key::PadA},
                                          {"bhp-throw", Key::Space, Key::PadA},
                                          {"ght-lunge", Key::Space, Key::PadA},
                                          {"ght-flare", Key::Space, Key::PadA},
                                          {"ph-decoy", Key::Space, Key::PadA},
                                          {"fireworks-btn", Key::Enter, Key::PadA}};
    if (!IsWired()) return;
    ShowKeyHints(*Root());
    if (!UIPause::IsPaused() && !FreeroamMap::opened && !RuntimeSceneEditor::IsRunning()) PressByKeys(*Root(), kKeys);
}

void Hud::Show(const FreeroamHudView& view) {
    if (!IsWired()) return;
    // Hidden under menus and the map, and while the player builds, though an event may go on meanwhile.
    page_->SetHidden("hud", UIPause::IsPaused() || FreeroamMap::opened || RuntimeSceneEditor::IsRunning());
    page_->SetClass("hud", "watching", !view.takesPart);
    page_->SetHidden("freeroam-truck", view.takesPart && (view.stage == Stage::Countdown || view.stage == Stage::Active));
    if (const Stage before = std::exchange(lastStage_, view.stage); before != view.stage) {
        span_ = std::max(view.secondsLeft, 1.f);
        if (view.stage == Stage::Announce) dismissed_ = false;
        if (view.stage == Stage::Active && before == Stage::Countdown) goUntil_ = Time::Real() + kGoShows;
    }
    ShowCards(view);
    ShowCountdown(view);
    ShowStandings(view);
    ShowResults(view);
}

void Hud::ShowCards(const FreeroamHudView& view) {
    EventWidget& page = *page_;
    const bool early = view.stage == Stage::Announce || view.stage == Stage::Joining;
    const bool joinable = view.stage == Stage::Joining;
    const int seconds = WholeSeconds(view.secondsLeft);
    if (view.stage != Stage::None && std::exchange(icon_, view.kind) != view.kind)
        for (const char* name : {"ev-join-icon", "ev-brief-icon", "ev-objective-icon"})
            if (doc::Element* const icon = page.Q(name))
                icon->Inline().BackgroundImage(doc::Picture(Assets::Load<Texture>("UI/Icons/Events/" + view.kind)));

    page.SetHidden("ev-join", !early || view.takesPart || dismissed_);
    if (early && !view.takesPart) {
        page.SetText("ev-join-title", view.title);
        page.SetText("ev-join-objective", view.objective);
        const LanguageKey window("menu_multiplayer_freeroam_hud_join_window", "Join window: {0}s");
        // an empty text keeps the space until joining opens in a moment
        page.SetText("ev-join-timer", joinable ? Say(window.With(seconds)) : "\u00a0");
        page.Q("ev-join-btn")->Enable(joinable);
        page.SetFill("ev-join-fill", joinable ? view.secondsLeft / span_ : 1);
    }
    page.SetHidden("ev-brief", !early || !view.takesPart);
    if (early && view.takesPart) {
        page.SetText("ev-brief-title", view.title);
        page.SetText("ev-brief-objective", view.objective);
        page.SetText("ev-brief-win", view.win);
        page.SetText("ev-brief-status",
                     joinable ? Say(LanguageKey("menu_multiplayer_freeroam_hud_youre_in_starts",
                                                "You're in! {0} joined · starts in {1}s")
                                        .With(view.joined, seconds))
                              : Say({"menu_multiplayer_freeroam_hud_youre_in_waiting", "You're in! Waiting for players…"}));
    }
    const bool active = view.stage == Stage::Active;
    page.SetHidden("ev-objective", !active);
    if (!active) return;
    page.SetText("ev-objective-title", view.title);
    const std::string& status = view.status.empty() ? view.objective : view.status;
    page.SetText("ev-objective-status", status);
    constexpr int kLong = 85;  // letters; a longer text would cover the clock
    page.SetClass("ev-objective", "ev-objective--long", CountLetters(status) > kLong);
    page.SetHidden("ev-objective-round", view.rounds < 2);
    page.SetText("ev-objective-round",
                 Say(LanguageKey("custom_mode_round_x_of_y", "ROUND {0} / {1}").With(view.round, view.rounds)));
    page.SetText("ev-objective-time", fmt::format("{}:{:02}", seconds / 60, seconds % 60));
    page.SetClass("ev-objective-timer", "ev-timer--urgent", view.secondsLeft <= kUrgent);
}

// Shows "GET READY", 3, 2, 1 and "GO!" to those who take part.
void Hud::ShowCountdown(const FreeroamHudView& view) {
    const int seconds = WholeSeconds(view.secondsLeft);
    const bool counts = view.takesPart && view.stage == Stage::Countdown, words = counts && seconds > 3;
    const bool go = view.takesPart && view.stage == Stage::Active && Time::Real() < goUntil_;
    std::string text;
    if (words) text = Say({"menu_multiplayer_freeroam_hud_get_ready", "GET READY"});
    else if (go) text = Say({"mp_drag_go", "GO!"});
    else if (counts && seconds > 0) text = std::to_string(seconds);
    EventWidget& page = *page_;
    page.SetHidden("ev-countdown", text.empty());
    page.SetClass("ev-countdown", "ev-countdown--words", words);
    page.SetClass("ev-countdown", "ev-countdown--go", go);
    page.SetHidden("ev-countdown-sub", !words);
    if (words) page.SetText("ev-countdown-sub", view.objective);
    if (std::exchange(counted_, text) == text || text.empty()) return;
    page.SetText("ev-countdown-num", text);
    doc::Element* const number = page.Q("ev-countdown-num");
    number->Class("tick");
    // in the next frame it begins to go back to its usual size
    number->After(1, [number] { number->Class("tick", false); });
}

// Shows the best, and in any case the player.
void Hud::ShowStandings(const FreeroamHudView& view) {
    const bool shown = view.stage == Stage::Countdown || view.stage == Stage::Active;
    page_->SetHidden("ev-standings", !shown);
    if (!shown) return;
    page_->SetText("ev-standings-count", std::to_string(view.standings.size()));
    std::vector<FreeroamHudView::Row> rows(
        view.standings.begin(), view.standings.begin() + std::min<std::ptrdiff_t>(kRows, std::ssize(view.standings)));
    const auto self = std::ranges::find(view.standings, true, &FreeroamHudView::Row::isSelf);
    if (self != view.standings.end() && self - view.standings.begin() >= kRows) rows.back() = *self;
    if (std::exchange(shownRows_, rows) == rows) return;
    doc::Element& list = *page_->Q("ev-standings-list");
    while (list.Children().size() < rows.size()) AddRow(list);
    for (std::size_t i = 0; i < list.Children().size(); i++) {
        doc::Element& row = *list.Children()[i];
        row.Class("hidden", i >= rows.size());
        if (i < rows.size()) BindRow(row, rows[i]);
    }
}

void Hud::AddRow(doc::Element& list) {
    const std::size_t place = list.Children().size();
    Assets::Load<doc::Markup>("UI/FreeroamEventStandingRow")->CloneInto(list);
    WireClick(list.Children()[place]->Find<doc::Button>("standing-mod"), [this, place] {
        if (place < shownRows_.size() && onModerate) onModerate(shownRows_[place].toModerate);
    });
}

void Hud::BindRow(doc::Element& row, const FreeroamHudView::Row& what) const {
    const auto write = [&](const char* name, const std::string& text) {
        const auto label = row.Find<doc::Label>(name);
        label->SetMarkup(false);  // a name is a player's own text
        label->Set(text);
    };
    write("standing-rank", std::to_string(what.rank));
    write("standing-name", what.name);
    write("standing-value", what.isAway ? Say({"menu_multiplayer_freeroam_hud_away", "AWAY"}) : what.value);
    row.Find("standing-mod")->Class("hidden", !what.toModerate);
    row.Class("ev-row--self", what.isSelf);
    row.Class("ev-row--away", what.isAway);
    EventWidget::ApplyRole(row, what.role == EventRole::Neutral && what.isSelf ? EventRole::You : what.role);
}

void Hud::ShowResults(const FreeroamHudView& view) {
    EventWidget& page = *page_;
    const bool shown = view.stage == Stage::Results;
    page.SetHidden("ev-results", !shown);
    page.SetClass("hud", "celebration-active", shown && view.showsWinner);
    page.SetClass("hud", "celebration-winner", shown && view.hasWon);
    if (!shown) return;
    page.SetText("ev-results-title", view.title);
    page.SetHidden("ev-podium", !view.showsWinner);
    for (std::size_t place = 0; place < 3; place++) {
        const std::string column = "ev-podium-" + std::to_string(place + 1);
        const FreeroamHudView::Row* const row = place < view.standings.size() ? &view.standings[place] : nullptr;
        page.SetClass(column, "ev-podium__col--empty", !row);
        page.SetClass(column, "ev-podium__col--self", row && row->isSelf);
        page.SetText(column + "-name", row ? row->name : "-");
        page.SetText(column + "-value", row ? row->value : "");
    }
    const auto self = std::ranges::find(view.standings, true, &FreeroamHudView::Row::isSelf);
    const bool played = self != view.standings.end();
    page.SetHidden("ev-results-place", !played && view.showsWinner);
    page.SetHidden("ev-results-stat", !played);
    page.SetHidden("ev-results-reward", !played || !view.showsWinner || (view.winsCount && !view.hasWon));
    if (played) {
        page.SetText("ev-results-place", Say(LanguageKey("final_rank", "FINAL RANK: {0}").With(self->rank)));
        page.SetText("ev-results-stat", view.result);
        page.SetText("ev-results-reward", view.winsCount ? Say({"menu_multiplayer_freeroam_hud_win_recorded",
                                                                "Your win counts for the champions"})
                                                         : Say({"menu_multiplayer_freeroam_hud_wins_need_players",
                                                                "Wins count for the champions when others play too"}));
        page.SetRole("ev-results-reward", view.winsCount ? EventRole::Safe : EventRole::Neutral);
    }
    if (!view.showsWinner) page.SetText("ev-results-place", Say({"roam_nobody_won", "NOBODY WON"}));
    page.SetText("celebration-title", view.hasWon ? Say({"menu_multiplayer_freeroam_hud_you_win", "YOU WIN!"})
                                                  : Say({"mp_drag_winner", "WINNER"}));
    page.SetText("celebration-name", view.standings.empty() ? "" : view.standings.front().name);
}

std::vector<Rect> Hud::Covers() const {
    static constexpr std::string_view kPanels[] = {
        "freeroam-map", "freeroam-truck", "compass",    "compass-objective-caption", "ev-objective",    "ev-standings",
        "trick-score",  "ev-widget-slot", "ev-results", "celebration-title",         "celebration-name"};
    return doc::CoveredBy(*Root(), kPanels);
}

EventWidget* Hud::OpenWidget(std::string_view document) {
    widget_.reset();
    doc::Element* const slot = IsWired() ? page_->Q("ev-widget-slot") : nullptr;
    const doc::Markup* const markup = slot ? Assets::Load<doc::Markup>(document) : nullptr;
    if (!markup) return nullptr;
    const doc::Ptr<doc::Element> root = markup->CloneInto(*slot);
    LetThrough(*root);
    root->Class("ev-widget-host");
    LocalizeTree(*root);
    // Moved into a layer that covers a screen of any shape.
    const doc::Ptr<doc::Element> curtain = root->Find({}, "ev-curtain");
    if (curtain) page_->Q("ev-curtains")->Add(curtain);
    widget_ = std::make_unique<EventWidget>(root, true, curtain);
    return widget_.get();
}

void Hud::Describe(Type<Hud>& t) { t.Name("FreeroamHudController").Base<UXMLController>(); }

}  // namespace game
