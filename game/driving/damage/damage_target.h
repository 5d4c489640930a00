#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/data/records/truck_state.h"
#include "game/driving/damage/body_anchor.h"
#include "game/driving/damage/dent_shading.h"
#include "game/driving/damage/give.h"
#include "game/driving/damage/mesh_state.h"
#include "game/driving/damage/scrapes/scrape_paint_mask.h"
#include "game/driving/damage/tearing/torn_piece.h"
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
class DamagePiece;
class HangingPiece;
struct SeamLine;

// What chance adds to a dent. The parts of a truck share it for one collision, or panes would leave their frames.
struct DentChance {
    engine::Vec3 jitter;  // within a unit sphere
    float power = 0.5f;   // 0 to 1
    static DentChance Draw();
};

struct DentMode {
    bool reverse = false, bypassAnimation = false;
    bool destroyPieces = false;  // repeats a recorded hit: it is not recorded again, and nothing flies off
};

// One mesh that dents where it is hit: a part of a truck's body, or a thing that lies about.
// Places and directions of damage are in the mesh's own space, normals and velocities in the world.
// The private part below names the source file of each concern.
class DamageTarget : public engine::Behaviour, public ISurface {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    using Hit = GameEntities::Hit;
    using DamageInfo = GameEntities::DamageInfo;
    using Targets = std::span<DamageTarget* const>;

    // ---- Set by the template. Metres ----
    Ref<engine::MeshFilter> meshFilter;         // else those of its own object
    Ref<engine::MeshCollider> meshCollider;     // on its own object
    bool ignoreMeshCol = false;                 // it needs no mesh collider
    std::vector<Ref<DamageTarget>> neighbours;  // hit along with it

    float maxDeform = 0.3f;       // how far a corner can be pushed in all
    float maxSingleForce = 0.5f;  // how far one hit pushes
    float damageRadius = 0.6f, deformRadius = 0.7f, decalRadius = 0.4f, flexRadius = 0.4f;
    float dentThreshold = 11;  // m/s: slower hits leave light dents
    bool heavyImpactsOnly = false;
    float collideMultiplier = 1;
    float collisionRate = 0.3f;  // seconds between two hits that count
    bool ignoreSelf = true;
    bool suppressStructuralDamage = false;
    bool stopAtLowestPoint = false;
    float stopAtLowestPointOffset = 0.2f, lowestPoint = 0;
    float animateSpeed = 20, crushEaseRate = 5;

    bool useFlex = false, useDecal = false;
    bool chassisDamage = false;  // wear goes into the alpha of the corners' colours instead of green
    bool painted =
        false;  // the colours of its corners are for the eye. How it gives way: x of its second texture coordinates

    bool usePieces = true;    // it can tear
    float maxDamage = 2;      // beyond this a corner breaks
    bool brittle = false;     // glass and trim: small things break out whole, and nothing hangs on
    bool isFallAway = false;  // all of it hangs off after so many hits
    int fallAwayHits = 4;

    bool recalculateCollider = false;  // its colliders are crushed along with it
    float sideCrushScale = 1;          // how far the sides give way; 1: as the top
    bool autoStiffenTallCrushableSides = true, addTallCrushableAxleSideCollision = true;
    float wheelLandingRestitution = 0.2f, wheelLandingCushion = 2, wheelRideStiffness = 0.35f;
    float wheelCrushDescentGain = 0.09f, wheelCrushLoadGain = 0.02f, wheelCrushSideways = 0.15f;
    float wheelCrushBangCooldown = 0.25f;  // seconds

    bool enableSpringCompression = false;  // all of it gives a little when it is touched
    float compressionAmount = 0.01f, maxRotationAngle = 1.5f;
    float compressionSpeed = 8, springBackSpeed = 4, springBackDelay = 0.15f;

    // ---- Shared by all, for tuning ----
    static inline bool BurstSpring = true;  // a fresh dent swings past its place and back
    static inline float SpringStiffness = 200, SpringDamping = 26, BurstImpulse = 2.5f;
    static inline bool WheelElastic = true;
    static inline float WheelElasticDepth = 0.12f, WheelElasticRadius = 0.45f;
    static inline float WheelElasticLoadRef = 2, WheelElasticPushSpeed = 12;
    static inline bool KeepPanelsHinged = false;

