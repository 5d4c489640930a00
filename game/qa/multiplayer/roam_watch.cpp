// A picture of an event that tells what it is about.
//     roam watch FILE 20      for so many seconds of the event that is on, keeps the player's view at its liveliest moment
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/core/turns.h"
#include "engine/physics/physics.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/transform.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/modes/roam/event_objects.h"
#include "game/modes/roam/event_world_kit.h"
#include "game/qa/multiplayer/roam_events.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

// Events that are about what trucks do in the air. There the player's truck leaps, as over a ramp.
struct Leap {
    FreeroamEventType type;
    float up, ahead, turns;  // m/s up and ahead; backward turns in one flight
};
constexpr Leap kLeaps[] = {{FreeroamEventType::BestScore2Min, 12, 0, 1},    {FreeroamEventType::LongestCombo2Min, 12, 0, 1},
                           {FreeroamEventType::TrickScoreFrenzy, 12, 0, 1}, {FreeroamEventType::HotZoneTricks, 12, 0, 1},
                           {FreeroamEventType::HighestJump2Min, 13, 0, 0},  {FreeroamEventType::LongestJump2Min, 9, 12, 0}};

const Leap* LeapOf(FreeroamEventType type) {
    const auto leap = std::ranges::find(kLeaps, type, &Leap::type);
    return leap == std::end(kLeaps) ? nullptr : leap;
}

float HeightOf(const TruckRoot& truck) {
    const Vec3 at = truck.GetTransform().Position();
    const auto ground = Ground::Under(at, 0, 60);
    return ground ? at.y - ground->point.y : 0;
}

// Where the crown is, if the event is about one.
std::optional<Vec3> WearsCrown(const FreeroamEvents& events) {
    if (events.EventType() != FreeroamEventType::LongestCombo2Min) return {};
    std::optional<EventParticipant> best;
    for (const int slot : events.JoinedSlots())
        if (const auto one = *events.TryGetParticipant(slot); one.standing > (best ? best->standing : 0)) best = one;
    const auto truck = best ? events.TruckOf(*best) : std::nullopt;
    return truck ? std::optional(truck->position) : std::nullopt;
}

// Takes the camera that turns round the player's truck, as far off as the player may move it, and looks over the truck at
// what matters; during a leap, from the truck's side.
class Cameraman {
public:
    Cameraman() : camera_(dynamic_cast<CameraRotate*>(Generator::Cameras::Find(kCamera))) {
        if (!camera_) throw Error("There is no camera to turn");
        Generator::Cameras::EnableCamera(kCamera);
    }

    void Aim() const {
        constexpr float kBeside = 12;  // degrees to the side, so that the truck doesn't hide what matters
        constexpr float kLevel = 17, kAround[] = {0, 25, -25, 50, -50, 80, -80, 120, -120, 180};  // degrees
        const TruckRoot* const own = NetworkTruck::LocalCarController();
        if (!own || !camera_) return;
        const Vec3 from = own->GetTransform().Position(), to = Subject(*own) - from;
        if (std::hypot(to.x, to.z) < 2) return;
        const float yaw = std::atan2(to.x, to.z) / kRadians + kBeside;
        camera_->distance = camera_->distanceMax;
        camera_->y = kLevel;
        for (const float around : kAround) {
            camera_->x = yaw + around;
            const Vec3 back = Quat::Euler({kLevel, camera_->x, 0}) * -Vec3::Forward();
            if (Ground::HasFreeView(from + Vec3::Up(), back, camera_->distance + 1)) return;
        }
    }

private:
    static constexpr const char* kCamera = "Auto Rotate";

    static Vec3 Subject(const TruckRoot& own) {
        constexpr float kFar = 70;
        FreeroamEvents& events = RoamEvents();
        const Vec3 at = own.GetTransform().Position();
        const auto self = events.TryGetLocalParticipant();
        const EventModeBase* const mode = events.CurrentMode();
        if (events.EventType() == FreeroamEventType::BestScore2Min) return events.EventCenter();
        if (const auto crowned = WearsCrown(events); crowned && Distance(*crowned, at) > 3) return *crowned;
        if (LeapOf(events.EventType())) return at + 10 * Cross(own.GetTransform().Forward(), Vec3::Up());
        if (events.EventType() == FreeroamEventType::MusicalTrucks) return NearestPad(events, at);
        for (const int slot : events.JoinedSlots())  // who has the bomb, the flag, the crown
            if (const auto one = *events.TryGetParticipant(slot);
                one.Has(FreeroamParticipantFlags::IsIt) && !events.IsLocal(one))
                if (const auto truck = events.TruckOf(one); truck && Distance(truck->position, at) < kFar)
                    return truck->position;
        const auto goal = self && mode ? mode->NavPoint(events, *self) : std::nullopt;
        return goal && Distance(*goal, at) < kFar ? *goal : events.EventCenter();
    }

