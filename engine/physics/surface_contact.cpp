#include "engine/physics/surface_contact.h"

#include <BulletCollision/CollisionDispatch/btConvexConcaveCollisionAlgorithm.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btConcaveShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <LinearMath/btAabbUtil2.h>

#include <algorithm>
#include <cmath>

#include "engine/physics/segment.h"

namespace engine {
namespace {

using Side = const btCollisionObjectWrapper;

const btVector3 kNone(0, 0, 0);

class NearTriangles final : public btConvexTriangleCallback {
public:
    using btConvexTriangleCallback::btConvexTriangleCallback;

    void Begin(Side& solid, Side& surface, btManifoldResult& result, float margin, float reach) {
        surface_ = &surface, result_ = &result, margin_ = margin;
        shape_ = static_cast<const btConvexShape*>(solid.getCollisionShape());
        pose_ = surface.getWorldTransform().inverseTimes(solid.getWorldTransform());
        reach_ = reach;
        capsule_ = shape_->getShapeType() == CAPSULE_SHAPE_PROXYTYPE ? static_cast<const btCapsuleShape*>(shape_) : nullptr;
        if (capsule_) {
            middle_ = pose_.getOrigin();
            halves_ = {pose_.getBasis().getColumn(capsule_->getUpAxis()) * capsule_->getHalfHeight(), kNone, kNone};
            round_ = capsule_->getRadius();
            return;
        }
        btVector3 low, high;
        shape_->getAabb(btTransform::getIdentity(), low, high);
        middle_ = pose_ * ((low + high) / 2);
        for (int i = 0; i < 3; i++) halves_[i] = pose_.getBasis().getColumn(i) * ((high[i] - low[i]) / 2);
        round_ = 0;
    }
    void processTriangle(btVector3* corners, int part, int index) override {
        if (!TestTriangleAgainstAabb2(corners, getAabbMin(), getAabbMax()) || !Reaches(corners)) return;
        if (!capsule_ || !MeetCapsule(corners, part, index)) btConvexTriangleCallback::processTriangle(corners, part, index);
    }

private:
    // Whether the solid comes as near as contacts begin: to the triangle's inside beyond each edge, and to its plane. All four
    // are tried at once, first with the box around the solid.
    bool Reaches(const btVector3* corners) const {
        const btVector3 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
        const bool above = normal.dot(pose_.getOrigin() - corners[0]) >= 0;
        const Vectors from = Together(corners[0], corners[1], corners[2], corners[0]);
        const Vectors to = Together(corners[1], corners[2], corners[0], corners[0]);
        Vectors ways = Cross(Vectors{to[0] - from[0], to[1] - from[1], to[2] - from[2]}, normal), away;
        for (int axis = 0; axis < 3; axis++) {
            ways[axis][3] = above ? normal[axis] : -normal[axis];
            away[axis] = middle_[axis] - from[axis];
        }
        const Four lengths = __builtin_elementwise_sqrt(Dot(ways, ways));
        Four least = Dot(ways, away) - round_ * lengths;
        for (const btVector3& half : halves_) least -= __builtin_elementwise_abs(Dot(ways, half));
        if (Any(least > reach_ * lengths)) return false;
        if (capsule_) return true;
        btVector3 nearest;  // to the plane, which is the last, and rules out most
        for (int i = 3; i >= 0; i--) {
            const btVector3 way(ways[0][i], ways[1][i], ways[2][i]), point = Farthest(-way);
            if (way.dot(point - corners[i % 3]) > (reach_ + shape_->getMargin()) * lengths[i]) return false;
            if (i == 3) nearest = point;
        }
        return MayTouch(nearest, corners);
    }

    // Bullet's search takes 12,000 instructions, and half of them found nothing. A few steps of another one rule those out: from
    // a point of the solid to the triangle, and on towards what of the solid lies farthest that way.
    bool MayTouch(btVector3 point, const btVector3* corners) const {
        constexpr int kSteps = 4;
        for (int i = 0; i < kSteps; i++) {
            const btVector3 on = ClosestPoints(point, point, corners).onTriangle, way = point - on, next = Farthest(-way);
            const float highest = std::max(
                {way.dot(corners[0] - on), way.dot(corners[1] - on), way.dot(corners[2] - on)});  // 0, but for noise
            if (way.dot(next - on) - highest > (reach_ + shape_->getMargin()) * way.length()) return false;
            const btVector3 step = next - point;
            const float square = step.length2();
            if (square < 1e-8f) return true;
            point += step * std::clamp(-way.dot(step) / square, 0.f, 1.f);
        }
        return true;
    }
    btVector3 Farthest(const btVector3& way) const {  // of the solid without its margin
        return pose_ * shape_->localGetSupportingVertexWithoutMargin(way * pose_.getBasis());
    }

