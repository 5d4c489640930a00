// Tells the screen what the events are about, ten times a second.
#include <algorithm>

#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_signs.h"
#include "game/modes/roam/freeroam_runner.h"
#include "game/modes/roam/winner_camera.h"
#include "game/multiplayer/entities/network_entity.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/roam/freeroam_hud.h"
#include "game/screens/rooms/moderation_menu.h"

using namespace engine;

namespace game {

using Runner = MultiplayerFreeroamRunner;
using Phase = FreeroamEventPhase;

static constexpr double kRefresh = 0.1;

void Runner::RefreshHud() {
    if (!hud_ || !hud_->IsReady()) return;
    const bool isDue = Time::Unscaled() >= nextRefresh_;
    RefreshCompass(isDue);
    CoverEyes();
    if (!isDue) return;
    nextRefresh_ = Time::Unscaled() + kRefresh;
    hud_->Show(Look());
    RefreshWidget();
    const bool plays = events_->IsActive() && events_->LocalIsParticipant() && !drone_;
    hud_->ShowTricks(plays ? NetworkTruck::LocalCarController() : nullptr);
    EventSigns::panels = hud_->Covers();
    if (UIButtonDrive* const controls = UIButtonDrive::Instance()) {
        const EventModeBase* const mode = events_->CurrentMode();
        controls->SetCombosCount(plays && mode && mode->CountsCombos());
        std::ranges::copy(controls->Hud().ButtonsCover(), std::back_inserter(EventSigns::panels));
    }
    WatchWinner();
}

FreeroamHudView Runner::Look() {
    using Stage = FreeroamHudView::Stage;
    FreeroamEvents& events = *events_;
    const EventModeBase* const mode = events.CurrentMode();
    if (!mode || events.Phase() == Phase::Idle || events.Phase() == Phase::Cooldown) return {};

    const FreeroamEventType type = events.EventType();
    FreeroamHudView view{.stage = Stage(events.Phase()),
                         .kind = std::string(FreeroamEventCatalog::MemberName(type)),
                         .title = FreeroamEventCatalog::DisplayName(type),
                         .objective = mode->ObjectiveText(),
                         .win = mode->WinConditionText()};
    const auto self = events.TryGetLocalParticipant();
    view.secondsLeft = events.PhaseSecondsRemaining();
    view.takesPart = events.LocalIsParticipant() || events.JoinsSoon();
    view.joined = events.JoinedCount();
    view.round = events.RoundIndex(), view.rounds = events.RoundTarget();
    view.status = self ? mode->StatusText(events, *self) : mode->WatcherText(events);
    if (self) view.result = mode->ResultText(*self);
    view.winsCount = events.CountHumanParticipants() > 1;
    view.hasWon = events.LocalIsWinner();

    auto standings = events.GetStandingsSnapshot();
    if (const auto winner = events.Phase() == Phase::Results ? events.TryGetEventWinner() : std::nullopt) {
        view.showsWinner = true;
        const auto first = std::ranges::find_if(standings, [&](const auto& one) { return one.SameAs(*winner); });
        if (first != standings.end()) std::rotate(standings.begin(), first, first + 1);
    }
    const auto mayModerate = [&](const EventParticipant& one) {
        return !one.IsBot() && !events.IsLocal(one) && MultiplayerModerationMenu::HasAnythingFor(one.player);
    };
    for (std::size_t place = 0; const EventParticipant& one : standings) {
        const bool shares = view.showsWinner && place > 0 && events.IsLevel(one, standings[place - 1]);
        place++;
        view.standings.push_back({.rank = shares ? view.standings.back().rank : int(place),
                                  .name = events.GetParticipantName(one),
                                  .value = mode->FormatRowValue(one),
                                  .role = mode->RoleOf(events, one),
                                  .isSelf = events.IsLocal(one),
                                  .isAway = one.IsAway(),
                                  .toModerate = mayModerate(one) ? one.player : PlayerRef()});
    }
    return view;
}

void Runner::RefreshWidget() {
    EventModeBase* const mode = events_->CurrentMode();
    const bool on = mode && (events_->Phase() == Phase::Countdown || events_->IsActive());
    if (const EventModeBase* const wanted = on ? mode : nullptr; std::exchange(widgetOf_, wanted) != wanted) {
        hud_->CloseWidget();
        widget_ = on ? hud_->OpenWidget("UI/FreeroamEvents/" +
                                        std::string(FreeroamEventCatalog::MemberName(events_->EventType())) + "Widget")
                     : nullptr;
        if (widget_) mode->BindWidget(*widget_, *events_);
    }
    if (!widget_) return;
    const auto self = events_->TryGetLocalParticipant();
    mode->UpdateWidget(*widget_, *events_, self ? &*self : nullptr);
}

// Blindfolds the player by hiding the world from their camera.
void Runner::CoverEyes() {
    const EventModeBase* const mode = events_->CurrentMode();
    const auto self = events_->TryGetLocalParticipant();
    Camera* const eyes =
        mode && self && mode->IsBlindfolded(*events_, *self) ? Generator::Cameras::CurrentRenderCamera() : nullptr;
    if (hiddenWorld_ && hiddenWorld_->From() == eyes) return;
    hiddenWorld_.reset();
    if (eyes) hiddenWorld_.emplace(*eyes);
}

// Turns the compass with the camera in each frame. Its texts are looked up less often.
void Runner::RefreshCompass(bool texts) {
    const Camera* const camera = Generator::Cameras::CurrentRenderCamera();
    const NetworkTruck* const own = NetworkTruck::local.Get();
    if (!camera || !own || !run_) return hud_->Compass().Hide();
    CompassView& view = compass_;
    view.origin = own->GetTransform().Position();
    view.heading = camera->GetTransform().Forward();
    if (std::abs(view.heading.y) > 0.99f) view.heading = own->GetTransform().Forward();
    if (texts) concealed_ = events_->ConcealedTrucks();
    std::size_t drivers = 0;
    for (const NetworkTruck* truck : NetworkEntity::GetTrucks()) {
        if (truck == own || std::ranges::count(concealed_, truck->Network()->Id().raw)) continue;
        if (drivers == view.drivers.size()) view.drivers.emplace_back();
        CompassView::Driver& driver = view.drivers[drivers++];
        const uint32_t id = truck->Network()->Id().raw;
        if (std::exchange(driver.id, id) != id || texts)
            driver.name = NetworkEntity::DisplayNameOr(NetworkEntity::GetEntity(truck->ownerEntityId), truck->truckName);
        driver.position = truck->GetTransform().Position();
    }
    view.drivers.resize(drivers);
    if (texts) LookUpGoal(view);
    hud_->Compass().Show(view);
}

void Runner::LookUpGoal(CompassView& view) {
    // Metres beyond the event's area at which the player is called back. The distance to the others doesn't count, since a
    // race's leader may be far ahead.
    constexpr float kStrays = 20;
    FreeroamEvents& events = *events_;
    const EventModeBase* const mode = events.CurrentMode();
    const auto self = events.TryGetLocalParticipant();
    view.objective = view.event = {};
    view.warns = false;
    view.caption.clear();
    if (mode && self && events.IsActive() && events.LocalIsParticipant()) {
        const auto goal = mode->HasNavObjective() ? mode->NavPoint(events, *self) : std::nullopt;
        view.warns = EventModeBase::DistXZ(view.origin, events.EventCenter()) > events.EventRadius() + kStrays;
        view.objective = view.warns ? events.EventCenter() : goal;
        if (view.warns) view.caption = EventText("get_back", "Get back to the event!");
        else if (goal) view.caption = mode->NavLabel(events, *self);
    } else if (events.EventBeaconActive()) {
        view.event = events.EventCenter();
        view.eventKind = FreeroamEventCatalog::MemberName(events.EventType());
    }
}

// While the results are shown, a camera circles the winner's truck for players who have lost. The others go on driving.
void Runner::WatchWinner() {
    const auto winner = events_->Phase() == Phase::Results ? events_->TryGetEventWinner() : std::nullopt;
    const NetworkTruck* const truck =
        winner && !drone_ && !inMenu_ && events_->TryGetLocalParticipant() && !events_->LocalIsWinner()
            ? events_->TryGetParticipantTruck(*winner)
            : nullptr;
    if (std::exchange(watchesWinner_, truck != nullptr) == (truck != nullptr)) return;
    ShowDisplays();
    if (truck) {
        winnerCamera_ = &CreateWinnerCamera(*this, truck->GetTransform());
        Generator::Cameras::EnableCamera(kWinnerCamera);
    } else {
        if (const TruckRoot* const own = NetworkTruck::LocalCarController(); own && !drone_)
            own->cameras->ChangePreferredCamera();
        Generator::Cameras::Remove(kWinnerCamera);
    }
}

}  // namespace game
