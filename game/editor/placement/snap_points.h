#pragma once

#include <span>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"

namespace game {

// The spots at which a prop joins others. Each looks out of its prop; two that are joined face each other.
//     SnapPointProvider
//       m_points localPosition=0,0,4
//       m_points localPosition=0,0,-4 localEuler=0,180,0
class SnapPointProvider final : public engine::Behaviour {
public:
    struct LocalPoint {
        engine::Vec3 localPosition, localEuler;

        static void Describe(engine::Type<LocalPoint>&);
    };
    std::vector<LocalPoint> points;

    static std::span<SnapPointProvider* const> All();  // also contains disabled ones. In the order in which they woke up
    static SnapPointProvider* FindByID(int32_t instanceId);  // nullptr: none

    int Count() const { return int(points.size()); }

    // These throw ArgumentError if there is no such index.
    engine::Vec3 GetSnapPositionLocal(int index) const { return Point(index).localPosition; }
    engine::Quat GetSnapRotationLocal(int index) const { return engine::Quat::Euler(Point(index).localEuler); }
    engine::Vec3 GetSnapPositionWorld(int index) const;
    engine::Quat GetSnapRotationWorld(int index) const;

    void OnAwake() override;
    void OnDestroy() override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<SnapPointProvider>&);

private:
    const LocalPoint& Point(int index) const;
};

// Where the points of a provider were at some moment.
struct SnapPointCache {
    int32_t providerID = 0;
    std::vector<engine::Vec3> worldSpacePoints;

    static SnapPointCache CaptureWorldPoints(const SnapPointProvider*);  // nullptr: the result has no points
    SnapPointProvider* Provider() const { return SnapPointProvider::FindByID(providerID); }
};

}  // namespace game
