#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/data/records/truck_state.h"
#include "game/driving/damage/dent_shading.h"
#include "game/driving/damage/scrapes/scrape_paint_mask.h"
#include "game/driving/damage/tearing/torn_triangles.h"
#include "game/driving/surfaces/surface.h"

namespace engine {
class Body;
class Material;
class Mesh;
class MeshCollider;
class MeshFilter;
}  // namespace engine

namespace game {

class CrushCollider;
class DamageController;
struct MeshBlock;

// What chance adds to a dent. The parts of a truck share it for one collision, or panes would leave their frames.
struct DentChance {
    engine::Vec3 jitter;  // within a unit sphere
    float power = 0.5f;   // 0 to 1
    static DentChance Draw();
};

struct DentMode {
    bool reverse = false, bypassAnimation = false;
    bool destroyPieces = false;  // repeats a recorded hit: it is not recorded again
};

// One mesh that dents where it is hit: a part of a truck's body, or a thing that lies about.
// Places and directions of damage are in the mesh's own space, normals and velocities in the world.
// Source files: damage_target.cpp (life and questions), collisions.cpp (from a contact to a dent), deformation.cpp (the dent
// itself, and how it comes to be seen), scrapes.cpp (paint that comes off), tearing.cpp
// (pieces that do), repair.cpp (records, and making it whole again), mesh_record.cpp (its exact shape).
class DamageTarget : public engine::Behaviour, public ISurface {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    using Hit = GameEntities::Hit;
    using DamageInfo = GameEntities::DamageInfo;
    using Targets = std::span<DamageTarget* const>;

    // ---- Set by the template. Metres ----
    Ref<engine::MeshFilter> meshFilter;      // else those of its own object
    Ref<engine::MeshCollider> meshCollider;  // on its own object
    float maxDeform = 0.3f;                  // how far a corner can be pushed in all
    float maxDamage = 2;                     // beyond this it breaks
    float maxSingleForce = 0.5f;             // how far one hit pushes
    float damageRadius = 0.6f, deformRadius = 0.7f, decalRadius = 0.4f, flexRadius = 0.4f;
    bool usePieces = true;             // it can tear
    bool recalculateCollider = false;  // its collider is crushed along with it
    bool useFlex = false, useDecal = false;
    bool chassisDamage = false;  // wear goes into the alpha of the corners' colours instead of green
    bool painted = false;        // the colours of its corners are for the eye: it gives way evenly, and they stay
    bool ignoreMeshCol = false;  // it needs no mesh collider
    bool stopAtLowestPoint = false;
    float stopAtLowestPointOffset = 0.2f, lowestPoint = 0;
    float dentThreshold = 11;  // m/s: slower hits leave light dents
    bool heavyImpactsOnly = false;
    float collideMultiplier = 1;
    float sideCrushScale = 1;                   // how far the sides give way; 1: as the top
    bool autoStiffenTallCrushableSides = true;  // vans and containers are not pushed in from the side
    float collisionRate = 0.3f;                 // seconds between two hits that count
    bool ignoreSelf = true;
    bool suppressStructuralDamage = false;
    float animateSpeed = 20, crushEaseRate = 5;
    float wheelLandingRestitution = 0.2f, wheelLandingCushion = 2, wheelRideStiffness = 0.35f;
    std::vector<Ref<DamageTarget>> neighbours;  // hit along with it

    // A fresh dent swings past its place and back. Shared by all, for tuning.
    static inline bool BurstSpring = true;
    static inline float SpringStiffness = 200, SpringDamping = 26, BurstImpulse = 2.5f;

    // ---- What happened ----
    engine::Event<const Hit&> OnHitRecorded;
    engine::Event<> OnDeformed, OnRestored;
    std::vector<Hit> hits;             // since the last repair
    float ReplayClock = -1;            // in place of game time, while a replay repeats its hits
    bool started = false;              // set up without a problem; else all below does nothing
    Ref<DamageController> controller;  // hands on the collisions of its truck

    // ---- Questions ----
    float Total() const;                        // 0 to 1; not a number without a mesh
    int InstanceID() const { return childId; }  // names it in records: its place among its siblings
    engine::Transform& MeshTransform() const { return GetTransform(); }
    bool HasHits() const { return !hits.empty(); }
    bool DeformSettled() const { return !animating && _pendingTears.empty(); }
    bool HasScrapeWear() const;
    ScrapePaintMask* ScrapePaint() const { return _scrapePaint.Get(); }  // nullptr: its paint stays
    const SurfaceData& GetSurfaceData(Vec3 point) const override;        // good until the next call

    // ---- Damage ----
    void DoCollision(bool fromNeighbour, const engine::Collision&, bool skipNeighbourPropagation,
                     const DentChance& = DentChance::Draw());
    bool DeformMesh(const Hit&, DentMode = {});  // false: nothing moved
    // Something presses on it: a wheel that rolls over it. The direction is in the own space.
    void Collide(Vec3 point, Vec3 normal, Vec3 direction, float power, Vec3 velocity, bool fromNeighbour,
                 const engine::Collider* by);
    float ContactCrush01(Vec3 point) const;  // 0: whole, 1: flat. For contacts, inside the physics step
    void BumpRattle(float amount);
    void TryScrape(const engine::Collision&);
    // Slides along something: the way and the speed of that, in the world. The tint is what the other one leaves.
    void ScrapeAt(Vec3 point, Vec3 direction, Vec3 normal, float speed, engine::Colour tint);