    static Vec3 NearestPad(const FreeroamEvents& events, Vec3 from) {
        constexpr float kLeast = 8;  // metres: the view would spin if it followed pads right beside the truck
        Vec3 nearest = events.EventCenter();
        for (int i = 0; i < FreeroamEvents::kModePoints; i++)
            if (const Vec3 pad = events.GetModePoint(i);
                Length(pad) > 0 && Distance(pad, from) > kLeast && Distance(pad, from) < Distance(nearest, from))
                nearest = pad;
        return nearest;
    }

    Ref<CameraRotate> camera_;
};

// Has the player's truck leap again whenever it has rolled for a while.
void LeapOn(double& next) {
    constexpr double kRolls = 4;  // seconds, so that combos can end
    const Leap* const leap = RoamEvents().IsActive() ? LeapOf(RoamEvents().EventType()) : nullptr;
    const TruckRoot* const own = NetworkTruck::LocalCarController();
    if (!leap || !own) return;
    const Transform& truck = own->GetTransform();
    if (HeightOf(*own) > 2.5f || truck.Up().y < 0.9f) next = std::max(next, Time::Now() + kRolls);
    if (Time::Now() < next) return;
    next = Time::Now() + kRolls;
    const float flight = 2 * leap->up / -Physics::Gravity().y;
    const Vec3 ahead = Normalise(Vec3{truck.Forward().x, 0, truck.Forward().z});
    EventWorldKit::Push(NetworkTruck::local.Get(), Vec3::Up() * leap->up + ahead * leap->ahead,
                        truck.Right() * (-leap->turns * 360 * kRadians / flight));
}

// Tells how much goes on in the player's view: trucks near by, what the event is about, and what just happened.
class Liveliness {
public:
    Liveliness() {
        heard_ = RoamEvents().onModeFx.Add([this](Vec3 at) { happened_ = at, when_ = Time::Now(); });
    }

