#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "engine/core/list.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Mesh;
class MeshRenderer;
class Renderer;
enum class Shadows;
}  // namespace engine

namespace game {

// Shows a thing from afar as a few coarse meshes, one for each material, in place of all that is drawn below it. For things
// whose parts don't move: parked trucks, cars to be crushed. When one of its meshes changes it shows the thing as it is,
// until that has ended.
class DistantModel final : public engine::Behaviour {
public:
    float grain = 0.2f;  // metres: what is smaller may vanish. Further away, more does

    std::size_t Triangles() const;  // triangles of all its levels and its shadow; 0 while it has none

    void OnStart() override;
    void OnDestroy() override;
    static void Describe(engine::Type<DistantModel>&);

private:
    struct Level;  // one level of detail, shared by equal objects

    void Watch();
    std::size_t Fingerprint() const;
    void Build();
    std::shared_ptr<Level> LevelOf(float grain) const;
    engine::List<engine::Ref<engine::Renderer>> AddLevel(float grain, engine::Shadows);
    void Drop();

    std::vector<engine::Ref<engine::MeshRenderer>> originals_;
    engine::Ref<engine::SceneObject> model_;
    std::vector<std::shared_ptr<Level>> levels_;
    std::size_t seen_ = 0;  // fingerprint of what the meshes were made from; if it changes, they are dropped
};

}  // namespace game
