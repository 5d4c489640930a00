#include "game/qa/benches/truck_bounce_test_panel.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/time.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/driving/wheels/wheel.h"
#include "game/driving/wheels/wheel_spring.h"
#include "game/qa/benches/truck_bounce_drop_tester.h"

using namespace engine;

namespace game {
namespace {

using Tester = TruckBounceDropTester;
using State = Tester::TestState;

void Show(doc::Element& within, std::string_view name, const std::string& text) { within.Find<doc::Text>(name)->Set(text); }

std::string Force(float newtons) {
    return newtons >= 1000 ? fmt::format("{:.1f} kN", newtons / 1000) : fmt::format("{:.0f} N", newtons);
}

void ShowWheel(doc::Element& row, const WheelRunStats* stats) {
    const Wheel* const wheel = stats ? stats->wheel.Get() : nullptr;
    const int overlaps = wheel ? wheel->AxleGroundOverlap() : 0;
    row.Class("grounded", wheel && wheel->contact.onGroundDown);
    row.Class("intersecting", overlaps > 0);
    if (!wheel) {
        for (const auto& label : row.FindAll<doc::Label>()) label->Set("—");
        return Show(row, "wheel-state", "WAITING");
    }
    Show(row, "wheel-name", std::string(NameOf(wheel->wheelPos)));
    Show(row, "wheel-state", wheel->contact.onGroundDown ? "CONTACT" : "AIR");
    Show(row, "wheel-load", Force(wheel->contact.normalForce));
    Show(row, "wheel-rays", fmt::format("{:g}", wheel->contact.hits));
    Show(row, "wheel-deflection", fmt::format("{:.1f} cm", wheel->contact.compression * 100));
    Show(row, "wheel-bounce", Force(wheel->spring->Readout().bounce));
    Show(row, "wheel-return", fmt::format("{:.2f}x", stats->velocityReturnRatio));
    Show(row, "wheel-contact", overlaps ? fmt::format("AXLE OVERLAP ×{}", overlaps) : wheel->ContactDescription());
}

}  // namespace

doc::Document* TruckBounceTestPanel::ResolveDocument() {
    SceneObject& host = SceneObject::Create("TruckBounceTestPanel_UIDoc");
    TrackDispose(host);
    return &host.Add<doc::Document>();
}
doc::PanelSettings* TruckBounceTestPanel::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateHud(32760); }
void TruckBounceTestPanel::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/TruckBounceTestPanel");
}

bool TruckBounceTestPanel::WireUI(doc::Element& root) {
    const auto choice = root.Find<doc::Dropdown>("test-dropdown");
    if (!tester_ || !choice) return false;
    std::vector<std::string> names;
    for (const Tester::TestDefinition& test : Tester::Tests()) names.emplace_back(test.name);
    choice->SetChoices(std::move(names));
    WireValueChanged<std::string>(choice, [this, list = choice.get()](auto&) { tester_->SelectTest(list->Index()); });
    WireValueChanged<float>(root.Find("camera-follow-slider"),
                            [this](doc::Changed<float>& change) { tester_->cameraFollowSpeed = Clamp01(change.now); });
    WireClick(root.Find<doc::Button>("previous-btn"), [this] { tester_->SelectRelative(-1); });
    WireClick(root.Find<doc::Button>("next-btn"), [this] { tester_->SelectRelative(1); });
    WireClick(root.Find<doc::Button>("position-btn"), [this] { tester_->PrepareSelectedTest(); });
    WireClick(root.Find<doc::Button>("run-btn"), [this] { tester_->RunSelectedTest(); });
    WireClick(root.Find<doc::Button>("stop-btn"), [this] { tester_->StopRun(); });
    return true;
}

void TruckBounceTestPanel::OnUpdate() {
    if (Time::Unscaled() < nextRefresh_) return;
    nextRefresh_ = Time::Unscaled() + 0.08;
    RefreshAll();
}