    double Now() const {
        const Camera* const camera = Generator::Cameras::CurrentRenderCamera();
        const TruckRoot* const own = NetworkTruck::LocalCarController();
        if (!camera || !own) return 0;
        FreeroamEvents& events = RoamEvents();
        double sum = 0;
        for (const int slot : events.JoinedSlots()) {
            const auto one = *events.TryGetParticipant(slot);
            if (const auto truck = events.IsLocal(one) ? std::nullopt : events.TruckOf(one))
                sum += (one.Has(FreeroamParticipantFlags::IsIt) ? 2 : 0.35) * InView(*camera, truck->position);
        }
        const auto self = events.TryGetLocalParticipant();
        EventModeBase* const mode = events.CurrentMode();
        if (const auto goal = self && mode ? mode->NavPoint(events, *self) : std::nullopt) sum += 2 * InView(*camera, *goal);
        const double age = Time::Now() - when_;
        if (age > 0.15 && age < 0.9) sum += 4 * InView(*camera, happened_);
        const Transform& truck = own->GetTransform();
        constexpr float kLeast = 7;  // metres from the camera; a truck that is nearer has a wall behind the camera
        for (int i = 0; i < FreeroamEvents::kModePoints; i++)  // pads, letters, ramps
            if (const Vec3 point = events.GetModePoint(i); Length(point) > 0) sum += 0.4 * InView(*camera, point);
        if (events.EventType() == FreeroamEventType::BestScore2Min)  // a new call covers the judge's board for a moment
            sum = age < 2.5 ? 0 : sum + 12 * InView(*camera, events.EventCenter());
        for (int i = 0; i < FreeroamEvents::kObjectives; i++)  // money, letters, the flag
            if (const auto* const prop = EventModeBase::Objective<NetworkEventProp>(events, i); prop && !prop->hidden)
                sum += 0.5 * InView(*camera, prop->GetTransform().Position());
        constexpr int kScramble = 2;  // the stage in which its pads are lit
        if (events.EventType() == FreeroamEventType::MusicalTrucks && events.GetModeData(0) != kScramble) sum *= 0.1;
        if (events.EventType() == FreeroamEventType::ReachAPoint) {  // best on the way to the beacon, with it in view
            const float left = Distance(Beacon(events), truck.Position());
            if (left < 18 || left > 60 || InView(*camera, Beacon(events)) == 0) sum *= 0.1;
        }
        if (IsHidden(*camera, truck.Position())) return 0.01 * sum;
        if (InView(*camera, truck.Position()) == 0 || camera->ToView(truck.Position()).z < kLeast) return 0.01 * sum;
        if (const Leap* const leap = LeapOf(events.EventType())) {
            const double air = Clamp01((HeightOf(*own) - 2) / 4), over = leap->turns > 0 ? (1 - truck.Up().y) / 2 : 1;
            const bool leads = self && mode && mode->RoleOf(events, *self) == EventRole::Leader;
            const auto crowned = WearsCrown(events);
            return 0.3 * sum + 3 * air * (1 + 2 * over) + 4 * leads + (crowned ? 14 * InView(*camera, *crowned) : 0);
        }
        return truck.Up().y > 0.7f ? sum : sum * 0.4;
    }

private:
    // 1 if the point is as near as the player's truck, less if it is farther away, and 0 if it can't be seen.
    static double InView(const Camera& camera, Vec3 point) {
        constexpr float kNear = 20;
        const Vec3 at = camera.ToView(point + Vec3::Up());
        if (at.z < 4 || at.x < 0.12f || at.x > 0.88f || at.y < 0.12f || at.y > 0.85f) return 0;
        if ((at.x < 0.25f || at.x > 0.75f) && at.y > 0.5f) return 0;  // panels of the display cover these corners
        const Vec3 eye = camera.GetTransform().Position(), way = point + Vec3::Up() - eye;
        if (!Ground::HasFreeView(point, -Normalise(way), Length(way))) return 0;
        return std::min(kNear / at.z, 1.f);
    }

    static Vec3 Beacon(const FreeroamEvents& events) {
        const NetworkEventZone* const zone = EventModeBase::Zone(events);
        return zone ? zone->center : events.EventCenter();
    }

    // Whether another truck hides the player's.
    static bool IsHidden(const Camera& camera, Vec3 own) {
        const Vec3 at = camera.ToView(own);
        for (const int slot : RoamEvents().JoinedSlots()) {
            const auto one = *RoamEvents().TryGetParticipant(slot);
            const auto truck = RoamEvents().IsLocal(one) ? std::nullopt : RoamEvents().TruckOf(one);
            const Vec3 there = truck ? camera.ToView(truck->position) : Vec3();
            if (there.z > 0 && there.z < at.z - 0.7f && std::abs(there.x - at.x) < 0.2f) return true;
        }
        return false;
    }

    Subscription heard_;
    Vec3 happened_;
    double when_ = -kInfinity;
};

// roam watch tag.png 20
Task<> WatchEvent(Words words) {
    if (words.size() != 2) throw ArgumentError("Say a file and how many seconds");
    // how much livelier a moment must be than the last one that was kept: otherwise too many would be drawn for nothing
    constexpr double kLeast = 0.05, kBetter = 1.15;
    const Liveliness liveliness;
    const Cameraman cameraman;
    const Subscription leaps = Loop::Add(Turns::kPilots, [next = Time::Now()]() mutable { LeapOn(next); });
    double best = 0;
    std::optional<Image> kept;
    for (const double found = Time::Now() + 2; Time::Now() < found; co_await NextFrame()) cameraman.Aim();
    for (const double end = Time::Now() + std::stod(words[1]); Time::Now() < end && RoamEvents().IsActive();
         co_await NextFrame()) {
        cameraman.Aim();
        const double now = liveliness.Now();
        if (kept && now < best * kBetter + kLeast) continue;
        best = now;
        kept = co_await Graphics::Capture();
    }
    if (!kept) throw Error("No event is on");
    Log::Info(fmt::format("The liveliest moment has {:.2f}", best));
    Files::Replace(words[0], WritePng(*kept));
}

const TourStep watch{"roam watch", &WatchEvent};

}  // namespace
}  // namespace game
