#pragma once

#include <functional>
#include <vector>

#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/driving/failures/respawn_targets.h"

namespace engine {
class Body;
class Material;
class Mesh;
struct MeshData;
class Renderer;
class SkinnedMeshRenderer;
class Texture;
}  // namespace engine

namespace game {

class DentedMesh;
class ScrapedPaint;

// A piece that was torn out of a mesh. Its object has the space of that mesh. It owns its own mesh, and goes with it.
class DamagePiece final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    engine::Ref<engine::Mesh> mesh;
    std::vector<engine::Ref<engine::Material>> materials;  // outside, then inside; they are others'
    engine::Ref<const engine::Texture> scrapeMask;         // in place of that of the materials
    engine::Ref<engine::Body> truck;                       // what it came from; none: a thing that lies about
    engine::Ref<engine::Body> body;                        // its own, once it is loose

    // Loose pieces take over the motion of their truck and no more, and touch things softly. Shared by all, for tuning.
    static inline bool softPieceContacts = false;
    static inline float softContactRestSpeed = 0.15f, softContactDeformSpeed = 2.5f;  // m/s: between these it is soft
    static inline float softContactMaxImpulse = 0.6f;                                 // N s

    static DamagePiece& Create(const char* name, engine::MeshData, DentedMesh& from, const ScrapedPaint&);

    void ShowRigid();  // one that was skinned keeps the shape that it has now
    engine::SkinnedMeshRenderer& ShowSkinned();

    void LetGo(float mass, Vec3 thrown, Vec3 spin);  // m/s on top of the truck's speed; rad/s
    void LaunchBreakaway(Vec3 impactVelocity);       // away from the truck, and along with the blow

    void OnDestroy() override;

    static void Describe(engine::Type<DamagePiece>&);

private:
    void Dress(engine::Renderer&) const;
};

// Beside a DamagePiece that is still on its truck.
class HangingPiece : public engine::Behaviour, public IRespawnTarget {
public:
    std::function<void()> onDetached;
    bool neverBreak = false;  // neither blows nor wear take it off

    bool Detached() const { return detached_; }
    void Detach();                        // for good; more calls do nothing
    virtual void Hit(float impulse) = 0;  // a blow nearby: 380 is a hard one

    engine::Body* AttachedBody() const override;

    void OnAwake() override;
    void OnDestroy() override;

    static void Describe(engine::Type<HangingPiece>&);

protected:
    DamagePiece& Piece() const { return *Get<DamagePiece>(); }
    virtual void ComeLoose() = 0;

    double spawnedAt_ = 0;

private:
    bool detached_ = false;
};

}  // namespace game
