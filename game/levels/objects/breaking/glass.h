#pragma once

#include <vector>

#include "engine/core/colour.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/levels/objects/after_run.h"

namespace engine {
class Body;
class Material;
class Mesh;
class Renderer;
struct ContactPair;
struct MeshData;
}  // namespace engine

namespace game {

// Breaks the pane on its object, which lies in x and y, into shards. What breaks it passes through.
class GlassFractureOnCollision final : public engine::Behaviour, public IRestoreCallback {
public:
    template <class T> using Ref = engine::Ref<T>;

    int gridRows = 6, gridCols = 6;   // the most rows and columns of shards
    float targetShardSize = 0.45f;    // metres
    float breakThreshold = 5;         // m/s, times the kg of the body that hits it
    std::string requiredColliderTag;  // empty: anything breaks it
    bool destroyShardsAfterTime = true;
    float shardLifetime = 5;  // seconds
    Ref<engine::Material> shardMaterialOverride;

    engine::Event<engine::Vec3> shattered;  // raised with the origin of the crack, before there are any shards

    void Shatter(engine::Vec3 origin) { Break(origin, nullptr); }  // also works in the editor
    void OnRestore() override;                                     // makes the pane whole again

    void OnAwake() override;
    void OnCollisionEnter(const engine::Collision&) override;
    void OnDestroy() override;
    static void Describe(engine::Type<GlassFractureOnCollision>&);

private:
    static void GiveWay(engine::ContactPair&);
    bool BrokenBy(const engine::Collider&, engine::Vec3 relativeVelocity) const;
    void Break(engine::Vec3 origin, const engine::Body* breaker);
    void ShowWhole(bool);
    std::vector<std::vector<uint32_t>> SortIntoCells(const engine::MeshData&) const;
    engine::Body& AddShard(int number, engine::MeshData, const engine::Body* breaker);
    void DestroyShards();

    bool hasShattered_ = false;
    Ref<engine::Mesh> subdividedMesh_;
    std::vector<Ref<engine::Object>> shards_;  // the shards and their meshes
    AfterEachRun afterRun_;
};

class GlassPaneData final : public BaseInspectableData {
public:
    std::string textureKey = "Dust";
    engine::Colour tint{0.55f, 0.66f, 0.7f, 0.4f};
    float smoothness = 0.9f, reflection = 0.4f, dirtiness = 0.25f;
    engine::Ref<engine::Renderer> glassRenderer;
    engine::Ref<TexturePropertyOptions> textures;

    std::string DataGuid() const override { return "glass_pane_data"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;

    static constexpr bool kOnePerObject = true;
    static void Describe(engine::Type<GlassPaneData>&);
};

}  // namespace game
