#include "game/driving/surfaces/scrape_fx.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/render/material.h"
#include "engine/render/particles.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

float Chance(float low, float high) { return Random::Shared().Range(low, high); }
Vec3 Jitter(float radius) { return Random::Shared().InSphere() * radius; }

// Round, and fading towards its edge; a chip has a sharp one.
Texture& Dot(bool sharp) {
    constexpr int kSize = 32;
    Texture& texture = Texture::Create(sharp ? "ScrapeChip" : "ScrapeDot", kSize, kSize);
    Image& image = texture.Edit();
    for (int y = 0; y < kSize; y++)
        for (int x = 0; x < kSize; x++) {
            const float away = std::hypot(float(x) - 15.5f, float(y) - 15.5f) / 15.5f;
            const float soft = Clamp01(1 - away);
            image.bytes[std::size_t(y * kSize + x) * 4 + 3] = std::byte(uint8_t(255 * (sharp ? away < 0.8f : soft * soft)));
        }
    texture.Upload();
    return texture;
}

ParticleSystem& MakeSystem(Transform& parent, const char* name, const char* shader, Texture& picture, Amount life,
                           Amount size, Tint colour, float gravity, int most, Gradient overLife) {
    auto& system = SceneObject::Create(name, &parent).Add<ParticleSystem>();
    ParticleSettings& settings = system.Settings();
    settings.emits = settings.loops = false;
    settings.inWorld = true;
    settings.startSpeed = 0;
    settings.life = life;
    settings.size = size;
    settings.colour = colour;
    settings.gravity = gravity;
    settings.most = most;
    settings.colourOverLife = std::move(overLife);
    Material& material = Material::Create(*Assets::Load<Shader>(shader));
    static const Property kPicture{"_MainTex"};
    material.Set(kPicture, static_cast<const Texture*>(&picture));
    system.SetSharedMaterial(&material);
    return system;
}

}  // namespace

ScrapeFX& ScrapeFX::Instance() {
    static Ref<ScrapeFX> instance;
    if (!instance) {
        SceneObject& object = SceneObject::Create("ScrapeFX");
        object.KeepAcrossLoads();
        instance = &object.Add<ScrapeFX>();
    }
    return *instance;
}

void ScrapeFX::OnAwake() {
    Transform& place = GetTransform();
    const Gradient puff{{}, {{0, 0}, {0.55f, 0.12f}, {0.55f, 0.45f}, {0, 1}}}, fade{{}, {{1, 0}, {1, 0.5f}, {0, 1}}};
    _dust = &MakeSystem(place, "dust", "Particles/Blended", Dot(false), {0.9f, 1.5f}, {0.4f, 0.9f},
                        {{0.62f, 0.57f, 0.5f}, {0.44f, 0.4f, 0.35f}}, -0.02f, 450, puff);
    _flecks = &MakeSystem(place, "flecks", "Particles/Blended", Dot(true), {0.5f, 1.2f}, 0.05f, {}, 0.9f, 300, fade);
    _sparks = &MakeSystem(place, "sparks", "Particles/Additive", Dot(false), {0.12f, 0.35f}, {0.03f, 0.09f},
                          {{1, 0.85f, 0.4f}, {1, 0.55f, 0.15f}}, 0.9f, 1000, fade);
    _dust->Settings().maxSpeed = 0.8f;
    _dust->Settings().dampening = 0.12f;
    _sparks->Settings().look = ParticleSettings::Look::Stretched;
    _sparks->Settings().stretch = 2.5f;
    _sparks->Settings().stretchBySpeed = 0.06f;
}

static Vec3 SparkVelocity(Vec3 direction) {
    const Vec3 way = Dot(direction, direction) > 1e-4f ? Normalise(direction) : Vec3::Up();
    return Normalise(way * 0.6f + Vec3::Up() * 0.5f + Random::Shared().OnSphere() * 1.15f) * Chance(2.5f, 8);
}

void ScrapeFX::Emit(Vec3 point, Vec3 slideDir, float slideSpeed, Colour paintTint, bool allowSparks) {
    struct Tier {
        int dust, chips, flecks;
        float size, life;
    };
    static constexpr Tier kSlow{1, 0, 3, 0.35f, 0.75f}, kMedium{2, 3, 6, 0.65f, 1.1f}, kFast{3, 6, 16, 1.1f, 1.4f};
    const Tier& tier = slideSpeed < 3 ? kSlow : slideSpeed < 8 ? kMedium : kFast;
    ScrapeFX& fx = Instance();
    for (int i = 0; i < tier.dust; i++)
        fx._dust->Emit({.place = point + Jitter(0.12f),
                        .velocity = slideDir * -std::min(0.3f * slideSpeed, 3.f) * Chance(0.6f, 1) +
                                    Vec3::Up() * Chance(0.3f, 1) + Jitter(0.5f),
                        .size = tier.size * Chance(0.8f, 1.2f),
                        .life = tier.life * Chance(0.8f, 1.2f),
                        .turn = Chance(0, 360),
                        .spin = Chance(-45, 45)});
    const auto fling = [&](Colour colour, float least, float most) {
        fx._flecks->Emit({.place = point + Jitter(0.06f),
                          .velocity = Vec3::Up() * Chance(0.4f, 1.3f) -
                                      slideDir * std::min(Chance(0.4f, 0.7f) * slideSpeed, 6.f) + Jitter(0.5f),
                          .colour = colour,
                          .size = Chance(least, most),
                          .turn = Chance(0, 360),
                          .spin = Chance(-720, 720)});
    };
    for (int i = 0; i < tier.chips; i++) fling({0.45f, 0.41f, 0.35f}, 0.04f, 0.11f);
    if (paintTint.a > 0)
        for (int i = 0; i < tier.flecks; i++) fling(paintTint.WithAlpha(1), 0.05f, 0.14f);
    if (!allowSparks || &tier != &kFast) return;
    const int sparks = std::clamp(RoundToInt(4 * slideSpeed), 20, 70);
    for (int i = 0; i < sparks; i++)
        fx._sparks->Emit({.place = point + Jitter(0.04f), .velocity = SparkVelocity(-slideDir)});
}

void ScrapeFX::Sparks(Vec3 point, Vec3 direction, float intensity) {
    const int count = std::clamp(RoundToInt(45 * intensity), 0, 80);
    for (int i = 0; i < count; i++)
        Instance()._sparks->Emit({.place = point + Jitter(0.03f), .velocity = SparkVelocity(direction)});
}

void ScrapeFX::Describe(Type<ScrapeFX>& t) { t.Name("ScrapeFX").Base<Behaviour>(); }

}  // namespace game
