#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/data/records/truck_state.h"
#include "game/driving/damage/body_anchors.h"
#include "game/driving/damage/crushed_ground.h"
#include "game/driving/damage/dent_settings.h"
#include "game/driving/damage/dented_mesh.h"
#include "game/driving/damage/panel_shake.h"
#include "game/driving/damage/scrapes/scraped_paint.h"
#include "game/driving/damage/tearing/hanging_pieces.h"
#include "game/driving/damage/tearing/tears.h"
#include "game/driving/surfaces/surface.h"

namespace game {

class DamageController;

// The random part of a dent. In one collision, all parts of a truck use the same, or panes would leave their frames.
struct DentChance {
    engine::Vec3 jitter;  // a random vector within a unit sphere
    float power = 0.5f;   // 0 to 1
    static DentChance Draw();
};

// One mesh that dents where it is hit: a part of a truck's body, or a thing that lies about.
// Places and directions of damage are in the mesh's own space, normals and velocities in the world.
// What a hit does is the work of the parts at the end, which know the mesh, and not each other.
class DamageTarget : public engine::Behaviour, public ISurface, public DentSettings {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Vec3 = engine::Vec3;
    using Hit = GameEntities::Hit;
    using DamageInfo = GameEntities::DamageInfo;
    using Targets = std::span<DamageTarget* const>;
    using PanelSeqs = HangingPieces::PanelSeqs;

    // ---- What happened ----
    engine::Event<const Hit&> onHitRecorded;
    engine::Event<> onDeformed, onRestored;
    // the number and the object of a piece that hung on and has come off
    engine::Event<int, engine::SceneObject&> onPieceDetached;
    // like onPieceDetached, for peers and replays: InstanceID of this target, and the piece's number
    engine::Event<int, int> onPieceBroke;
    std::vector<Hit> hits;             // since the last repair
    float replayClock = -1;            // the time that counts instead of game time while a replay repeats its hits
    bool started = false;              // false: the set-up has failed, and all functions below do nothing
    Ref<DamageController> controller;  // hands on the collisions of its truck
    bool (*spares)(const engine::Collision&) = nullptr;  // tells which blows leave no trace; nullptr: there are none

    // ---- Questions ----
    float Total() const;                         // 0 to 1; not a number without a mesh
    int InstanceID() const { return childId_; }  // names it in records: its place among its siblings
    engine::Transform& MeshTransform() const { return GetTransform(); }
    bool HasHits() const { return !hits.empty(); }
    bool DeformSettled() const { return !mesh_.animating && !tears_.Waits() && !hanging_.Waits(); }
    bool HasScrapeWear() const { return ScrapePaint() && ScrapePaint()->HasStamps(); }
    ScrapePaintMask* ScrapePaint() const { return paint_.Mask(); }  // nullptr: the paint can't come off, or is untouched

    // ---- Damage ----
    void DoCollision(bool fromNeighbour, const engine::Collision&, bool skipNeighbourPropagation,
                     const DentChance& = DentChance::Draw());
    bool DeformMesh(const Hit&, DentMode = {});  // false: nothing moved
    void BumpRattle(float amount) { shake_.BumpRattle(amount); }
    void TryScrape(const engine::Collision&);
    // Something slides along it, in this direction and at this speed, in the world. `tint`: the paint that it leaves.
    void ScrapeAt(Vec3 point, Vec3 direction, Vec3 normal, float speed, engine::Colour tint);

    // ---- Below a wheel ----
    // Something presses on this target. `direction` is in its own space.
    void Collide(Vec3 point, Vec3 normal, Vec3 direction, float power, Vec3 velocity, bool fromNeighbour,
                 const engine::Collider* by);
    struct WheelContact {
        Vec3 point, normal, hub, velocity;
        float descent, load;  // how far the wheel sank in this step; 1 is the load of a truck at rest
        const engine::Collider* tyre;
    };
    void OnWheelContact(const WheelContact&);
    // For a hollow collider: the place of its surface after it has sunk in
    std::optional<Vec3> TryGetSurfacePoint(int triangle, Vec3 weights);
    SurfaceData GetSurfaceData(Vec3 point) const override { return ground_.SurfaceAt(point); }
    float ContactCrush01(Vec3 point) const { return ground_.ContactCrush01(point); }  // 0: whole, 1: flat