void TruckBounceTestPanel::RefreshAll() {
    if (!IsWired() || !tester_) return;
    doc::Element& panel = *Root();
    ShowTest(panel);
    ShowRun(panel);
    for (std::size_t i = 0; i < 4; i++)
        ShowWheel(*panel.Find(fmt::format("wheel-{}", i)), i < tester_->wheels.size() ? &tester_->wheels[i] : nullptr);

    const bool running = tester_->state == State::Running;
    for (const char* control : {"previous-btn", "next-btn", "test-dropdown", "position-btn"})
        panel.Find(control)->Enable(tester_->HasTruck() && !running);
    panel.Find("run-btn")->Enable(tester_->HasTruck());
    panel.Find("stop-btn")->Enable(running);
    Show(panel, "run-btn", running ? "RESTART TEST" : tester_->state == State::Complete ? "RETEST" : "RUN TEST");
    panel.Find<doc::Field<float>>("camera-follow-slider")->SetQuietly(tester_->cameraFollowSpeed);
    Show(panel, "camera-follow-value", fmt::format("{:.2f}", tester_->cameraFollowSpeed));
}

void TruckBounceTestPanel::ShowTest(doc::Element& panel) const {
    const Tester::TestDefinition& test = tester_->SelectedTest();
    const auto [forward, reverse, brake, steering] = test.input;
    panel.Find<doc::Dropdown>("test-dropdown")->SetQuietly(std::string(test.name));
    Show(panel, "test-description", std::string(test.description));
    Show(panel, "pose-value",
         fmt::format("{:.1f} m  •  pitch {}°  •  roll {}°", tester_->dropHeight, test.pitch, test.roll));
    Show(panel, "input-value",
         test.input == Tester::HeldInput() ? "Coasting — no controls held"
                                           : fmt::format("forward {}  reverse {}  brake {}  steer {}{}", forward, reverse,
                                                         brake, steering > 0 ? "+" : "", steering));
    for (const auto& [chip, held] :
         {std::pair{"forward-chip", forward}, {"reverse-chip", reverse}, {"brake-chip", brake}, {"steer-chip", steering}})
        panel.Find(chip)->Class("active", held != 0);
}

void TruckBounceTestPanel::ShowRun(doc::Element& panel) const {
    constexpr std::pair<const char*, const char*> kStates[] = {{"LOADING", "row"},
                                                               {"READY", "row ready"},
                                                               {"RUNNING", "row running"},
                                                               {"COMPLETE", "row complete"},
                                                               {"ERROR", "row error"}};
    const auto [state, classes] = kStates[int(tester_->state)];
    Show(panel, "status-label", state);
    panel.Find("status-pill")->SetClasses(classes);
    panel.Find("error-box")->Class("hidden", tester_->state != State::Error);
    Show(panel, "error-label", tester_->errorMessage);
    Show(panel, "timer-value", fmt::format("{:.2f} / {:.2f} s", tester_->elapsed, Tester::kDuration));
    panel.Find<doc::ProgressBar>("run-progress")->SetQuietly(100 * Clamp01(tester_->elapsed / Tester::kDuration));

    Show(panel, "metric-force", Force(tester_->Peak(&WheelRunStats::peakNormalForce)));
    Show(panel, "metric-bounce", Force(tester_->Peak(&WheelRunStats::peakBounceForce)));
    Show(panel, "metric-deflection", fmt::format("{:.1f} cm", 100 * tester_->Peak(&WheelRunStats::maxDeflection)));
    Show(panel, "metric-overrun", fmt::format("{:.2f} cm", 100 * tester_->Peak(&WheelRunStats::maxOverrun)));
    Show(panel, "metric-return", fmt::format("{:.2f}x", tester_->Peak(&WheelRunStats::velocityReturnRatio)));
    Show(panel, "metric-rebound", fmt::format("{:.2f} m", tester_->ChassisReboundHeight()));
    Show(panel, "report-path", tester_->lastReportPath);
    Show(panel, "summary-path", tester_->lastSummaryPath);
}

void TruckBounceTestPanel::Describe(Type<TruckBounceTestPanel>& t) { t.Name("TruckBounceTestPanel").Base<UXMLController>(); }

}  // namespace game