    // ---- What happened ----
    engine::Event<const Hit&> OnHitRecorded;
    engine::Event<> OnDeformed, OnRestored;
    engine::Event<int, engine::SceneObject&> OnPieceDetached;  // a piece that hung on, with its number
    engine::Event<int, int> OnPieceBroke;                      // the same, for peers and replays: InstanceID and number
    std::vector<Hit> hits;                                     // since the last repair
    float ReplayClock = -1;                                    // in place of game time, while a replay repeats its hits
    bool started = false;                                      // set up without a problem; else all below does nothing
    Ref<DamageController> controller;                          // hands on the collisions of its truck

    // ---- Questions ----
    float Total() const;                        // 0 to 1; not a number without a mesh
    int InstanceID() const { return childId; }  // names it in records: its place among its siblings
    engine::Transform& MeshTransform() const { return GetTransform(); }
    bool HasHits() const { return !hits.empty(); }
    bool DeformSettled() const { return !animating && _pendingTears.empty() && _pendingReplayPanels.empty(); }
    bool HasScrapeWear() const;
    ScrapePaintMask* ScrapePaint() const { return _scrapePaint.Get(); }  // nullptr: its paint stays, or is untouched

    // ---- Damage ----
    void DoCollision(bool fromNeighbour, const engine::Collision&, bool skipNeighbourPropagation,
                     const DentChance& = DentChance::Draw());
    bool DeformMesh(const Hit&, DentMode = {});  // false: nothing moved
    void BumpRattle(float amount);
    void TryScrape(const engine::Collision&);
    // Slides along something: the way and the speed of that, in the world. The tint is what the other one leaves.
    void ScrapeAt(Vec3 point, Vec3 direction, Vec3 normal, float speed, engine::Colour tint);

    // ---- Below a wheel ----
    // Something presses on it. The direction is in the own space.
    void Collide(Vec3 point, Vec3 normal, Vec3 direction, float power, Vec3 velocity, bool fromNeighbour,
                 const engine::Collider* by);
    struct WheelContact {
        Vec3 point, normal, hub, velocity;
        float descent, load;  // how far the wheel sank in this step; 1 is the load of a truck at rest
        const engine::Collider* tyre;
    };
    void OnWheelContact(const WheelContact&);
    std::optional<Vec3> TryGetSurfacePoint(int triangle, Vec3 weights);  // of a hollow collider, as it sinks in
    const SurfaceData& GetSurfaceData(Vec3 point) const override;        // good until the next call
    float ContactCrush01(Vec3 point) const;  // 0: whole, 1: flat. For contacts, inside the physics step

    // ---- For what sits on it ----
    BodyAnchor RegisterAnchor(Vec3 worldPoint, int samples, float releaseDistance);  // not valid: nothing is left of it
    std::optional<AnchorPose> TryGetAnchor(BodyAnchor);
    void ReleaseAnchor(BodyAnchor anchor) { _bodyAnchors.erase(anchor.Id); }
    bool IsOverDestroyedRegion(Vec3 worldPoint, float radius) const;
    std::optional<float> TryNearestVertexDistanceSqr(Vec3 worldPoint);

    // ---- Pieces that hang on. Each has a number, by which peers and replays break the same one ----
    void BreakPieceRemote(int seq);  // now, or as soon as there is one of this number
    struct PanelSeqs {
        std::vector<int> panels;  // in the order of the mesh state
        int next = 0;
    };
    PanelSeqs HangingPanelSeqs() const;
    void SeedReplayPanelSeqs(const PanelSeqs&);  // right after a mesh state was applied
    void RefreshPieceMaterials();                // after its paint has changed

    // ---- Records and repair ----
    static DamageInfo GetDamageInfo(int truckOID, Targets, bool includeMeshState = true);
    static void CalculateDamageInfo(int maxHits, DamageInfo&);
    static engine::Bytes SerializeMeshState(Targets);
    static bool TryApplyMeshState(const DamageInfo&, Targets);  // false, and no change: it does not fit these meshes
    static void ReplayDamage(const DamageInfo&, Targets);       // by its mesh state, else hit by hit
    static void Repair(DamageInfo*, Targets);  // with the mechanical failures of the truck. nullptr: there is no record
    void RestoreTarget();                      // what hung on falls off
    engine::Bytes GetScrapeSaveData() const;
    void LoadScrapeSaveData(engine::Span);  // on top of the scrapes that it has

