#include "game/driving/effects/volumetric_dust.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/render/material.h"
#include "engine/render/shader.h"
#include "engine/render/texture.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/effects/dust_disturber.h"

using namespace engine;

namespace game {
namespace {

// How each kind flies. Rise: m/s² upwards; drag: share of the speed lost a second.
struct Flight {
    float rise, drag;
};
constexpr Flight kFlights[] = {{0.12f, 3}, {0.03f, 6}, {-14, 0.4f}, {-14, 0.4f}, {-5.5f, 1.6f}};

Material* NewMaterial(std::string_view shaderPath, std::string_view slot = {}, std::string_view picture = {}) {
    Shader* const shader = Assets::Load<Shader>(shaderPath);
    if (!shader) return nullptr;
    Material& material = Material::Create(*shader);
    if (const Texture* texture = picture.empty() ? nullptr : Assets::Load<Texture>(picture))
        material.Set(Property(slot), texture);
    return &material;
}

}  // namespace

// ---- Life

bool VolumetricWheelDust::TierAllows() { return Graphics::InUse().shading == Shading::High; }

bool VolumetricWheelDust::Active() { return TierAllows() && (instance_ || CreateInstance()); }

bool VolumetricWheelDust::CreateInstance() {
    Material* const clouds = NewMaterial("Shaders/WheelDustVolumetric", "_NoiseTex", "VolumetricDust/defaultNoise");
    if (!clouds) return false;
    instance_ = &SceneObject::Create("VolumetricWheelDust").Add<VolumetricWheelDust>();
    instance_->dustMaterial_ = clouds;
    instance_->grassMaterial_ = NewMaterial("Shaders/WheelGrassBlade");
    instance_->gobMaterial_ = NewMaterial("Shaders/WheelMudGob", "_GobTex", "VolumetricDust/MudGob");
    instance_->BuildPool();
    return true;
}

void VolumetricWheelDust::OnDestroy() {
    for (Material* material : {dustMaterial_.Get(), grassMaterial_.Get(), gobMaterial_.Get()}) Destroy(material);
    for (const Ref<Mesh>& mesh : ownMeshes_) Destroy(mesh.Get());
}

void VolumetricWheelDust::RegisterDisturber(DustDisturber& disturber) {
    UnregisterDisturber(disturber);
    disturbers_.push_back(&disturber);
}

void VolumetricWheelDust::UnregisterDisturber(DustDisturber& disturber) {
    std::erase_if(disturbers_, [&](const Ref<DustDisturber>& known) { return !known || known == &disturber; });
}

// ---- Birth

int VolumetricWheelDust::MeshFor(Kind& kind) const {
    Random& dice = Random::Shared();
    if (kind == Kind::Gob) return gobMeshIndex_;
    if (kind == Kind::Grass) return dice.Share() < 0.35 ? grassStrandMeshIndex_ : grassMeshIndex_;
    if (kind == Kind::Chunk && chunkMeshIndex_ >= 0) return chunkMeshIndex_;
    if (kind == Kind::Chunk) kind = Kind::Cloud;
    return cloudMeshCount_ > 0 ? dice.Range(0, cloudMeshCount_) : -1;
}

int VolumetricWheelDust::FreeSlot() const {
    for (int i = 0; i < POOL_SIZE; i++)
        if (const int slot = (next_ + i) % POOL_SIZE; !puffs_[slot].active) return slot;
    const auto spent = [](const Puff& puff) { return puff.age / puff.life + (puff.IsDebris() ? 1 : 0); };
    return int(std::ranges::max_element(puffs_, {}, spent) - puffs_.begin());
}

void VolumetricWheelDust::Throw(Kind kind, const Birth& birth) {
    VolumetricWheelDust* const pool = instance_.Get();
    const int mesh = pool ? pool->MeshFor(kind) : -1;
    if (mesh < 0) return;
    const int slot = pool->FreeSlot();
    Puff& puff = pool->puffs_[slot];
    pool->next_ = (slot + 1) % POOL_SIZE;
    pool->liveHigh_ = std::max(pool->liveHigh_, slot + 1);
    if (!puff.active) pool->liveCount_++;

    Random& dice = Random::Shared();
    static_cast<Birth&>(puff) = birth;
    puff.size *= pool->batches_[mesh].scale * dice.Range(0.75f, 1.3f);
    puff.life = std::max(birth.life, 0.2f);
    puff.alpha = Clamp01(birth.alpha * ALPHA_BOOST);
    puff.rotation = Quat::Euler({dice.Range(-18.f, 18.f), dice.Range(0.f, 360.f), dice.Range(-18.f, 18.f)});
    puff.kind = kind;
    puff.spin = puff.IsDebris() ? dice.Range(-260.f, 260.f) : dice.Range(-40.f, 40.f);
    puff.age = 0;
    puff.spawnTime = float(Time::Now());
    puff.meshIndex = mesh;
    puff.active = true;
}

// ---- Flight

void VolumetricWheelDust::OnUpdate() {
    static const Property _WheelDustTime{"_WheelDustTime"}, _WheelDustLightDir{"_WheelDustLightDir"};
    const Light* const sun = Lighting::Sun();  // looked up each time, since the pool may outlast an arena
    const Vec3 toSun = sun ? -sun->GetTransform().Forward() : Vec3::Up();
    Shader::Globals().Set(_WheelDustLightDir, Vec4{toSun.x, toSun.y, toSun.z, 0});
    Shader::Globals().Set(_WheelDustTime, float(Time::Now()));

    if (liveCount_ == 0) return;
    const bool flies = std::exchange(watched_, false);
    if (flies) FindMovers();
    const float seconds = Time::Delta();
    for (Puff& puff : std::span(puffs_).first(liveHigh_)) {
        if (!puff.active) continue;
        puff.age += seconds;
        if (puff.age >= puff.life) {
            puff.active = false;
            liveCount_--;
            continue;
        }
        if (!flies) continue;
        const Flight flight = kFlights[int(puff.kind)];
        puff.velocity.y += flight.rise * seconds;
        puff.velocity *= Clamp01(1 - flight.drag * seconds);
        if (!puff.IsDebris()) Stir(puff, seconds);
        puff.position += puff.velocity * seconds;
    }
    if (liveCount_ == 0) liveHigh_ = next_ = 0;
}

// What drives through a cloud drags it along, and sends it round.
void VolumetricWheelDust::Stir(Puff& puff, float seconds) const {
    for (std::size_t first = 0; const FourMovers& four : fours_) {
        const Four x = puff.position.x - four.x, z = puff.position.z - four.z;
        if (Any(x * x + z * z < four.farthest)) Stir(puff, seconds, std::span(movers_).subspan(first, 4));
        first += 4;
    }
}

void VolumetricWheelDust::Stir(Puff& puff, float seconds, std::span<const Mover> movers) {
    for (const Mover& mover : movers) {
        const Vec3 off = puff.position - mover.place;
        if (off.x * off.x + off.z * off.z >= mover.farthest) continue;
        const float aside = Length(Vec2{off.x, off.z}), away = Length(Vec2{aside, 1.5f * off.y});
        if (aside < 0.02f || away >= mover.radius) continue;
        const float near = 1 - away / mover.radius;
        const Vec3 round = Vec3{off.z, 0, -off.x} / aside;
        puff.velocity +=
            (mover.velocity * 0.25f + round * (0.9f * mover.speed)) * (seconds * near * near * mover.strength * 2.5f);
    }
}

// Collects everything that stirs clouds, once for all puffs.
void VolumetricWheelDust::FindMovers() {
    movers_.clear();
    for (const Ref<DustDisturber>& disturber : disturbers_) {
        const float speed = disturber ? Length(disturber->velocity) : 0;
        if (speed < 0.5f) continue;
        const float radius = disturber->radius, farthest = 1.001f * radius * radius;
        movers_.push_back(
            {disturber->GetTransform().Position(), disturber->velocity, speed, radius, farthest, disturber->strength});
    }
    movers_.resize((movers_.size() + 3) / 4 * 4);  // filled up to a multiple of four; the added movers have no reach
    fours_.resize(movers_.size() / 4);
    for (std::size_t i = 0; i < movers_.size(); i++) {
        fours_[i / 4].x[i % 4] = movers_[i].place.x;
        fours_[i / 4].z[i % 4] = movers_[i].place.z;
        fours_[i / 4].farthest[i % 4] = movers_[i].farthest;
    }
}

std::span<const VolumetricWheelDust::Puff> VolumetricWheelDust::Puffs() {
    if (!instance_) return {};
    instance_->watched_ = true;
    return std::span(instance_->puffs_).first(instance_->liveHigh_);
}

VolumetricWheelDust::Present VolumetricWheelDust::GetActive() {
    Present present;
    for (const Puff& puff : Puffs())
        if (puff.active)
            (puff.kind == Kind::Grass ? present.grass : puff.kind == Kind::Gob ? present.gobs : present.dust) = true;
    return present;
}

void VolumetricWheelDust::Describe(Type<VolumetricWheelDust>& t) { t.Name("VolumetricWheelDust").Base<Behaviour>(); }

}  // namespace game
