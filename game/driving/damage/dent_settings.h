#pragma once

#include <vector>

#include "engine/core/object.h"

namespace engine {
class MeshCollider;
class MeshFilter;
}  // namespace engine

namespace game {

class DamageTarget;

// How a mesh dents: what templates set. Metres.
struct DentSettings {
    engine::Ref<engine::MeshFilter> meshFilter;         // none: the filter of its own object
    engine::Ref<engine::MeshCollider> meshCollider;     // none: the collider of its own object
    bool ignoreMeshCol = false;                         // true: the mesh works without a MeshCollider
    std::vector<engine::Ref<DamageTarget>> neighbours;  // meshes that are hit along with this one

    float maxDeform = 0.3f;       // how far a corner can be pushed in all
    float maxSingleForce = 0.5f;  // how far a single hit can push a corner
    float damageRadius = 0.6f, deformRadius = 0.7f, decalRadius = 0.4f, flexRadius = 0.4f;
    float dentThreshold = 11;  // m/s: slower hits leave light dents
    bool heavyImpactsOnly = false;
    float collideMultiplier = 1;
    float collisionRate = 0.3f;  // seconds between two hits that count
    bool ignoreSelf = true;
    // True: another peer or a recording decides about structural damage, and the mesh dents, tears and breaks only when it
    // is told to.
    bool suppressStructuralDamage = false;
    bool stopAtLowestPoint = false;
    float stopAtLowestPointOffset = 0.2f, lowestPoint = 0;
    float animateSpeed = 20, crushEaseRate = 5;

    bool useFlex = false, useDecal = false;
    bool chassisDamage = false;  // wear goes into the alpha of the corners' colours instead of green
    // True: the colours of its corners are only for the eye. How freely it gives way is in x of its second texture
    // coordinates
    bool painted = false;

    bool usePieces = true;    // whether pieces can tear off
    float maxDamage = 2;      // a corner with more damage than this breaks
    bool brittle = false;     // glass and trim: small things break out whole, and nothing hangs on
    bool isFallAway = false;  // whether the whole mesh comes loose after `fallAwayHits`
    int fallAwayHits = 4;

    bool recalculateCollider = false;  // whether its colliders are dented, too
    float sideCrushScale = 1;          // how far the sides give way; 1: as the top
    bool autoStiffenTallCrushableSides = true, addTallCrushableAxleSideCollision = true;
    // Read from templates, but no force uses them
    float wheelLandingRestitution = 0.2f, wheelLandingCushion = 2, wheelRideStiffness = 0.35f;
    float wheelCrushDescentGain = 0.09f, wheelCrushLoadGain = 0.02f, wheelCrushSideways = 0.15f;
    float wheelCrushBangCooldown = 0.25f;  // seconds

    bool enableSpringCompression = false;  // whether the whole panel gives way a little when it is touched
    float compressionAmount = 0.01f, maxRotationAngle = 1.5f;
    float compressionSpeed = 8, springBackSpeed = 4, springBackDelay = 0.15f;

    // ---- Shared by all, for tuning ----
    static inline bool burstSpring = true;  // a fresh dent swings past its place and back
    static inline float springStiffness = 200, springDamping = 26, burstImpulse = 2.5f;
    static inline bool wheelElastic = true;
    static inline float wheelElasticDepth = 0.12f, wheelElasticRadius = 0.45f;
    static inline float wheelElasticLoadRef = 2, wheelElasticPushSpeed = 12;
    static inline bool keepPanelsHinged = false;
};

}  // namespace game
