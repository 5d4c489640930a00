#pragma once

#include <BulletCollision/CollisionShapes/btTriangleInfoMap.h>

#include <memory>
#include <mutex>
#include <vector>

#include "engine/physics/bullet.h"
#include "engine/physics/surface_grid.h"

namespace engine {

class Mesh;

// How volume lies about a point: a body's centre and inertia follow from the sum of its solids.
struct Bulk {
    float volume = 0;
    btVector3 first{0, 0, 0};                       // integral of x, which is volume times centre
    btMatrix3x3 second{0, 0, 0, 0, 0, 0, 0, 0, 0};  // integral of x times x transposed

    Bulk Moved(const btTransform&) const;
    Bulk Scaled(const btVector3&) const;
    Bulk& operator+=(const Bulk&);

    btVector3 Centre() const { return first / volume; }
    btMatrix3x3 Inertia(float mass) const;  // about the centre, when the mass is spread evenly
};

// The points of a mesh, made ready for collisions. Colliders share it and add their scale.
class BakedMesh {
public:
    static constexpr int kMostCorners = 64;  // corners of a hull. With more, a heap of debris would take too long

    struct Face {  // a point inside has normal.dot(p) <= distance
        btVector3 normal;
        float distance;
    };
    struct Hull {
        std::vector<btVector3> corners;
        std::vector<Face> faces;
        Bulk bulk;
    };
    struct Surface {
        std::vector<int> numbers;  // the numbers that its triangles have in the mesh
        btTriangleIndexVertexArray triangles;
        std::unique_ptr<btBvhTriangleMeshShape> tree;
        std::unique_ptr<SurfaceGrid> grid;
        btTriangleInfoMap edges;  // without it, objects that slide over a flat mesh get caught on its edges
    };

    // Gives the same one for the same mesh, as long as that doesn't change. Copies the points, and bakes nothing yet.
    static std::shared_ptr<BakedMesh> Of(const Mesh&, bool convex);
    BakedMesh(const Mesh&, bool convex);

    // Any thread. If several call it, the first does the work, and the others wait.
    void Bake();
    static void BakeSoon(std::shared_ptr<BakedMesh>);  // begins to bake on a worker

    const bool convex;

    // After Bake, there is one of these two, or none if the mesh has no triangles.
    std::unique_ptr<Hull> hull;
    std::unique_ptr<Surface> surface;

private:
    void BakeHull();
    void BakeSurface();

    std::once_flag begun_, baked_;
    std::vector<Vec3> points_;
    std::vector<int> corners_;  // three a triangle
    std::vector<int> numbers_;
};

// A shape of its own, since each names its collider; the tree and the grid are shared.
class SurfaceShape final : public btBvhTriangleMeshShape {
public:
    static constexpr int kType = TRIANGLE_MESH_SHAPE_PROXYTYPE;  // no other shape here uses this type

    explicit SurfaceShape(BakedMesh::Surface&);

    void processAllTriangles(btTriangleCallback*, const btVector3& low, const btVector3& high) const override;

    SurfaceGrid& grid;
};

// The shape of a collider at its present size.
struct Solid {
    std::unique_ptr<btCollisionShape> shape;  // nullptr: there is nothing to touch
    btVector3 centre{0, 0, 0};                // of the shape, from the collider's object
    std::shared_ptr<BakedMesh> mesh{};        // keeps what the shape points to
    btVector3 scale{1, 1, 1};                 // of the mesh

    static Solid Box(Vec3 centre, Vec3 size, Vec3 scale);
    static Solid Ball(Vec3 centre, float radius, Vec3 scale);
    static Solid Capsule(Vec3 centre, float radius, float height, int direction, Vec3 scale);
    static Solid Of(std::shared_ptr<BakedMesh>, Vec3 scale);  // waits for the baking

    bool Concave() const { return shape->isConcave(); }
    Bulk GetBulk() const;  // about its centre; none for a concave shape

    struct InnerBall {
        btVector3 centre;
        float radius;
    };
    InnerBall GetInnerBall() const;  // a large ball inside a convex solid, given from the solid's centre
};

// The size of balls and capsules in the world: they stay round when the scale is uneven.
float ScaledRadius(float radius, Vec3 scale);
struct CapsuleSize {
    float radius, half;  // `half`: half the distance between the centres of the two round ends
};
CapsuleSize ScaledCapsule(float radius, float height, int direction, Vec3 scale);

}  // namespace engine
