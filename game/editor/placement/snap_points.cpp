#include "game/editor/placement/snap_points.h"

#include "engine/core/error.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

std::vector<SnapPointProvider*>& Providers() {
    static auto& _providers = *new std::vector<SnapPointProvider*>;
    return _providers;
}

}  // namespace

std::span<SnapPointProvider* const> SnapPointProvider::All() { return Providers(); }
SnapPointProvider* SnapPointProvider::FindByID(int32_t id) { return dynamic_cast<SnapPointProvider*>(Object::Find(id)); }

void SnapPointProvider::OnAwake() { Providers().push_back(this); }
void SnapPointProvider::OnDestroy() { std::erase(Providers(), this); }

const SnapPointProvider::LocalPoint& SnapPointProvider::Point(int index) const {
    if (index < 0 || index >= Count()) throw ArgumentError("There is no such snap point.", "index");
    return points[std::size_t(index)];
}

Vec3 SnapPointProvider::GetSnapPositionWorld(int index) const {
    return GetTransform().PointToWorld(GetSnapPositionLocal(index));
}

// The scale is included, so that the points of a mirrored prop still face outwards.
Quat SnapPointProvider::GetSnapRotationWorld(int index) const {
    const Quat local = GetSnapRotationLocal(index);
    const auto inWorld = [&](Vec3 direction) { return Normalise(GetTransform().VectorToWorld(local * direction)); };
    return Quat::Look(inWorld(Vec3::Forward()), inWorld(Vec3::Up()));
}

SnapPointCache SnapPointCache::CaptureWorldPoints(const SnapPointProvider* provider) {
    if (!provider) return {};
    SnapPointCache cache{provider->InstanceId(), {}};
    for (int i = 0; i < provider->Count(); i++) cache.worldSpacePoints.push_back(provider->GetSnapPositionWorld(i));
    return cache;
}

void SnapPointProvider::LocalPoint::Describe(Type<LocalPoint>& t) {
    t.Name("VYRGames.RuntimeEditor.SnapPointProvider+LocalPoint");
    t.Field("localPosition", &LocalPoint::localPosition);
    t.Field("localEuler", &LocalPoint::localEuler);
}

void SnapPointProvider::Describe(Type<SnapPointProvider>& t) {
    t.Name("VYRGames.RuntimeEditor.SnapPointProvider").Base<Behaviour>();
    t.Field("m_points", &SnapPointProvider::points);
}

}  // namespace game
