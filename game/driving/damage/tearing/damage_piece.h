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

// A piece that was torn out of a mesh. Its object uses the coordinates of that mesh. It owns its own mesh and destroys it.
class DamagePiece final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    engine::Ref<engine::Mesh> mesh;
    std::vector<engine::Ref<engine::Material>> materials;  // for the outside, then for the inside. Owned by somebody else
    engine::Ref<const engine::Texture> scrapeMask;         // used instead of the mask of the materials
    engine::Ref<engine::Body> truck;  // the truck it was torn from; none: it was torn from a thing of the arena
    engine::Ref<engine::Body> body;   // the piece's own body, once it is loose

    // Loose pieces take over the motion of their truck and no more, and touch things softly. Shared by all, for tuning.
    static inline bool softPieceContacts = false;
    // Speeds in m/s: slower contacts leave it stiff, faster ones bend it fully
    static inline float softContactRestSpeed = 0.15f, softContactDeformSpeed = 2.5f;
    static inline float softContactMaxImpulse = 0.6f;  // N s

    static DamagePiece& Create(const char* name, engine::MeshData, DentedMesh& from, const ScrapedPaint&);

    void ShowRigid();  // draws it without bones. A skinned piece keeps its present shape
    engine::SkinnedMeshRenderer& ShowSkinned();

    void LetGo(float mass, Vec3 thrown, Vec3 spin);  // m/s on top of the truck's speed; rad/s
    void LaunchBreakaway(Vec3 impactVelocity);       // throws the piece away from the truck, and along with the blow

    void OnDestroy() override;

    static void Describe(engine::Type<DamagePiece>&);

private:
    void Dress(engine::Renderer&) const;
};

// The base of components that hold a DamagePiece which still hangs on its truck.
class HangingPiece : public engine::Behaviour, public IRespawnTarget {
public:
    std::function<void()> onDetached;
    bool neverBreak = false;  // whether the piece stays on whatever hits it

    bool Detached() const { return detached_; }
    void Detach();                        // lets the piece fall for good. More calls do nothing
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
