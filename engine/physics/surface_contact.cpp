#include "engine/physics/surface_contact.h"

#include <BulletCollision/CollisionDispatch/btConvexConcaveCollisionAlgorithm.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btConcaveShape.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <LinearMath/btAabbUtil2.h>

#include <cmath>

#include "engine/physics/segment.h"

namespace engine {
namespace {

using Side = const btCollisionObjectWrapper;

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
            halfAxis_ = pose_.getBasis().getColumn(capsule_->getUpAxis()) * capsule_->getHalfHeight();
            return;
        }
        btVector3 low, high;
        shape_->getAabb(btTransform::getIdentity(), low, high);
        middle_ = pose_ * ((low + high) / 2);
        half_ = (high - low) / 2;
    }
    void processTriangle(btVector3* corners, int part, int index) override {
        if (!TestTriangleAgainstAabb2(corners, getAabbMin(), getAabbMax()) || !Reaches(corners)) return;
        if (!capsule_ || !MeetCapsule(corners, part, index)) btConvexTriangleCallback::processTriangle(corners, part, index);
    }

private:
    // Whether the solid comes as near as contacts begin: to the triangle's plane, and to its inside beyond each edge.
    bool Reaches(const btVector3* corners) const {
        btVector3 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
        const float length = normal.length();
        if (length < 1e-9f) return true;
        normal /= length;
        const bool above = normal.dot(pose_.getOrigin() - corners[0]) >= 0;
        if (Least(above ? normal : -normal, corners[0]) > reach_) return false;
        for (int i = 0; i < 3; i++) {
            const btVector3 out = (corners[(i + 1) % 3] - corners[i]).cross(normal);
            const float size = out.length();
            if (size > 1e-6f && Least(out / size, corners[i]) > reach_) return false;
        }
        return true;
    }

    // Trucks that have lost their tyres ride on capsules, over many triangles at once. False: its axis goes through, and only
    // a search finds the way out.
    bool MeetCapsule(btVector3* corners, int part, int index) {
        constexpr float kThrough = 1e-3f;
        const auto [onAxis, onTriangle, square] =
            ClosestPoints(pose_.getOrigin() - halfAxis_, pose_.getOrigin() + halfAxis_, corners);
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

    // How far the solid's nearest point lies from another, along a way. Less, if that is already out of reach.
    float Least(const btVector3& way, const btVector3& from) const {
        if (capsule_) return way.dot(pose_.getOrigin() - from) - std::abs(way.dot(halfAxis_)) - capsule_->getRadius();
        const btVector3 ownWay = way * pose_.getBasis();
        if (const float ofBox = way.dot(middle_ - from) - ownWay.absolute().dot(half_); ofBox > reach_) return ofBox;
        return way.dot(pose_ * shape_->localGetSupportingVertex(-ownWay) - from);
    }

    Side* surface_ = nullptr;
    btManifoldResult* result_ = nullptr;
    float margin_ = 0;  // of the surface
    const btConvexShape* shape_ = nullptr;
    const btCapsuleShape* capsule_ = nullptr;  // the same, if it is one
    btTransform pose_;                         // of the solid, seen from the surface
    btVector3 halfAxis_;                       // of the capsule, there
    btVector3 middle_, half_;                  // of the box around any other solid: there, and in its own axes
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