    // ---- Records and repair ----
    static DamageInfo GetDamageInfo(int truckOID, Targets);
    static void CalculateDamageInfo(int maxHits, DamageInfo&);
    static engine::Bytes SerializeMeshState(Targets);
    static bool TryApplyMeshState(const DamageInfo&, Targets);  // false, and no change: it does not fit these meshes
    static void ReplayDamage(const DamageInfo&, Targets);       // by its mesh state, else hit by hit
    static void Repair(DamageInfo*, Targets);  // with the mechanical failures of the truck. nullptr: there is no record
    void RestoreTarget();

    void OnAwake() override;
    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionStay(const engine::Collision&) override;

    static void Describe(engine::Type<DamageTarget>&);

private:
    // damage_target.cpp
    bool FindParts();
    void CopyMesh();
    void ResolveSideCrushScale();
    bool Problem(const std::string& message) const;
    float LocalCrush(Vec3 point) const;
    float CrushAround(Vec3 point) const;
    void RattleAlong();

    // collisions.cpp
    void Dent(const engine::Collision&, Vec3 normal, float speed, const DentChance&);
    float DirectionalCrushScale(Vec3 normal) const;

    float TruckToTruck(const engine::Collision&, Vec3 normal) const;
    void Bruise(const engine::Collision&, Vec3 normal);

    // scrapes.cpp
    struct Snapped {
        Vec3 point;  // on the shell as it is now
        std::size_t corner;
    };
    std::optional<Snapped> SnapToShell(Vec3 point, Vec3 normal, float maxSquared) const;
    void SetupScrapePaint();
    void PaintScrape(Vec3 point, Vec3 direction, Vec3 normal, engine::Colour tint);
    const ScrapePaintMask* OtherTruckPaint(const engine::Body*) const;
    engine::Colour TransferTintFrom(const engine::Body*) const;
    engine::Bytes GetScrapeSaveData() const;
    void LoadScrapeSaveData(engine::Span);

    // mesh_record.cpp
    MeshBlock WriteMeshBlock() const;
    void ApplyMeshBlock(const MeshBlock&);

    // tearing.cpp
    struct PendingTear {
        std::vector<uint32_t> corners;  // three a triangle
        Vec3 velocity;
        bool destroyPieces;
    };
    float TearStrength(const Hit&, DentMode);
    void Tear(const Hit&, DentMode);
    void BuildOldestTear();
    engine::SceneObject& MakePiece(engine::MeshData);
    void HangOn(engine::SceneObject& piece, Vec3 seam, Vec3 axis, Vec3 into);
    bool HangPanel(engine::SceneObject& piece, const std::vector<uint32_t>& corners);
    void ShakePanels(Vec3 point, float speed, float headOn);
    void MendTears();

    // deformation.cpp
    void UpdateAnimation();
    bool MoveCorner(std::size_t corner, float seconds, float damping);
    void GetOwnMesh();
    void Upload();

    int childId = 0;
    Ref<engine::Mesh> sourceMesh, mesh;  // the second is its own
    Ref<engine::Material> flexMaterial;
    Ref<engine::Body> body;
    float _toWorld = 1, _toLocal = 1;  // the size of the mesh's space

    // Of each corner
    std::vector<Vec3> oldVertices, vertices, currentVertices, vertVelocity;  // at rest, dented, as shown
    std::vector<Vec3> oldNormals;
    std::vector<engine::Colour> colors;  // red: how freely it gives way. Hits lower green (wear) and blue (flex)
    std::vector<engine::Colour32> originalColors;
    std::vector<float> deform;  // how far it was pushed, all hits together
    std::vector<uint8_t> totalDamage, animateVerticeAdded;
    DentShading shading;

    std::shared_ptr<CrushCollider> solid;  // once it is crushed
    float _effectiveSideCrushScale = 1;
    Vec3 _lastSaturatedPoint{0, -99999, 0};  // where the last push changed nothing any more
    int _deformSeq = 0;                      // counts the hits
    mutable int _contactCrushStamp = -1;
    mutable Vec3 _contactCrushPoint;
    mutable float _contactCrushCache = 0;

    std::vector<float> damage;  // that tears it
    std::vector<uint8_t> destroyed;
    TornTriangles torn;
    std::vector<PendingTear> _pendingTears;            // one is built a frame
    std::vector<Ref<engine::SceneObject>> _peelFlaps;  // pieces that still hang
    std::vector<Ref<engine::SceneObject>> ownedObjects;
    int _panelTears = 0;
    float _tearRate = 3.5f, _bashFatigue = 0;
    double _lastBashTime = -1000;

    bool trianglesChanged = false;
    bool animating = false, swapColours = false, animationBypassed = false;
    double lastCollision = 0;
    bool _rattleArmed = false;
    float _crashRattleBoost = 0, _lastRattleAmtSet = -1;

    Ref<ScrapePaintMask> _scrapePaint;
    Vec3 _lastScrapePos{1e9f, 1e9f, 1e9f};  // in the world
    Vec3 _lastStrokeLocal, _lastStrokeDir;  // the end of the last stroke, and its way; none after a stamp
    double _lastScrapeTime = -1, _lastStrokeTime = -1, _lastSlideDeformTime = -1;
    mutable Ref<engine::Body> _otherRbCache;  // whose paint was looked for last
    mutable Ref<ScrapePaintMask> _otherPaintCache;

    mutable SurfaceData surfaceData;
    mutable bool surfaceKnown = false;
    mutable double _crushSampleTime = -1;
    mutable Vec3 crushSamplePoint;
    mutable float crushSample = 0;
};

// Marks a truck's own: zones in a level know a truck's collider by it.
class DamageTargetTruck final : public DamageTarget {
public:
    static void Describe(engine::Type<DamageTargetTruck>&);
};

}  // namespace game
