#include "game/driving/failures/undo.h"

#include <vector>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"

using namespace engine;

namespace game {

Undo Hide(Renderer& renderer) {
    const bool was = renderer.Enabled();
    renderer.SetEnabled(false);
    return Undo([held = Ref(&renderer), was] {
        if (held && was) held->SetEnabled(true);
    });
}

Undo Deactivate(SceneObject& object) {
    object.SetActive(false);
    return Undo([held = Ref(&object)] {
        if (held) held->SetActive(true);
    });
}

Undo KeepMaterials(Renderer& renderer) {
    const auto now = renderer.SharedMaterials();
    return Undo([held = Ref(&renderer), materials = std::vector<Ref<Material>>(now.begin(), now.end())] {
        for (int slot = 0; held && slot < int(materials.size()); slot++)
            held->SetSharedMaterial(materials[slot].Get(), slot);
    });
}

Undo SwapMesh(MeshFilter& filter, std::string_view suffix, MeshData data) {
    const Ref<Mesh> original = filter.SharedMesh();
    const Ref<Mesh> changed = &Mesh::Create(std::string(original->Name()) + std::string(suffix), std::move(data));
    changed->RecalculateBox();
    filter.SetSharedMesh(changed.Get());
    return Undo([held = Ref(&filter), original, changed] {
        // Does nothing if a new part was fitted in the meantime
        if (held && held->SharedMesh() == changed.Get()) held->SetSharedMesh(original.Get());
        Destroy(changed.Get());
    });
}

}  // namespace game
