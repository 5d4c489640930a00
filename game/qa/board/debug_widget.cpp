#include "game/qa/board/debug_widget.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/qa/tester_role.h"
#include "game/framework/ui/panel_order.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/qa/board/tools_board.h"
#include "game/qa/goals/goal_hud.h"
#include "game/qa/remote/ide_tunnel.h"
#include "game/qa/support/inbox_board.h"
#include "game/qa/support/report_forms.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

static Ref<SnagwireDebugWidget> widget;
constexpr int kBelowBoards = 28000;

static Task<> Send(BugReportData typed) {
    // waits until the form has gone, so that the picture shows the game
    for (int frame = 0; frame < 3; frame++) co_await NextFrame();
    Snagwire::Report(typed.title, typed.description, "bug", {}, {{"severity", typed.severity}});
}

// Pauses the run while the player writes, unless others drive along. Text that wasn't sent is there again the next time.
static void OpenReport() {
    static BugReportData unsent;
    if (Find::First<BugReportUI>()) return;
    const bool pauses = UIPause::IsPausable() && !UIPause::IsPaused();
    if (pauses) UIPause::PauseWithoutMenu();
    SceneObject& host = SceneObject::Create("Snagwire_BugReport");
    host.KeepAcrossLoads();
    auto& form = host.Add<BugReportUI>();
    const auto close = [host = Ref(&host), pauses](BugReportData left) {
        unsent = std::move(left);
        Destroy(host.Get());
        if (pauses) UIPause::SetPaused(false);
    };
    form.Fill(unsent);
    form.Init(
        [close](BugReportData typed) {
            close({});
            Send(std::move(typed)).Forget();
        },
        [close, &form] { close(form.Typed()); });
}

void SnagwireDebugWidget::Show() {
    if (widget || !RoleState::IsTester()) return;
    SceneObject& host = SceneObject::Create("Snagwire_DebugPill");
    host.KeepAcrossLoads();
    widget = &host.Add<SnagwireDebugWidget>();
}

void SnagwireDebugWidget::Hide() {
    if (widget) Destroy(&widget->GetObject());
}

doc::Document* SnagwireDebugWidget::ResolveDocument() { return &GetObject().Add<doc::Document>(); }
doc::PanelSettings* SnagwireDebugWidget::CreatePanelSettings() { return &UIPanelSettingsFactory::Create(kBelowBoards); }
// The boards that it opens may cover it, but no question of the game.
void SnagwireDebugWidget::OnUpdate() {
    const UXMLDialog* const top = UXMLDialog::TopModal();
    const bool isOfTesters = top && RecordOf(*top).Name().starts_with("Snagwire");
    if (Doc() && Doc()->settings)
        Doc()->settings->order = float(isOfTesters ? kBelowBoards : PanelOrder::kHighestDialog + 1);
}
void SnagwireDebugWidget::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/SnagwireDebugWidget");
}

bool SnagwireDebugWidget::WireUI(doc::Element& root) {
    pill_ = root.Find("pill"), menu_ = root.Find("menu"), behind_ = root.Find("menu-behind");
    if (!pill_ || !menu_ || !behind_) return false;
    LocalizeTree(root);
    const auto press = [&](const char* button, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(button), [this, call = std::move(call)] {
            OpenMenu(false);
            call();
        });
    };
    press("report", &OpenReport);
    press("inbox", [] { SnagwireInboxBoard::Open(); });
    press("tools", [] { SnagwireToolsBoard::Open(); });
    press("feature", [] { SnagwireInboxBoard::Open(SnagwireInboxBoard::Wishes); });
    press("goal", [] { SnagwireGoalHud::HandleAction("show"); });
    press("exit", [] {
        IdeTunnel::Close();
        Hide();
    });
    root.Find("goals")->Class("hidden", !RoleState::IsInternal());
    WireClick(root.Find<doc::Button>("goals"), [this] {
        SnagwireGoalHud::SetEnabled(!SnagwireGoalHud::IsEnabled());
        ShowGoalMode();
    });
    ShowGoalMode();
    WireClick(root.Find<doc::Button>("more"), [this] { OpenMenu(true); });
    WireClick(root.Find<doc::Button>("menu-close"), [this] { OpenMenu(false); });
    WireCallback<doc::PointerDown>(behind_, [this](doc::PointerDown& e) {
        if (e.target == behind_) OpenMenu(false);
    });

    WireCallback<doc::PointerDown>(pill_, [this](doc::PointerDown& e) {
        const Rect place = pill_->World();
        grip_ = Grip{e.pointer, e.at, {place.x, place.y}};
        pill_->Capture(e.pointer);
    });
    WireCallback<doc::PointerMove>(pill_, [this](doc::PointerMove& e) { Drag(e); });
    WireCallback<doc::PointerUp>(pill_, [this](doc::PointerUp& e) {
        if (grip_ && grip_->pointer == e.pointer) grip_.reset(), pill_->Release(e.pointer);
    });
    blink_ = root.Every(800, [dot = root.Find("dot"), lit = true]() mutable { dot->Class("dim", lit = !lit); });
    TrackUnwire([this] { blink_.Stop(); });
    return true;
}

void SnagwireDebugWidget::ShowGoalMode() {
    const bool on = SnagwireGoalHud::IsEnabled();
    const LanguageKey name("QA goal mode", "QA goal mode"),
        state = on ? LanguageKey("option_on", "On") : LanguageKey("option_off", "Off");
    Root()->Find<doc::Button>("goals")->Set(
        Language::Joined({Language::GetTranslation(name), ": ", Language::GetTranslation(state)}));
    Root()->Find("goal")->Class("hidden", !on);
}

// Moves the pill with the pointer, but never beyond the edges of the screen.
void SnagwireDebugWidget::Drag(const doc::PointerMove& e) {
    if (!grip_ || grip_->pointer != e.pointer) return;
    const Rect screen = Root()->World(), own = pill_->World();
    const Vec2 to = grip_->pill + e.at - grip_->from;
    pill_->Inline().Right(doc::Auto);
    pill_->Inline().Left(std::clamp(to.x, 0.f, std::max(0.f, screen.width - own.width)));
    pill_->Inline().Top(std::clamp(to.y, 0.f, std::max(0.f, screen.height - own.height)));
}

// Shows the menu below the pill, or above it if there is no room.
void SnagwireDebugWidget::OpenMenu(bool open) {
    constexpr float kWide = 300, kHigh = 330, kApart = 6;
    behind_->Class("hidden", !open);
    if (!open) return;
    ShowGoalMode();  // goal mode may have been switched elsewhere
    const Rect screen = Root()->World(), pill = pill_->World();
    const float below = pill.y + pill.height + kApart;
    menu_->Inline().Left(std::clamp(pill.x, 0.f, std::max(0.f, screen.width - kWide)));
    menu_->Inline().Top(below + kHigh < screen.height ? below : std::max(0.f, pill.y - kApart - kHigh));
}

void SnagwireDebugWidget::Describe(Type<SnagwireDebugWidget>& t) { t.Name("SnagwireDebugWidget").Base<UXMLController>(); }

}  // namespace game