    void OnAwake() override;
    void OnStart() override;
    void OnPhysics() override;
    void OnUpdate() override;
    void OnDestroy() override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnCollisionStay(const engine::Collision&) override;
    void OnCollisionExit(const engine::Collision&) override;

    static void Describe(engine::Type<DamageTarget>&);

private:
    static constexpr Vec3 kNowhere{0, -99999, 0};

    // ---- damage_target.cpp
    bool FindParts();
    bool Prepare();  // for its first damage; false: it can take none
    void CopyMesh();
    bool Problem(const std::string& message) const;
    bool Busy() const;

    int childId = 0;
    Ref<engine::Mesh> sourceMesh, mesh;  // the second is its own
    Ref<engine::Material> flexMaterial;
    Ref<engine::Body> body;
    float _toWorld = 1, _toLocal = 1;  // the size of the mesh's space

    // Of each corner; empty until it is prepared.
    std::vector<Vec3> oldVertices, vertices, currentVertices, vertVelocity;  // at rest, dented, as shown
    std::vector<engine::Colour> colors;  // red: how freely it gives way. Hits lower green (wear), blue (flex), alpha (torn)
    std::vector<engine::Colour32> originalColors;
    std::vector<float> deform, damage;  // how far it was pushed, all hits together; what tears it
    std::vector<uint8_t> totalDamage, destroyed, animateVerticeAdded, nearBlow;

    // ---- collisions.cpp: from a contact to a dent
    void Dent(const engine::Collision&, Vec3 normal, float speed, const DentChance&);
    float TruckToTruck(const engine::Collision&, Vec3 normal) const;
    void Bruise(const engine::Collision&, Vec3 normal);
    void FallAwayWhenDue();

    double lastCollision = 0;
    int fallAwayCount = 0;
    bool fallen = false;

    // ---- deformation.cpp: the dent itself, and how it comes to be seen
    bool DentCorners(const Hit&, DentMode);
    void UpdateAnimation();
    bool MoveCorner(std::size_t corner, float seconds, float damping, float ease);
    void Upload();

    DentShading shading;
    int _deformSeq = 0;  // counts the hits
    bool animating = false, animationBypassed = false, swapColours = false, trianglesChanged = false;

    // ---- crushing.cpp: as the ground below a wheel
    struct CrushSample {
        Vec3 point;
        float value = 0;
    };
    void ResolveSideCrushScale();
    float DirectionalCrushScale(Vec3 normal) const;
    void ApplyWheelElastic(Vec3 point, Vec3 normal, float load);
    float LocalCrush(Vec3 point) const;
    float CrushAround(Vec3 point) const;

    std::vector<std::shared_ptr<CrushCollider>> solids;  // the first is its own
    float _effectiveSideCrushScale = 1;
    Vec3 _lastSaturatedPoint = kNowhere;  // where the last push changed nothing any more
    double _lastWheelCrushBang = 0;
    bool _colliderRidden = false;
    mutable std::optional<SurfaceData> surfaceData;
    mutable CrushSample _wheelCrush, _contactCrush;
    mutable double _crushSampleTime = -1;
    mutable int _contactCrushStamp = -1;

    // ---- shaking.cpp: motion without dents
    static constexpr double kContactLasts = 0.1;  // seconds, unless it is reported again
    void Flex();
    void RattleAlong();
    void StartCompression(Vec3 worldPoint);

    Vec3 currentAngular;
    bool _rattleArmed = false;
    float _crashRattleBoost = 0, _lastRattleAmtSet = -1;
    Give _spring;
    std::optional<Give::Pose> _compression;  // none: it is in its place
    double _contactEnds = 0;

    // ---- scrapes.cpp: paint that comes off
    struct Snapped {
        Vec3 point;  // on the shell as it is now
        std::size_t corner;
    };
    struct ScrapeContact {
        Vec3 pt, n, dirW;  // the last is in the world
        double time = -1;
    };
    std::optional<Snapped> SnapToShell(Vec3 point, Vec3 normal, float maxSquared) const;
    void SetupScrapePaint();
    void PaintScrape(Vec3 point, Vec3 direction, Vec3 normal, engine::Colour tint);
    void PaintStreaks(const ScrapeContact&, float band);
    void SlideDent(Vec3 point, Vec3 normal, float speed);
    const ScrapePaintMask* OtherTruckPaint(const engine::Body*) const;
    engine::Colour TransferTintFrom(const engine::Body*) const;

