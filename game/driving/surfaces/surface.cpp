#include "game/driving/surfaces/surface.h"

#include <algorithm>
#include <map>
#include <string>

#include "engine/physics/collider.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/material.h"
#include "engine/render/render_texture.h"
#include "engine/render/renderer.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/driving/surfaces/wet_zone.h"

using namespace engine;

namespace game {
namespace {

using Particle = SurfaceParticle;

const std::array<SurfaceData, 13> kLibrary = [] {
    constexpr Colour smoke{0.90f, 0.90f, 0.92f, 1};
    return std::array<SurfaceData, 13>{{
        {},
        {SurfaceType::Dirt},
        {SurfaceType::Mud, Particle::Dust, {0.35f, 0.26f, 0.18f, 1}, 0.8f, 1},
        {SurfaceType::Gravel, Particle::Dust, {0.52f, 0.50f, 0.46f, 1}, 0.9f},
        {SurfaceType::Sand, Particle::Dust, {0.76f, 0.66f, 0.48f, 1}, 1.5f},
        {SurfaceType::Snow, Particle::Dust, {0.92f, 0.94f, 0.97f, 1}, 1.2f},
        {SurfaceType::Grass, Particle::Grass, {0.42f, 0.46f, 0.28f, 1}, 0.7f},
        {SurfaceType::Metal, Particle::TireSmoke, smoke, 0.3f},
        {SurfaceType::Concrete, Particle::TireSmoke, smoke, 0.3f},
        {SurfaceType::Asphalt, Particle::TireSmoke, smoke, 0.3f},
        {SurfaceType::Plastic, Particle::TireSmoke, smoke, 0.3f},
        {SurfaceType::Wood, Particle::TireSmoke, {0.88f, 0.86f, 0.82f, 1}, 0.3f},
        {SurfaceType::Water, Particle::None, {0.55f, 0.65f, 0.75f, 1}, 0, 0, false},
    }};
}();

// The first of these words that a name contains decides.
constexpr std::pair<std::string_view, SurfaceType> kWords[] = {
    {"concrete", SurfaceType::Concrete}, {"cement", SurfaceType::Concrete}, {"asphalt", SurfaceType::Asphalt},
    {"tarmac", SurfaceType::Asphalt},    {"bitumen", SurfaceType::Asphalt}, {"road", SurfaceType::Asphalt},
    {"metal", SurfaceType::Metal},       {"steel", SurfaceType::Metal},     {"iron", SurfaceType::Metal},
    {"grate", SurfaceType::Metal},       {"grille", SurfaceType::Metal},    {"container", SurfaceType::Metal},
    {"plastic", SurfaceType::Plastic},   {"wood", SurfaceType::Wood},       {"plank", SurfaceType::Wood},
    {"timber", SurfaceType::Wood},       {"sand", SurfaceType::Sand},       {"beach", SurfaceType::Sand},
    {"dune", SurfaceType::Sand},         {"gravel", SurfaceType::Gravel},   {"rubble", SurfaceType::Gravel},
    {"rock", SurfaceType::Gravel},       {"stone", SurfaceType::Gravel},    {"snow", SurfaceType::Snow},
    {"ice", SurfaceType::Snow},          {"winter", SurfaceType::Snow},     {"grass", SurfaceType::Grass},
    {"turf", SurfaceType::Grass},        {"lawn", SurfaceType::Grass},      {"mud", SurfaceType::Mud},
    {"dirt", SurfaceType::Dirt},         {"ground", SurfaceType::Dirt},     {"terrain", SurfaceType::Dirt},
    {"earth", SurfaceType::Dirt},        {"soil", SurfaceType::Dirt},       {"clay", SurfaceType::Dirt},
};

// The mean of a small copy; clear when the picture cannot be read.
Colour SampleAverage(const Texture& texture) {
    constexpr int side = 32;
    try {
        const Temporary small({.width = side, .height = side});
        Graphics::Copy(texture, &*small);
        const DrawInto target(&*small);
        const Image pixels = Graphics::Read({0, 0, side, side});
        float sum[3] = {};
        for (std::size_t i = 0; i + 3 < pixels.bytes.size(); i += 4)
            for (int c = 0; c < 3; c++) sum[c] += float(pixels.bytes[i + c]) / 255;
        constexpr float count = side * side;
        return {sum[0] / count, sum[1] / count, sum[2] / count, 1};
    } catch (const std::exception&) {
        return {0, 0, 0, 0};
    }
}

}  // namespace

// ---- The library

const SurfaceData& SurfaceLibrary::Get(SurfaceType type) {
    const int index = int(type);
    return kLibrary[index >= 0 && index < int(kLibrary.size()) ? index : 0];
}

void SurfaceLibrary::ApplyTo(SceneObject& object, SurfaceType type) {
    object.GetOrAdd<Surface>().surface = type;
    ApplyPhysicsMaterial(object, Get(type));
}

void SurfaceLibrary::ApplyPhysicsMaterial(SceneObject& object, const SurfaceData& data) {
    if (!data.physicsMaterial) return;
    for (Collider* collider : object.GetAll<Collider>(Where::Below)) collider->SetMaterial(data.physicsMaterial.Get());
}

// ---- Unmarked ground

SurfaceType SurfaceTypes::FromName(std::string_view name) {
    std::string lower(name);
    std::ranges::transform(lower, lower.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    for (const auto& [word, type] : kWords)
        if (lower.contains(word)) return type;
    return SurfaceType::Default;
}

SurfaceType SurfaceTypes::Classify(const Collider* collider) {
    if (!collider) return SurfaceType::Default;
    const PhysicsMaterial* material = collider->Material();
    const SurfaceType byMaterial = material ? FromName(material->Name()) : SurfaceType::Default;
    return byMaterial != SurfaceType::Default ? byMaterial : FromName(collider->GetObject().Name());
}

SurfaceType SurfaceTypes::Classify(const Collider* collider, int subMesh) {
    const Texture* texture = ContactTexture(collider, subMesh);
    const SurfaceType byTexture = texture ? FromName(texture->Name()) : SurfaceType::Default;
    return byTexture != SurfaceType::Default ? byTexture : Classify(collider);
}

int SurfaceTypes::SubMeshAt(const Collider* collider, int triangle) {
    const auto* shape = dynamic_cast<const MeshCollider*>(collider);
    const Mesh* mesh = shape ? shape->SharedMesh() : nullptr;
    if (!mesh || triangle < 0) return 0;
    int found = 0, first = 0;
    const auto& parts = mesh->Data().parts;
    for (int i = 0; i < int(parts.size()); i++) {
        if (triangle >= first) found = i;
        first += int(parts[i].count) / 3;
    }
    return found;
}

Texture* SurfaceTypes::ContactTexture(const Collider* collider, int subMesh) {
    static const Property kMainTex("_MainTex");
    const Renderer* drawn = collider ? collider->Get<Renderer>() : nullptr;
    if (!drawn) return nullptr;
    const List<Material*> materials = drawn->SharedMaterials();
    if (materials.empty()) return nullptr;
    const Material* material = materials[subMesh >= 0 && subMesh < int(materials.size()) ? subMesh : 0];
    return material && material->Has(kMainTex) ? material->Get<Texture*>(kMainTex) : nullptr;
}

Colour SurfaceTypes::TintOf(const Texture& texture) {
    static std::map<int, Colour> known;  // by the texture's instance id, which is never used again
    const auto [place, fresh] = known.try_emplace(texture.InstanceId());
    if (fresh) place->second = SampleAverage(texture);
    return place->second;
}

bool SurfaceTypes::TryGroundTint(const Collider* collider, Colour& tint) {
    const Texture* texture = ContactTexture(collider, 0);
    tint = texture ? TintOf(*texture) : Colour::White();
    return texture && tint.a > 0;
}

float SurfaceTypes::WetnessAt(const SurfaceData& data, Vec3 point) {
    return data.IsHard() || data.particleType == Particle::None ? 0
                                                                : Clamp01(std::max(data.wetness, WetZone::Sample(point)));
}

// ---- Types

void Describe(Type<SurfaceType>& t) {
    t.Name("SurfaceType");
    t.Value("Default", SurfaceType::Default).Value("Dirt", SurfaceType::Dirt).Value("Mud", SurfaceType::Mud);
    t.Value("Gravel", SurfaceType::Gravel).Value("Sand", SurfaceType::Sand).Value("Snow", SurfaceType::Snow);
    t.Value("Grass", SurfaceType::Grass).Value("Metal", SurfaceType::Metal).Value("Concrete", SurfaceType::Concrete);
    t.Value("Asphalt", SurfaceType::Asphalt).Value("Plastic", SurfaceType::Plastic).Value("Wood", SurfaceType::Wood);
    t.Value("Water", SurfaceType::Water);
}

void ISurface::Describe(Type<ISurface>& t) { t.Name("ISurface").Interface(); }

void Surface::Describe(Type<Surface>& t) {
    t.Name("Surface").Base<Behaviour>().Base<ISurface>();
    t.Field("surface", &Surface::surface);
}

}  // namespace game