    // ---- For what sits on it ----
    // an anchor that isn't valid means that the metal there is gone
    BodyAnchor RegisterAnchor(Vec3 worldPoint, int samples, float releaseDistance);
    std::optional<AnchorPose> TryGetAnchor(BodyAnchor anchor) { return anchors_.PoseOf(anchor); }
    void ReleaseAnchor(BodyAnchor anchor) { anchors_.Release(anchor); }
    bool IsOverDestroyedRegion(Vec3 worldPoint, float radius) const { return mesh_.IsOverHole(worldPoint, radius); }
    std::optional<float> TryNearestVertexDistanceSqr(Vec3 worldPoint);

    // ---- Pieces that hang on. Each has a number, by which peers and replays break the same one ----
    // Now, or as soon as the piece with this number exists
    void BreakPieceRemote(int seq) { hanging_.BreakPieceRemote(seq); }
    PanelSeqs HangingPanelSeqs() const { return hanging_.Seqs(); }
    // call it right after a mesh state was applied
    void SeedReplayPanelSeqs(const PanelSeqs& seqs) { hanging_.SeedSeqs(seqs); }
    void RefreshPieceMaterials() { tears_.RefreshMaterial(); }  // call it when the truck's paint has changed

    // ---- Records and repair: damage_records.cpp ----
    static DamageInfo GetDamageInfo(int truckOID, Targets, bool includeMeshState = true);
    static void CalculateDamageInfo(int maxHits, DamageInfo&);
    static engine::Bytes SerializeMeshState(Targets);
    static bool TryApplyMeshState(const DamageInfo&, Targets);  // false, and no change: it does not fit these meshes
    static engine::Bytes WriteMeshState(Targets);  // the same state unpacked, for callers that pack many of them together
    static bool ReadMeshState(engine::Span state, engine::Span scrapeStamps, Targets);
    // Applies the stored mesh state, or if that doesn't fit, all hits one by one
    static void ReplayDamage(const DamageInfo&, Targets);
    // also repairs the mechanical failures of the truck. nullptr: there is no record
    static void Repair(DamageInfo*, Targets);
    static void Straighten(Targets);  // repairs only the meshes; pieces that hung on them are gone
    void RestoreTarget();             // also drops the pieces that hung on
    void ClearPieces();               // destroys all pieces that were torn out, also those that still hang on
    engine::Bytes GetScrapeSaveData() const;
    void LoadScrapeSaveData(engine::Span);  // adds these to the scrapes that are there already

    DamageTarget();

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

    // These functions are in damage_target.cpp
    bool FindParts();
    bool Prepare();  // call it before the first damage; false: this mesh can't be damaged
    bool Problem(const std::string& message) const;
    bool Busy() const;

    // These functions are in collisions.cpp: they turn contacts into dents
    void Dent(const engine::Collision&, Vec3 normal, float speed, const DentChance&);
    float TruckToTruck(const engine::Collision&, Vec3 normal) const;
    void Bruise(const engine::Collision&, Vec3 normal);
    void SlideDent(Vec3 point, Vec3 normal, float speed);
    void FallAwayWhenDue();

    // damage_records.cpp
    MeshBlock WriteMeshBlock() const;
    static std::vector<MeshBlock> MeshBlocksOf(Targets);
    static bool ApplyMeshBlocks(std::span<const MeshBlock>, engine::Span scrapeStamps, Targets);
    void ApplyMeshBlock(const MeshBlock&);

    int childId_ = 0;
    double lastCollision_ = 0, lastWheelCrushBang_ = 0, lastSlideDeformTime_ = -1;
    Vec3 lastSaturatedPoint_ = kNowhere;  // the place where the last push changed nothing any more
    int fallAwayCount_ = 0;
    bool fallen_ = false;

    DentedMesh mesh_{*this, *this};
    CrushedGround ground_{mesh_};
    ScrapedPaint paint_{mesh_};
    PanelShake shake_{mesh_};
    BodyAnchors anchors_{mesh_};
    HangingPieces hanging_;
    Tears tears_{mesh_, paint_, hanging_};
};

// Marks meshes that belong to a truck, so that zones in a level recognise its colliders.
class DamageTargetTruck final : public DamageTarget {
public:
    static void Describe(engine::Type<DamageTargetTruck>&);
};

}  // namespace game