    Ref<ScrapePaintMask> _scrapePaint;
    engine::Colour _lastScrapeTint;
    Vec3 _lastScrapePos = kNowhere;         // in the world
    Vec3 _lastStrokeLocal, _lastStrokeDir;  // the end of the last stroke, and its way; none after a stamp
    double _lastScrapeTime = -1, _lastStrokeTime = -1, _lastSlideDeformTime = -1;
    std::array<ScrapeContact, 4> _scrapeHistory;
    std::size_t _scrapeHistoryHead = 0;
    mutable Ref<engine::Body> _otherRbCache;  // whose paint was looked for last
    mutable Ref<ScrapePaintMask> _otherPaintCache;

    // ---- anchors.cpp
    struct AnchorBinding {
        std::vector<uint32_t> verts;  // the nearest first
        Vec3 restCentroidLocal;
        engine::Quat restFrameLocal;
        float releaseDist = 0;
        bool released = false;
    };
    std::vector<uint32_t> NearestBodyVertices(Vec3 point, std::size_t most) const;
    engine::Quat FrameOf(std::span<const uint32_t> corners) const;

    std::map<int, AnchorBinding> _bodyAnchors;
    int _nextAnchorId = 0;

    // ---- tearing/tearing.cpp and fraying.cpp: pieces that break out
    struct PendingTear {
        TornPiece piece;
        Hit hit;
        bool destroyPieces;
        bool island;   // it was not hit, but has lost its hold
        bool longAgo;  // a replay has skipped over it: what flew off is gone
    };
    static bool HighDetail();
    bool PiecesCanHang() const;
    float TearStrength(const Hit&, DentMode);
    bool Tear(const Hit&, DentMode);  // true: something broke out
    engine::MeshData DentedShape();
    void MarkTearRim();
    void MendTears();
    void BuildOldestTear();
    std::vector<Vec3> FactoryTrim();
    DamagePiece& MakePiece(const char* name, engine::MeshData);
    void MakePanel(DamagePiece&, const SeamLine&);
    void MakeFlap(DamagePiece&, std::vector<TornPiece::Edge> border);
    engine::Material* GetTornPieceMaterial();
    void FrayHole(const TornPiece&, const std::optional<SeamLine>&);
    void FrayPiece(DamagePiece&, const TornPiece&, const std::optional<SeamLine>&);

    TornTriangles torn;
    std::deque<PendingTear> _pendingTears;  // one is built a frame
    std::vector<Ref<engine::SceneObject>> ownedObjects;
    Ref<engine::Material> _tornPieceMat;
    int _panelTears = 0;
    float _tearRate = 3.5f, _bashFatigue = 0;
    double _lastBashTime = -1000;

    // ---- tearing/hanging_pieces.cpp
    struct SeamAnchor {
        uint32_t vertA, vertB;  // the corners nearest to its ends
        Vec3 offset;            // of its middle from theirs
    };
    struct LivePiece {
        Ref<HangingPiece> piece;
        int seq;
        std::optional<SeamAnchor> anchor;
        double createdAt;
    };
    struct PendingPanel {
        MeshBlock::Panel panel;
        int seq = -1;  // -1: the next one
    };
    void RegisterLivePiece(HangingPiece&, int seq, std::optional<SeamAnchor>);
    void ForgetFallenPieces();
    void ShakePieces(Vec3 point, float speed, float headOn);
    std::optional<SeamAnchor> RegisterSeamAnchor(Vec3 rimA, Vec3 rimB);
    void UpdateSeamAnchors(bool verifySupport);
    void WriteHangingPanels(MeshBlock&) const;
    void RecreateHangingPanel(PendingPanel);
    void HangPanel(DamagePiece&, Vec3 seam, Vec3 axis, Vec3 bulk, std::optional<SeamAnchor>, int seq);

    std::vector<LivePiece> _livePieces;  // the oldest first
    std::deque<PendingPanel> _pendingReplayPanels;
    std::set<int> _pendingBreaks;
    int _pieceSeq = 0;

    // ---- mesh_record.cpp: its exact shape. The rest of records and repair is in repair.cpp
    MeshBlock WriteMeshBlock() const;
    void ApplyMeshBlock(const MeshBlock&);
};

// Marks a truck's own: zones in a level know a truck's collider by it.
class DamageTargetTruck final : public DamageTarget {
public:
    static void Describe(engine::Type<DamageTargetTruck>&);
};

}  // namespace game
