#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/scene/behaviour.h"
#include "game/data/records/truck_state.h"
#include "game/driving/damage/dent_settings.h"
#include "game/driving/damage/dent_shading.h"
#include "game/driving/damage/tearing/torn_triangles.h"

namespace engine {
class Body;
class Material;
class Mesh;
}  // namespace engine

namespace game {

struct MeshBlock;

struct DentMode {
    bool reverse = false, bypassAnimation = false;
    bool destroyPieces = false;  // repeats a recorded hit: it is not recorded again, and nothing flies off
};

// A mesh as it was made, as it is dented, and as it is shown. All that happens to a DamageTarget reads and changes it.
// Places are in the mesh's own space.
class DentedMesh {
public:
    using Vec3 = engine::Vec3;
    using Hit = GameEntities::Hit;

    DentedMesh(const DentSettings& settings, engine::Behaviour& owner) : settings(settings), owner(owner) {}

    const DentSettings& settings;
    engine::Behaviour& owner;                              // the DamageTarget that this mesh belongs to
    engine::Ref<engine::Mesh> sourceMesh, mesh;            // the mesh as it was made; the copy that is dented
    engine::Ref<engine::Material> flexMaterial;            // a copy of the material, too, unless the mesh is brittle
    engine::Ref<engine::Body> body;                        // the body that the mesh belongs to
    float toWorld = 1, toLocal = 1;                        // factors between lengths in the mesh's space and in the world
    std::vector<engine::Ref<engine::SceneObject>> pieces;  // pieces that were torn out. They are destroyed with this

    // These lists have an entry for each corner; they are empty until Copy.
    // corners as made, as dented and as shown, and their speeds
    std::vector<Vec3> oldVertices, vertices, currentVertices, vertVelocity;
    std::vector<engine::Colour> colors;  // red: how freely it gives way. Hits lower green (wear), blue (flex), alpha (torn)
    std::vector<engine::Colour32> originalColors;
    // For each vertex: how far all hits have pushed it, and the damage that tears it in the end
    std::vector<float> deform, damage;
    std::vector<uint8_t> totalDamage, destroyed, animateVerticeAdded;

    DentShading shading;
    TornTriangles torn;
    int deformSeq = 0;  // counts the hits
    bool animating = false, animationBypassed = false, swapColours = false, trianglesChanged = false;
    bool ridden = false;  // a wheel stood on it: it sinks in slowly, and does not swing

    engine::Transform& Place() const { return owner.GetTransform(); }
    void Wake() { owner.SetEnabled(true); }
    static bool HighDetail();  // whether the machine has time for effects that are only pretty

    void Copy();
    bool Dent(const Hit&, DentMode);  // false: no corner moved
    bool IsSeen() const;              // false: nobody sees it, so its dents may appear at once
    bool Ease(float share);           // brings what is shown closer to the dented shape; false: it was there already
    float EaseShare() const;          // the share of the remaining way that a surface below a wheel moves in this frame
    void Upload();
    void Restore();
    float Total() const;       // 0 to 1: how much is dented or destroyed
    engine::MeshData Shape();  // as it will be shown once the dents have settled, without triangles

    // Calls act(corner), in order, for all that lay within reach of a place when the mesh was made, and for some beyond.
    template <class F> void EachNear(Vec3 place, float reach, F act) const {
        for (std::size_t first = 0; const Block& block : blocks_) {
            const std::size_t end = std::min(first + kBlock, oldVertices.size());
            const Vec3 away = block.middle - place;
            if (const float far = block.radius + reach; Dot(away, away) <= far * far)
                for (std::size_t corner = first; corner < end; corner++) act(corner);
            first = end;
        }
    }

    // The one nearest to a point as dented, torn off or not, if the square of its distance is less than this
    std::optional<std::size_t> NearestCorner(Vec3 point, float square) const;
    // Only corners that haven't been torn off
    std::vector<uint32_t> NearestBodyVertices(Vec3 point, std::size_t most) const;
    bool IsOverHole(Vec3 worldPoint, float radius) const;

    bool Fits(const MeshBlock&) const;  // whether the block describes this mesh
    void Write(MeshBlock&) const;
    void Read(const MeshBlock&);

private:
    // Corners that follow each other lie near each other, so most of a body is passed by in blocks.
    static constexpr std::size_t kBlock = 32;
    struct Block {
        Vec3 middle;
        float radius;
    };
    void MakeBlocks();
    void NoteStray(std::size_t corner);
    void NoteShown(std::size_t first, std::size_t end);
    float FoldAt(std::size_t corner);
    std::size_t NextMoving(std::size_t from) const;
    bool MoveCorner(std::size_t corner, float seconds, float damping, float ease);

    std::vector<Block> blocks_;
    float strayed_ = 0;                          // how far a corner is from where it was made, at most
    std::vector<float> folds_;                   // of corners that were dented before
    std::size_t firstShown_ = 0, endShown_ = 0;  // corners that are shown elsewhere since the last upload
};

// How strongly something acts at a distance: 1 at the middle, nothing any more at the square of the radius.
struct Falloff {
    Falloff(float radius, float toWorld) : perMetre(toWorld / (radius * toWorld * radius * toWorld)), reach(1.5f * radius) {}
    float At(float distance) const { return engine::Clamp01(1 - distance * perMetre); }

    float perMetre, reach;
};

}  // namespace game
