// What is staged around a match: a black screen between turns, the trucks that are introduced, and the podium for the best.
#include <algorithm>

#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "game/driving/damage/damage_target.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/framework/events/tagged_events.h"
#include "game/framework/ui/menu_keys.h"
#include "game/levels/objects/level.h"
#include "game/modes/match/freestyle_runner.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/screens/podium/entry_showcase.h"
#include "game/screens/podium/podium_showcase.h"
#include "game/screens/rooms/match_board.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {

using Runner = MultiplayerFreestyleRunner;

// Between two turns trucks drop to their places, and what they have knocked about is put right. Nobody sees that.
void Runner::CoverArena() {
    constexpr double kSeconds = 0.7;  // until the trucks stand, also those of players with a slow connection
    constexpr int kOrder = 1500;
    const bool drivesAlready =
        netRunStartTick_ && SessionTime() > netRunStartTick_ * Network()->Session().TickSeconds() - kBeforeStart;
    if (netTurnAttempt_ <= 1 || drivesAlready) return;
    cover_ = &SceneObject::Create("BlackScreenCanvas");
    cover_->Add<ui::canvas::Canvas>().order = kOrder;
    auto& black = SceneObject::Create("BlackScreen", &cover_->GetTransform()).Add<ui::canvas::Image>();
    black.Rectangle().Fill();
    black.colour = Colour::Black();
    Destroy(cover_.Get(), kSeconds);
}

// The host has left time for this before the start. Latecomers see the rest of it, or nothing.
void Runner::IntroduceTrucks() {
    if (cover_) return;
    if (!introduction_ && std::exchange(displaysHidden_, false)) {
        board_->SetVisible(true);
        if (run_) run_->ShowDisplays(true);
    }
    if (!netRunStartTick_ || std::exchange(introduced_, true)) return;
    std::vector<FreestyleEntryShowcase::Entry> entries;
    for (int i = 0; i < SeatCount(); i++) {
        const FreestyleSeat seat = netSeats_[i];
        const NetworkTruck* const truck = TruckOf(seat.player);
        if (truck && truck->IsTruckBuilt() && (netTurnAttempt_ == 1 || Drives(seat)))
            entries.push_back(
                {&truck->carController->GetTransform(), truck->truckName, NetworkEntity::DisplayName(seat.name.Text())});
    }
    const double seconds = netRunStartTick_ * Network()->Session().TickSeconds() - kBeforeStart - SessionTime();
    if (entries.empty() || seconds < 1) return;
    const auto each = float(seconds / double(entries.size()));
    introduction_ = &FreestyleEntryShowcase::Play(std::move(entries), each);
    displaysHidden_ = true;
    board_->SetVisible(false);
    if (run_) run_->ShowDisplays(false);
}

// Whoever comes back during the results hears of the others' trucks a little later.
bool Runner::IsPodiumReady() {
    constexpr double kPatience = 5;  // seconds
    if (!podiumBy_) podiumBy_ = Time::Unscaled() + kPatience;
    std::vector<int> best = Ranked();
    best.resize(std::min(best.size(), FreestylePodiumShowcase::kPlaces));
    return Time::Unscaled() >= *podiumBy_ || std::ranges::all_of(best, [this](int i) {
               const NetworkTruck* const truck = TruckOf(netSeats_[i].player);
               return truck ? truck->IsTruckBuilt() : !IsHere(netSeats_[i].player);
           });
}

void Runner::StartPodium() {
    ShowStats();
    TaggedEvents::Invoke("FireworkTrigger", std::string("FreestyleEnd"));
    const auto prizes = MultiplayerCashPrizes::ForField(Competitors());
    std::vector<FreestylePodiumShowcase::Entry> entries;
    int rank = 0;
    for (const int i : Ranked()) {
        if (++rank > int(FreestylePodiumShowcase::kPlaces)) break;
        const FreestyleSeat seat = netSeats_[i];
        const NetworkTruck* const truck = TruckOf(seat.player);
        auto payload = truck ? truck->TryGetCachedSpawnPayload() : std::nullopt;
        if (!payload) continue;  // the player has left, so there is no truck to show
        entries.push_back({.rank = rank,
                           .truckName = truck->truckName,
                           .driverName = NetworkEntity::DisplayName(seat.name.Text()),
                           .reward = CashText(prizes[std::size_t(rank - 1)]),
                           .payload = std::move(*payload),
                           .damage = DamageTarget::GetDamageInfo(
                               truck->truckOID, truck->GetAll<DamageTarget>(Where::Below, Inactive::Include)),
                           .isLocal = seat.player == Network()->Session().Local()});
    }
    Vec3 middle;
    const auto& places = LoadedLevel().spawnPoints;
    for (const auto& place : places) middle += place->Position() / float(places.size());
    podium_ = FreestylePodiumShowcase::Play(std::move(entries), middle);
    if (!podium_) return;
    TaggedEvents::Invoke("FireworkTrigger", std::string("PodiumFinish"));
    board_->ShowBesidePodium();
    if (run_) run_->ShowDisplays(false);
}

// The trucks stand on the podium now, so the real ones are hidden. Checked again when their number changes, since players
// who come back bring theirs later.
void Runner::HideTrucks() {
    const auto trucks = NetworkEntity::GetTrucks();
    const auto built = int(std::ranges::count_if(trucks, [](const NetworkTruck* truck) { return truck->IsTruckBuilt(); }));
    if (std::exchange(hidden_, built) == built) return;
    for (const NetworkTruck* truck : trucks)
        for (Renderer* renderer : truck->GetAll<Renderer>(Where::Below)) renderer->SetEnabled(false);
}

void Runner::ShowStats() const {
    const auto best = [&](auto value) {
        MultiplayerMatchBoard::Best best;
        for (int i = 0; i < SeatCount(); i++) {
            const FreestyleSeat seat = netSeats_[i];
            const auto his = float(seat.*value);
            if (his > best.value) best = {NetworkEntity::DisplayName(seat.name.Text()), his};
            else if (his == best.value) best.name.clear();  // two players share the best value, so it shows no name
        }
        return best;
    };
    board_->ShowStats(best(&FreestyleSeat::longestJump), best(&FreestyleSeat::highestJump),
                      best(&FreestyleSeat::bestMultiplier));
}

void Runner::EndShows() {
    if (cover_) Destroy(cover_.Get());
    if (introduction_) Destroy(&introduction_->GetObject());
    if (podium_) podium_->Dismiss();
}

}  // namespace game
