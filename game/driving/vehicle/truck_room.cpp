// Where a truck has room, and what belongs to the arena.
#include <algorithm>
#include <cmath>

#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/physics/query.h"
#include "engine/scene/find.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/vehicle/truck_placement.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"

using namespace engine;

namespace game {

static const LayerSet kEnd{"LevelBounds"}, kBarriers{"LevelBounds", "Wall"};
static const LayerSet kTrucks{"Truck", "Wheel", "Axle", "TyreOff", "BareRim"};
static const LayerSet kInTheWay{"LevelBounds", "Wall", "Scenery", "SceneryMedium", "Crushable", "Truck"};
// What a truck doesn't drive over from a standstill. Containers are WheelRaycastable.
static const LayerSet kStops{"LevelBounds",      "Wall",  "Scenery", "SceneryMedium",
                             "WheelRaycastable", "Truck", "Wheel",   "Axle"};
static const LayerSet kGround{"Ground", "Backflip"};

static bool IsBetween(const LayerSet& layers, Vec3 from, Vec3 to) {
    constexpr float kAbove = 0.5f;  // metres: over kerbs
    const Vec3 way = to - from;
    return Length(way) > 0.01f &&
           Physics::Raycast({from + Vec3::Up() * kAbove, Normalise(way)}, Length(way), {.layers = layers.Mask()});
}

bool TruckPlacement::HangsOnBarrier() const {
    constexpr float kAbove = 1, kReach = 25, kDrop = 1;  // metres
    static const uint32_t mask = kBarriers.Mask() | kGround.Mask();
    float top = -kInfinity, lowest = kInfinity;
    const auto look = [&](const Component& part) {
        const auto below = Physics::Raycast({part.GetTransform().Position() + Vec3::Up() * kAbove, -Vec3::Up()}, kReach,
                                            {.layers = mask, .except = &truck_.GetObject()});
        if (!below) return;
        lowest = std::min(lowest, below->point.y);
        if (kBarriers.Has(below->collider->GetObject().Layer())) top = std::max(top, below->point.y);
    };
    look(truck_);
    for (const Ref<Wheel>& wheel : truck_.allWheels)
        if (wheel) look(*wheel);
    return top - lowest > kDrop;
}

// Notes the truck's place after each metre, which is enough, and cheap. Other players' games do it for their own trucks.
void TruckPlacement::NoteWhereItStands() {
    const Transform& place = truck_.GetTransform();
    const bool isFar = Distance(place.Position(), lastGrounded_.position) > 1;
    if (truck_.isRemoteProxy || (isFar && !IsBetween(kEnd, lastGrounded_.position, place.Position()) && !HangsOnBarrier()))
        lastGrounded_ = {place.Position(), place.Rotation()};
}

Vec3 TruckPlacement::WithinArena(Vec3 place) const {
    return IsBetween(kEnd, lastGrounded_.position, place) ? lastGrounded_.position : place;
}

void TruckPlacement::MeasureTruck() {
    Transform& place = truck_.GetTransform();
    const Quat turned = place.Rotation();
    place.SetRotation({});  // colliders tell their bounds along the world's axes
    std::vector<Vec3> corners;
    for (const Collider* part : truck_.GetAll<Collider>(Where::Below))
        if (!part->Trigger() && kTrucks.Has(part->GetObject().Layer()))
            corners.insert(corners.end(),
                           {part->WorldBounds().Min() - place.Position(), part->WorldBounds().Max() - place.Position()});
    size_ = Bounds::Around(corners);
    place.SetRotation(turned);
    Physics::Sync();
}

bool TruckPlacement::HasRoom(Vec3 place, Players players, float room, const LayerSet* inTheWay) const {
    constexpr float kKerb = 0.7f;  // metres that a truck can drive over
    const float bottom = size_.Min().y + kKerb, top = std::max(size_.Max().y, bottom + 0.1f);
    const Quat turned = truck_.GetTransform().Rotation();
    const Vec3 half{size_.half.x * room, (top - bottom) / 2, size_.half.z * room};
    const Vec3 centre = place + turned * Vec3{size_.centre.x, (top + bottom) / 2, size_.centre.z};
    Collider* near[32];
    const auto found =
        Physics::Overlap(Volume::Box(centre, half, turned), near,
                         {.layers = (inTheWay ? *inTheWay : kInTheWay).Mask(), .except = &truck_.GetObject()});
    return std::ranges::all_of(found, [&](const Collider* one) {
        const TruckRoot* const other = one->Get<TruckRoot>(Where::Above);
        return other && other->isRemoteProxy && players == Players::Pass;
    });
}

// Whether a truck here would stand right behind another player's truck, where that player's camera is.
static bool HidesAPlayer(Vec3 place) {
    constexpr float kBehind = 15, kAside = 3.5f;  // metres
    return std::ranges::any_of(Find::All<TruckRoot>(), [&](const TruckRoot* truck) {
        const Vec3 seen = place - truck->GetTransform().Position();
        const Vec3 ahead = Normalise(truck->GetTransform().Forward() * Vec3{1, 0, 1});
        const float back = -Dot(seen, ahead), aside = std::abs(Dot(seen, Cross(Vec3::Up(), ahead)));
        return truck->isRemoteProxy && back > 0 && back < kBehind && aside < kAside;
    });
}

// A place near this one that is level enough to stand on, and about as high as the truck is now.
std::optional<Vec3> TruckPlacement::PlaceOnGround(Vec3 near) const {
    constexpr float kStep = 3, kLevel = 0.85f;
    const float stands = -size_.Min().y;
    const auto ground = Physics::Raycast({near + Vec3::Up() * (kStep - stands), -Vec3::Up()}, 2 * kStep,
                                         {.layers = kGround.Mask(), .except = &truck_.GetObject()});
    if (!ground || ground->normal.y < kLevel) return std::nullopt;
    return ground->point + Vec3::Up() * stands;
}

void TruckPlacement::StandAt(Vec3 place) {
    Transform& truck = truck_.GetTransform();
    truck.SetPosition(place);
    Physics::Sync();
    if (const auto contact = TryGetGroundContactLift(kGround.Mask())) truck.SetPosition(place + Vec3::Up() * contact->lift);
    lastGrounded_ = {truck.Position(), truck.Rotation()};
    Physics::Sync();
}

// Moves the truck to the nearest free place, if possible behind it, but never to the other side of a barrier. If there is
// none, the truck stays where it is.
void TruckPlacement::MakeRoom(Vec3 from, Players players) {
    constexpr int kTurns = 12;
    constexpr float kReach = 20, kStep = 1;  // metres
    constexpr float kApart = 1.4f;           // times the truck's size, since players need room between them to drive off
    Transform& truck = truck_.GetTransform();
    if (size_ == Bounds()) MeasureTruck();
    const Vec3 wanted = truck.Position();
    const bool isCutOff = IsBetween(kBarriers, from, wanted);

    const bool mayHide = players != Players::CountWithView;
    if (!isCutOff && HasRoom(wanted, players) && (mayHide || !HidesAPlayer(wanted))) return;
    const Vec3 centre = isCutOff ? from : wanted;
    const Vec3 back = Normalise(truck.Forward() * Vec3{-1, 0, -1});
    const float room = players == Players::Pass ? kTight : kApart;
    for (float away = isCutOff ? 0 : kStep; away <= kReach; away += kStep)
        for (int i = 0; i < (away > 0 ? kTurns : 1); i++) {
            const float turn = float((i + 1) / 2) * (i % 2 ? 360.f : -360.f) / kTurns;
            const auto place = PlaceOnGround(centre + Quat::AngleAxis(turn, Vec3::Up()) * back * away);
            if (!place || IsBetween(kBarriers, from, *place) || !HasRoom(*place, players, room)) continue;
            if (players != Players::Pass && HidesAPlayer(*place)) continue;
            return StandAt(*place);
        }
    if (isCutOff) StandAt(from);
}

// Whoever holds the throttle drives off. With its nose against something the truck turns, as little as it must; where that isn't
// enough, it stands aside.
void TruckPlacement::FaceFreeWay() {
    constexpr int kTurns = 12;
    constexpr float kWay = 8, kStep = 2, kReach = 14;  // metres
    constexpr float kWide = 1.2f;  // more than the truck's size, since a wheel on the edge of something would tip it over
    Transform& truck = truck_.GetTransform();
    const Vec3 here = truck.Position();
    const Quat heading = truck.Rotation();
    const auto turned = [&](int i) {
        return Quat::AngleAxis(float((i + 1) / 2) * (i % 2 ? 360.f : -360.f) / kTurns, Vec3::Up()) * heading;
    };
    const auto isWayFree = [&](Vec3 place) {
        for (float way = 0; way <= kWay; way += kStep) {  // up and down with the ground, but up no bank
            const auto next = way > 0 ? PlaceOnGround(place + truck.Forward() * kStep) : place;
            if (!next || !HasRoom(*next, Players::Pass, kWide, &kStops)) return false;
            place = *next;
        }
        return true;
    };
    for (float away = 0; away <= kReach; away += kStep)
        for (int i = 0; i < (away > 0 ? kTurns : 1); i++) {
            const auto place = away > 0 ? PlaceOnGround(here - turned(i) * Vec3::Forward() * away) : here;
            if (!place || IsBetween(kBarriers, here, *place)) continue;
            for (int turn = 0; turn < kTurns; turn++) {
                truck.SetRotation(turned(turn));
                if (isWayFree(*place)) return away > 0 || turn > 0 ? StandAt(*place) : void();
            }
        }
    truck.SetRotation(heading);
}

void TruckPlacement::KeepOffPlayers() { MakeRoom(truck_.GetTransform().Position(), Players::CountWithView); }

bool TruckPlacement::StepAside() {
    const Vec3 here = truck_.GetTransform().Position();
    if (size_ == Bounds() || HasRoom(here, Players::Count) || !HasRoom(here, Players::Pass)) return false;
    MakeRoom(here, Players::Count);
    return truck_.GetTransform().Position() != here;
}

}  // namespace game
