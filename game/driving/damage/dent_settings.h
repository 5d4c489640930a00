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
    engine::Ref<engine::MeshFilter> meshFilter;         // else those of its own object
    engine::Ref<engine::MeshCollider> meshCollider;     // on its own object
    bool ignoreMeshCol = false;                         // it needs no mesh collider
    std::vector<engine::Ref<DamageTarget>> neighbours;  // hit along with it

    float maxDeform = 0.3f;       // how far a corner can be pushed in all
    float maxSingleForce = 0.5f;  // how far one hit pushes
    float damageRadius = 0.6f, deformRadius = 0.7f, decalRadius = 0.4f, flexRadius = 0.4f;
    float dentThreshold = 11;  // m/s: slower hits leave light dents
    bool heavyImpactsOnly = false;
    float collideMultiplier = 1;
    float collisionRate = 0.3f;  // seconds between two hits that count
    bool ignoreSelf = true;
    // What happens to it is decided elsewhere, by a peer or a recording: it dents, tears and breaks only when it is told.
    bool suppressStructuralDamage = false;
    bool stopAtLowestPoint = false;
    float stopAtLowestPointOffset = 0.2f, lowestPoint = 0;
    float animateSpeed = 20, crushEaseRate = 5;

    bool useFlex = false, useDecal = false;
    bool chassisDamage = false;  // wear goes into the alpha of the corners' colours instead of green
    // The colours of its corners are for the eye. How it gives way: x of its second texture coordinates
    bool painted = false;

    bool usePieces = true;    // it can tear
    float maxDamage = 2;      // beyond this a corner breaks
    bool brittle = false;     // glass and trim: small things break out whole, and nothing hangs on
    bool isFallAway = false;  // all of it hangs off after so many hits
    int fallAwayHits = 4;

    bool recalculateCollider = false;  // its colliders are crushed along with it
    float sideCrushScale = 1;          // how far the sides give way; 1: as the top
    bool autoStiffenTallCrushableSides = true, addTallCrushableAxleSideCollision = true;
    float wheelLandingRestitution = 0.2f, wheelLandingCushion = 2, wheelRideStiffness = 0.35f;  // no force reads them
    float wheelCrushDescentGain = 0.09f, wheelCrushLoadGain = 0.02f, wheelCrushSideways = 0.15f;
    float wheelCrushBangCooldown = 0.25f;  // seconds

    bool enableSpringCompression = false;  // all of it gives a little when it is touched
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
