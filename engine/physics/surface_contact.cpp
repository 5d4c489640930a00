#include "engine/physics/surface_contact.h"

#include <BulletCollision/CollisionDispatch/btConvexConcaveCollisionAlgorithm.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btConcaveShape.h>
#include <LinearMath/btAabbUtil2.h>

#include <cmath>

namespace engine {
namespace {

using Side = const btCollisionObjectWrapper;

class NearTriangles final : public btConvexTriangleCallback {
public:
    using btConvexTriangleCallback::btConvexTriangleCallback;

    void Begin(Side& solid, Side& surface, float reach) {
        shape_ = static_cast<const btConvexShape*>(solid.getCollisionShape());
        pose_ = surface.getWorldTransform().inverseTimes(solid.getWorldTransform());
        reach_ = reach;
        capsule_ = shape_->getShapeType() == CAPSULE_SHAPE_PROXYTYPE ? static_cast<const btCapsuleShape*>(shape_) : nullptr;
        if (capsule_) halfAxis_ = pose_.getBasis().getColumn(capsule_->getUpAxis()) * capsule_->getHalfHeight();
    }
    void processTriangle(btVector3* corners, int part, int index) override {
        if (TestTriangleAgainstAabb2(corners, getAabbMin(), getAabbMax()) && Reaches(corners))
            btConvexTriangleCallback::processTriangle(corners, part, index);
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

    // How far the solid's nearest point lies from another, along a way.
    float Least(const btVector3& way, const btVector3& from) const {
        if (capsule_) return way.dot(pose_.getOrigin() - from) - std::abs(way.dot(halfAxis_)) - capsule_->getRadius();
        return way.dot(pose_ * shape_->localGetSupportingVertex(-way * pose_.getBasis()) - from);
    }

    const btConvexShape* shape_ = nullptr;
    const btCapsuleShape* capsule_ = nullptr;  // the same, if it is one
    btTransform pose_;                         // of the solid, seen from the surface
    btVector3 halfAxis_;                       // of the capsule, there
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
            solid, surface,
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
