#include "game/editor/entity_data/material_cache.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "engine/core/error.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"

using namespace engine;

namespace game::MaterialCache {

static std::vector<Ref<Material>> materials;

std::string DisplayNameFor(std::string_view baseName, const Texture* first, const Texture* second, const Texture* third) {
    std::string name = std::string(baseName.substr(0, baseName.find(" | "))) + " | " + (first ? first->Name() : "none");
    for (const Texture* further : {second, third})
        if (further) name += "+" + further->Name();
    return name;
}

static const Material& MaterialOf(const Renderer* renderer) {
    if (!renderer) throw InvalidOperation("Renderer is null");
    const Material* const material = renderer->SharedMaterial();
    if (!material) throw InvalidOperation("Material on renderer " + renderer->Name() + " is null");
    if (!material->GetShader()) throw InvalidOperation("Shader on Material " + material->Name() + " is null");
    return *material;
}

void Assign(Renderer* renderer, Property propertyId1, const Texture* texture1, Property propertyId2, const Texture* texture2,
            Property propertyId3, const Texture* texture3) {
    const Material& source = MaterialOf(renderer);
    const std::string name = DisplayNameFor(source.Name(), texture1, texture2, texture3);
    const std::pair<Property, const Texture*> wanted[] = {
        {propertyId1, texture1}, {propertyId2, texture2}, {propertyId3, texture3}};

    std::erase_if(materials, [](const Ref<Material>& cached) { return !cached; });
    for (const Ref<Material>& cached : materials) {
        const auto shows = [&](const auto& slot) {
            return slot.first == Property() || cached->Get<const Texture*>(slot.first) == slot.second;
        };
        if (cached->GetShader() == source.GetShader() && cached->Name() == name && std::ranges::all_of(wanted, shows))
            return renderer->SetSharedMaterial(cached.Get());
    }

    Material& made = source.Copy();
    made.SetName(name);
    for (const auto& [property, texture] : wanted)
        if (property != Property()) made.Set(property, texture);
    renderer->SetSharedMaterial(&made);
    materials.emplace_back(&made);
}

void Clear() {
    if (materials.empty()) return;
    std::unordered_set<const Material*> shown;
    for (const Renderer* renderer : Find::All<Renderer>(Inactive::Include)) shown.insert(renderer->SharedMaterial());
    std::erase_if(materials, [&](const Ref<Material>& cached) {
        if (cached && shown.contains(cached.Get())) return false;
        Destroy(cached.Get());
        return true;
    });
}

}  // namespace game::MaterialCache