    // Trucks that have lost their tyres ride on capsules, over many triangles at once. False: its axis goes through, and only
    // a search finds the way out.
    bool MeetCapsule(btVector3* corners, int part, int index) {
        constexpr float kThrough = 1e-3f;
        const auto [onAxis, onTriangle, square] = ClosestPoints(middle_ - halves_[0], middle_ + halves_[0], corners);
        if (square < kThrough * kThrough) return false;
        const float distance = std::sqrt(square), gap = distance - capsule_->getRadius() - margin_;
        if (gap > reach_) return true;

        btTriangleShape triangle(corners[0], corners[1], corners[2]);
        const btTransform& place = surface_->getWorldTransform();
        const Side piece(surface_, &triangle, surface_->getCollisionObject(), place, part, index);
        const btVector3 normal = (onAxis - onTriangle) / distance, point = onTriangle + normal * margin_;
        const auto add = [&](Side* whole, auto wrap, auto identify) {
            (result_->*wrap)(&piece);
            (result_->*identify)(part, index);
            result_->addContactPoint(place.getBasis() * normal, place * point, gap);
            (result_->*wrap)(whole);
        };
        using Result = btManifoldResult;
        if (result_->getBody0Internal() == piece.getCollisionObject())
            add(result_->getBody0Wrap(), &Result::setBody0Wrap, &Result::setShapeIdentifiersA);
        else add(result_->getBody1Wrap(), &Result::setBody1Wrap, &Result::setShapeIdentifiersB);
        return true;
    }

    Side* surface_ = nullptr;
    btManifoldResult* result_ = nullptr;
    float margin_ = 0;  // of the surface
    const btConvexShape* shape_ = nullptr;
    const btCapsuleShape* capsule_ = nullptr;  // the same, if it is one
    btTransform pose_;                         // of the solid, seen from the surface
    btVector3 middle_;                         // there, of a capsule or of the box around any other solid
    std::array<btVector3, 3> halves_;          // from there to its sides; of a capsule the first leads to its end
    float round_ = 0;                          // the radius of a capsule
    float reach_ = 0;
};

class SurfaceContact final : public btActivatingCollisionAlgorithm {
public:
    SurfaceContact(const btCollisionAlgorithmConstructionInfo& info, Side* a, Side* b, bool solidFirst)
        : btActivatingCollisionAlgorithm(info, a, b),
          triangles_(info.m_dispatcher1, a, b, !solidFirst),
          solidFirst_(solidFirst) {}

    void processCollision(Side* a, Side* b, const btDispatcherInfo& info, btManifoldResult* result) override {
        constexpr float kRounding = 1e-3f;
        Side &solid = solidFirst_ ? *a : *b, &surface = solidFirst_ ? *b : *a;
        const auto& mesh = *static_cast<const btConcaveShape*>(surface.getCollisionShape());
        btPersistentManifold& contact = *triangles_.m_manifoldPtr;
        result->setPersistentManifold(&contact);
        triangles_.setTimeStepAndCounters(mesh.getMargin(), info, &solid, &surface, result);
        triangles_.Begin(
            solid, surface, *result, mesh.getMargin(),
            mesh.getMargin() + contact.getContactBreakingThreshold() + result->m_closestPointDistanceThreshold + kRounding);
        contact.setBodies(solid.getCollisionObject(), surface.getCollisionObject());
        mesh.processAllTriangles(&triangles_, triangles_.getAabbMin(), triangles_.getAabbMax());
        result->refreshContactPoints();
        triangles_.clearWrapperData();
    }
    btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&,
                                   btManifoldResult*) override {
        return 1;  // the world stops fast bodies itself
    }
    void getAllContactManifolds(btManifoldArray& all) override {
        if (triangles_.m_manifoldPtr) all.push_back(triangles_.m_manifoldPtr);
    }

private:
    NearTriangles triangles_;
    const bool solidFirst_;
};

btDefaultCollisionConstructionInfo RoomForOurs() {
    btDefaultCollisionConstructionInfo info;
    info.m_customCollisionAlgorithmMaxElementSize = sizeof(SurfaceContact);
    return info;
}

}  // namespace

CollisionWays::CollisionWays() : btDefaultCollisionConfiguration(RoomForOurs()) {}

template <bool solidFirst>
btCollisionAlgorithm* CollisionWays::Create<solidFirst>::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                                                  Side* a, Side* b) {
    return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(SurfaceContact)))
        SurfaceContact(info, a, b, solidFirst);
}

btCollisionAlgorithmCreateFunc* CollisionWays::getCollisionAlgorithmCreateFunc(int a, int b) {
    if (btBroadphaseProxy::isConvex(a) && btBroadphaseProxy::isConcave(b)) return &onSurface_;
    if (btBroadphaseProxy::isConcave(a) && btBroadphaseProxy::isConvex(b)) return &underSolid_;
    return btDefaultCollisionConfiguration::getCollisionAlgorithmCreateFunc(a, b);
}

}  // namespace engine
