#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/physics/four.h"
#include "engine/render/values.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Camera;
class Commands;
class Material;
class Mesh;
}  // namespace engine

namespace game {

class DustDisturber;

// All that wheels throw up at high detail: clouds, smoke, chunks of earth, gobs of mud and grass. One pool for the scene,
// made when it is first asked for; cameras draw it through their WheelDustBlur.
// Source files: volumetric_dust.cpp (birth and flight), dust_drawing.cpp.
class VolumetricWheelDust final : public engine::Behaviour {
public:
    using Vec3 = engine::Vec3;

    static constexpr int POOL_SIZE = 1024;
    static constexpr float ALPHA_BOOST = 2;

    enum class Kind { Cloud, Smoke, Chunk, Gob, Grass };

    struct Birth {
        Vec3 position = {}, velocity = {};
        float size = 1, growth = 0;  // a cloud ends at 1 + growth times its size
        float life = 1, alpha = 1;
        engine::Colour color = {};
    };
    struct Puff : Birth {
        engine::Quat rotation;
        float age = 0, spin = 0, spawnTime = 0;  // spin: degrees a second
        int meshIndex = 0;
        Kind kind = Kind::Cloud;
        bool active = false;

        bool IsDebris() const { return kind >= Kind::Chunk; }
    };

    static bool TierAllows();
    static bool Active();  // whether clouds are allowed and exist; makes them if necessary

    // Does nothing if the scene has no pool. A full pool drops the oldest, debris first.
    static void Emit(const Birth& birth) { Throw(Kind::Cloud, birth); }
    static void EmitSmoke(const Birth& birth) { Throw(Kind::Smoke, birth); }
    static void EmitChunk(const Birth& birth) { Throw(Kind::Chunk, birth); }
    static void EmitGob(const Birth& birth) { Throw(Kind::Gob, birth); }
    static void EmitGrass(const Birth& birth) { Throw(Kind::Grass, birth); }

    // All active puffs, with gaps between them. Puffs only move while somebody calls this in each frame
    static std::span<const Puff> Puffs();
    struct Present {
        bool dust = false, grass = false, gobs = false;
    };
    static Present GetActive();

    static void RegisterDisturber(DustDisturber&);
    static void UnregisterDisturber(DustDisturber&);

    static void EquipCamera(engine::Camera&);
    static void DrawPuffs(engine::Commands&);  // clouds, smoke and chunks, to be blurred
    static void DrawGobs(engine::Commands&, const engine::Camera&);
    static void DrawGrass(engine::Commands&);

    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<VolumetricWheelDust>&);

private:
    // An object that moves through the clouds, and stirs them.
    struct Mover {
        Vec3 place, velocity;
        float speed, radius, farthest, strength;  // farthest: beyond this square it reaches nothing
    };
    struct FourMovers {  // four movers at once. Most clouds are far from all wheels, so one look rules out a truck
        engine::Four x, z, farthest;
    };
    // A mesh, with the instances that are about to be drawn of it.
    struct Batch {
        engine::Ref<engine::Mesh> mesh;
        float scale = 1;  // factor that brings the mesh to a radius of 0.75
        std::vector<engine::Mat4> matrices = {};
        std::vector<engine::Vec4> colors = {};
        std::vector<float> alphas = {}, spawns = {}, lives = {};
        engine::Values values = {};

        void Add(const Puff&, engine::Quat rotation, Vec3 scale);
        void Draw(engine::Commands&, const engine::Material&);  // draws the batch, and empties it
    };

    static bool CreateInstance();
    static void Throw(Kind, const Birth&);
    void BuildPool();
    int AddMesh(engine::Mesh&);
    int MeshFor(Kind&) const;  // below 0: none. A chunk without a mesh becomes a cloud
    int FreeSlot() const;
    void FindMovers();
    void Stir(Puff&, float seconds) const;
    static void Stir(Puff&, float seconds, std::span<const Mover>);

    static inline engine::Ref<VolumetricWheelDust> instance_;
    static inline std::vector<engine::Ref<DustDisturber>> disturbers_;

    std::array<Puff, POOL_SIZE> puffs_;
    std::vector<Mover> movers_;
    std::vector<FourMovers> fours_;
    int next_ = 0, liveHigh_ = 0, liveCount_ = 0;
    bool watched_ = false;  // whether a camera has drawn them since the last frame

    engine::Ref<engine::Material> dustMaterial_, grassMaterial_, gobMaterial_;
    std::vector<Batch> batches_;  // the clouds first
    std::vector<engine::Ref<engine::Mesh>> ownMeshes_;
    int cloudMeshCount_ = 0, chunkMeshIndex_ = -1, gobMeshIndex_ = -1, grassMeshIndex_ = -1, grassStrandMeshIndex_ = -1;
};

}  // namespace game
