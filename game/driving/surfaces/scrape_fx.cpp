#include "game/driving/surfaces/scrape_fx.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>

#include "engine/assets/assets.h"
#include "engine/audio/clip.h"
#include "engine/audio/source.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/render/material.h"
#include "engine/render/particles.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/failures/long_ago.h"

using namespace engine;

namespace game {
namespace {

constexpr float MaxScrapeVolume = 0.5f;
constexpr double kHold = 0.08;  // seconds that the sound goes on after the last scrape
constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr Vec3 kUp = Vec3::Up();

Random& Dice() { return Random::Shared(); }
float Between(float low, float high) { return Dice().Range(low, high); }
Vec3 Jitter(float radius) { return Dice().InSphere() * radius; }
Colour Shaded(Colour c, float by) { return {c.r * by, c.g * by, c.b * by, Clamp01(c.a * by)}; }

// ---- Pictures: white, with a shape in their opacity

Texture& Draw(const char* name, int side, const std::function<float(int x, int y)>& opacity) {
    Texture& texture = Texture::Create(name, side, side, Format::Data);
    texture.SetWrapping(Wrap::Clamp);
    Bytes& bytes = texture.Edit().bytes;
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++)
            bytes[std::size_t(y * side + x) * 4 + 3] = std::byte(std::lround(Clamp01(opacity(x, y)) * 255));
    texture.Upload();
    return texture;
}

float FromMiddle(float x, float y, float half) { return Length(Vec2{x - half, y - half}) / half; }

// A round puff whose border is made ragged by noise.
Texture& Puff() {
    const float ox = Between(0, 64), oy = Between(0, 64);
    return Draw("Puff", 64, [=](int x, int y) {
        const float r = FromMiddle(float(x), float(y), 31.5f), soft = Clamp01(1 - r);
        const auto noise = [&](float scale) { return Noise(ox + scale * float(x), oy + scale * float(y)); };
        return soft * soft * (Clamp01(1.3f * r) * (0.65f * noise(0.055f) + 0.35f * noise(0.13f) - 1) + 1);
    });
}

// Four broken pieces, side by side.
Texture& ChipSheet() {
    struct Chip {
        int corners;
        float turn, flat;
        std::array<float, 7> angles, radii;
    };
    std::array<Chip, 4> chips;
    for (Chip& chip : chips) {
        chip.corners = Dice().Range(5, 8);
        chip.turn = Between(0, kTurn);
        chip.flat = Between(0.55f, 1);
        const float step = kTurn / float(chip.corners);
        for (int k = 0; k < chip.corners; k++) {
            chip.angles[k] = step * (float(k) + Between(-0.32f, 0.32f));
            chip.radii[k] = Between(0.42f, 1);
        }
    }
    return Draw("Chips", 128, [=](int x, int y) {
        const Chip& chip = chips[y / 64 * 2 + x / 64];
        const Vec2 at{float(x % 64) - 31.5f, (float(y % 64) - 31.5f) / chip.flat};
        const float angle = std::atan2(at.y, at.x) - chip.turn, first = chip.angles[0];
        const float around = first + std::fmod(std::fmod(angle - first, kTurn) + kTurn, kTurn);
        int k = 0;
        while (k + 1 < chip.corners && chip.angles[k + 1] <= around) k++;
        const int next = (k + 1) % chip.corners;
        const float end = next ? chip.angles[next] : first + kTurn;
        const float radius = Lerp(chip.radii[k], chip.radii[next], (around - chip.angles[k]) / (end - chip.angles[k]));
        return Length(at) / 31.5f <= radius ? 1.f : 0.f;
    });
}

Texture& SoftDot() {
    return Draw("Dot", 32, [](int x, int y) {
        const float soft = Clamp01(1 - FromMiddle(float(x), float(y), 15.5f));
        return soft * soft;
    });
}

// ---- Systems that only Emit fills

ParticleSettings& AddSystem(Ref<ParticleSystem>& system, const char* name, Transform& parent, const char* shader,
                            Texture& picture) {
    system = &SceneObject::Create(name, &parent).Add<ParticleSystem>();
    if (auto* found = Assets::Load<Shader>(shader)) {
        Material& material = Material::Create(*found);
        material.Set(Property("_MainTex"), &picture);
        system->SetSharedMaterial(&material);
    }
    system->SetCastShadows(Shadows::Off);
    ParticleSettings& s = system->Settings();
    s.loops = s.playsAtStart = s.emits = false;
    s.inWorld = true;
    s.startSpeed = 0;
    return s;
}

Gradient Fading(std::vector<Gradient::AlphaKey> alphas) {
    Gradient gradient;
    gradient.alphas = std::move(alphas);
    return gradient;
}

Vec3 SparkVelocity(Vec3 dir) {
    const Vec3 ahead = Dot(dir, dir) > 0.0001f ? Normalise(dir) : kUp;
    return Normalise(0.6f * ahead + 0.5f * kUp + 1.15f * Dice().OnSphere()) * Between(2.5f, 8);
}

enum Tier { Slow, Medium, Fast };
Tier TierOf(float speed) { return speed < 3 ? Slow : speed < 8 ? Medium : Fast; }

}  // namespace

// ---- Life

ScrapeFX& ScrapeFX::Instance() {
    if (auto* existing = Find::First<ScrapeFX>()) return *existing;
    SceneObject& object = SceneObject::Create("ScrapeFX");
    object.KeepAcrossLoads();
    return object.Add<ScrapeFX>();
}

void ScrapeFX::OnAwake() {
    if (Find::All<ScrapeFX>().size() > 1) return Destroy(&GetObject());
    BuildSystems();
    for (ParticleSystem* system : {dust_.Get(), flecks_.Get(), sparks_.Get(), blowout_.Get()})
        for (int i = 0; i < 4; i++) system->Emit({.place = Vec3{0, -10000, 0}, .colour = Colour{1, 1, 1, 0}, .size = 0.01f});

    auto* const clip = Assets::Load<AudioClip>("Sounds/scrape");
    if (!clip) return;
    auto& source = SceneObject::Create("scrapeAudio", &GetTransform()).Add<AudioSource>();
    source.SetClip(clip);
    source.loop = true;
    source.volume = 0;
    source.spatialBlend = 1;
    source.rolloff = Rolloff::Linear;
    source.minDistance = 3;
    source.maxDistance = 45;
    scrapeAudio_ = &source;
}

void ScrapeFX::BuildSystems() {
    Transform& here = GetTransform();
    const char *const blended = "Particles/Blended", *const shining = "Particles/Additive";

    ParticleSettings& dust = AddSystem(dust_, "dust", here, blended, Puff());
    dust.life = {0.9f, 1.5f};
    dust.size = {0.4f, 0.9f};
    dust.colour = {{0.62f, 0.57f, 0.50f}, {0.44f, 0.40f, 0.35f}};
    dust.gravity = -0.02f;
    dust.most = 450;
    dust.sizeOverLife.keys = {{0, 0.55f}, {0.35f, 1}, {1, 1.45f}};
    dust.colourOverLife = Fading({{0, 0}, {0.55f, 0.12f}, {0.55f, 0.45f}, {0, 1}});
    dust.maxSpeed = 0.8f;
    dust.dampening = 0.12f;
    dust.noise = 0.3f;
    dust.noiseDetail = 0.35f;
    dust.noiseScroll = 0.12f;
    dust.sorted = true;

    ParticleSettings& flecks = AddSystem(flecks_, "flecks", here, blended, ChipSheet());
    flecks.life = {0.5f, 1.2f};
    flecks.gravity = 0.9f;
    flecks.most = 300;
    flecks.colourOverLife = Fading({{1, 0}, {1, 0.5f}, {0, 1}});
    flecks.columns = flecks.rows = 2;
    flecks.picture = {0, 4};
    flecks.sorted = true;

    ParticleSettings& sparks = AddSystem(sparks_, "sparks", here, shining, SoftDot());
    sparks.life = {0.12f, 0.35f};
    sparks.size = {0.03f, 0.09f};
    sparks.colour = {{1, 0.85f, 0.4f}, {1, 0.55f, 0.15f}};
    sparks.gravity = 0.9f;
    sparks.most = 1000;
    sparks.colourOverLife = flecks.colourOverLife;
    sparks.look = ParticleSettings::Look::Stretched;
    sparks.stretch = 2.5f;
    sparks.stretchBySpeed = 0.06f;

    ParticleSettings& blowout = AddSystem(blowout_, "blowout", here, blended, Puff());
    blowout.life = 0.45f;
    blowout.size = 0.5f;
    blowout.colour = Colour{0.86f, 0.86f, 0.9f, 0.5f};
    blowout.most = 200;
    blowout.sizeOverLife = Curve::Linear(0, 0.6f, 1, 1.6f);
    blowout.colourOverLife = Fading({{0, 0}, {0.35f, 0.12f}, {0, 0.65f}});
    blowout.maxSpeed = 0.5f;
    blowout.dampening = 0.2f;
    blowout.sorted = true;
}

// ---- Scraping

void ScrapeFX::Emit(Vec3 point, Vec3 slideDir, float slideSpeed, Colour paintTint, bool allowSparks, float dustScale) {
    ScrapeFX& fx = Instance();
    const Slide slide{point, slideDir, slideSpeed};
    const Tier tier = TierOf(slideSpeed);
    fx.EmitDust(slide, tier, dustScale);
    if (tier != Slow) fx.EmitChips(slide, RoundToInt(std::min(dustScale, 2.f) * (tier == Medium ? 3 : 6)));
    if (paintTint.a > 0) {
        const int flecks = tier == Slow     ? Dice().Range(2, 4)
                           : tier == Medium ? Dice().Range(4, 9)
                                            : std::clamp(RoundToInt(1.3f * slideSpeed), 10, 22);
        fx.EmitPaint(slide, flecks, paintTint);
    }
    if (tier == Fast && allowSparks)
        for (int i = std::clamp(RoundToInt(4 * slideSpeed), 20, 70); i > 0; i--)
            fx.sparks_->Emit({.place = point + Jitter(0.04f), .velocity = SparkVelocity(-slideDir)});
    fx.Sound(slide, tier);
}

void ScrapeFX::EmitDust(const Slide& slide, int tier, float dustScale) {
    static constexpr struct {
        // metres: `size`, and up to `growth` more from speed `from` on, over the next `range` m/s
        float size, growth, from, range;
        float shortest, longest;  // seconds
    } kTiers[] = {{0.25f, 0.2f, 0.5f, 2.5f, 0.6f, 0.9f}, {0.45f, 0.4f, 3, 5, 0.9f, 1.3f}, {0.8f, 0.6f, 8, 10, 1.1f, 1.7f}};
    const auto& t = kTiers[tier];
    const float s = slide.speed;
    int count = tier == Fast ? Dice().Range(2, 4) : tier + 1;
    float size = t.size + t.growth * Clamp01((s - t.from) / t.range), longer = 1;
    const bool burns = dustScale > 1;  // true for a tyre that is dragged along
    if (burns) {
        const float heavy = Clamp01((dustScale - 1) / 5);
        count = RoundToInt(std::min(dustScale, 3.f) * float(count));
        size *= 1 + 1.2f * heavy;
        longer = 1 + 0.8f * heavy;
    }
    for (int i = 0; i < count; i++) {
        dust_->Emit({.place = slide.point + Jitter(0.12f),
                     .velocity = -slide.dir * (std::min(0.3f * s, 3.f) * Between(0.6f, 1)) +
                                 kUp * (std::min(0.06f * s, 0.7f) + Between(0.25f, 0.55f)) +
                                 Jitter(std::min(0.06f * s, 0.6f) + 0.25f),
                     .colour = burns ? std::optional(Shaded({0.13f, 0.13f, 0.14f}, Between(0.8f, 1.2f))) : std::nullopt,
                     .size = size * Between(0.8f, 1.2f),
                     .life = longer * Between(t.shortest, t.longest),
                     .turn = Between(0, 360),
                     .spin = Between(-45, 45)});
    }
}

void ScrapeFX::EmitChips(const Slide& slide, int count) {
    for (int i = 0; i < count; i++)
        flecks_->Emit({.place = slide.point + Jitter(0.05f),
                       .velocity = kUp * Between(0.3f, 1.2f) - slide.dir * std::min(Between(0.4f, 0.7f) * slide.speed, 6.f) +
                                   Jitter(0.5f),
                       .colour = Shaded({0.45f, 0.41f, 0.35f}, Between(0.8f, 1.1f)),
                       .size = Between(0.04f, 0.11f),
                       .turn = Between(0, 360),
                       .spin = Between(-720, 720)});
}

void ScrapeFX::EmitPaint(const Slide& slide, int count, Colour paint) {
    for (int i = 0; i < count; i++)
        flecks_->Emit({.place = slide.point + Jitter(0.06f),
                       .velocity = kUp * Between(0.4f, 1.3f) -
                                   slide.dir * std::min(Between(0.35f, 0.6f) * slide.speed, 4.5f) + Jitter(0.4f),
                       .colour = Shaded(paint, Between(0.85f, 1.05f)),
                       .size = Between(0.09f, 0.24f),
                       .turn = Between(0, 360),
                       .spin = Between(-540, 540)});
}

// ---- Crashes, sparks and puffs

void ScrapeFX::Crash(Vec3 point, Vec3 normal, float speed) {
    ScrapeFX& fx = Instance();
    const float hard = Clamp01(speed / 16);
    // Pieces fly back and up, and aside along what was hit.
    const auto away = [&](float reach) {
        const Vec3 aside = Jitter(1);
        return normal * (reach * Between(0.3f, 1)) + (aside - normal * Dot(aside, normal)) * reach + kUp * Between(0, reach);
    };
    for (int i = RoundToInt(5 + 10 * hard); i > 0; i--)
        fx.dust_->Emit({.place = point + Jitter(0.5f),
                        .velocity = away(0.8f + 1.6f * hard),
                        .size = (0.8f + 1.4f * hard) * Between(0.7f, 1.2f),
                        .life = Between(0.8f, 1.2f + hard),
                        .turn = Between(0, 360),
                        .spin = Between(-45, 45)});
    for (int i = RoundToInt(6 + 26 * hard); i > 0; i--)
        fx.flecks_->Emit({.place = point + Jitter(0.3f),
                          .velocity = away(2.5f + 5 * hard),
                          .colour = Shaded({0.62f, 0.61f, 0.58f}, Between(0.3f, 1.3f)).WithAlpha(1),
                          .size = Between(0.07f, 0.16f + 0.16f * hard),
                          .life = Between(0.7f, 1.4f),
                          .turn = Between(0, 360),
                          .spin = Between(-720, 720)});
}

void ScrapeFX::Sparks(Vec3 point, Vec3 dir, float intensity, float sizeScale) {
    if (LongAgo::Is()) return;
    ScrapeFX& fx = Instance();
    const float wanted = std::max(intensity, 0.f) * 45;
    int count = std::clamp(RoundToInt(wanted), 1, 80);
    if (wanted < 1) count = Dice().Share() < wanted ? 1 : 0;
    for (int i = 0; i < count; i++)
        fx.sparks_->Emit({.place = point + Jitter(0.03f),
                          .velocity = SparkVelocity(dir),
                          .size = std::max(sizeScale, 0.1f) * Between(0.03f, 0.09f)});
}

void ScrapeFX::LocalPuff(Vec3 point, Vec3 slideDir, float slideSpeed, Colour tint, float sizeScale) {
    const Vec3 back = Dot(slideDir, slideDir) > 0.0001f ? -Normalise(slideDir) : Vec3();
    const Colour colour = tint.a > 0 ? tint : Colour{0.28f, 0.23f, 0.17f, 0.7f};
    Instance().dust_->Emit(
        {.place = point + Jitter(0.025f),
         .velocity = back * std::min(0.035f * slideSpeed, 0.45f) + kUp * Between(0.08f, 0.2f) + Jitter(0.08f),
         .colour = Shaded(colour, Between(0.85f, 1.05f)),
         .size = std::clamp(sizeScale, 0.1f, 2.f) * Between(0.12f, 0.22f),
         .life = Between(0.18f, 0.34f),
         .turn = Between(0, 360),
         .spin = Between(-35, 35)});
}

void ScrapeFX::Blowout(Vec3 center, float tyreRadius) {
    if (LongAgo::Is()) return;
    ScrapeFX& fx = Instance();
    const float r = std::max(tyreRadius, 0.2f);
    for (int i = 0; i < 14; i++) {
        const Vec3 out = Dice().OnSphere();
        fx.blowout_->Emit({.place = center + out * (0.15f * r),
                           .velocity = out * (r * Between(7, 10)),
                           .size = r * Between(0.7f, 1),
                           .life = Between(0.4f, 0.55f),
                           .turn = Between(0, 360),
                           .spin = Between(-60, 60)});
    }
}

// ---- Sound

void ScrapeFX::Sound(const Slide& slide, int tier) {
    if (!scrapeAudio_) return;
    static constexpr float kShare[] = {0.3f, 0.8f, 1};
    scrapeAudio_->GetTransform().SetPosition(slide.point);
    scrapeTargetVol_ = Clamp01(slide.speed / 12) * kShare[tier] * MaxScrapeVolume;
    scrapeAudio_->pitch = 0.6f * Clamp01(slide.speed / 15) + (tier == Fast ? 0.95f : 0.8f);
    lastAudioEmitTime_ = Time::Now();
    if (!scrapeAudio_->IsPlaying() && scrapeTargetVol_ > 0.01f) scrapeAudio_->Play();
}

void ScrapeFX::OnUpdate() {
    if (!scrapeAudio_) return;
    if (Time::Now() - lastAudioEmitTime_ > kHold) scrapeTargetVol_ = 0;
    scrapeAudio_->volume = MoveTowards(scrapeAudio_->volume, scrapeTargetVol_, 4 * Time::Delta());
    if (scrapeAudio_->volume <= 0.001f && scrapeTargetVol_ == 0 && scrapeAudio_->IsPlaying()) scrapeAudio_->Stop();
}

void ScrapeFX::Describe(Type<ScrapeFX>& t) { t.Name("ScrapeFX").Base<Behaviour>(); }

}  // namespace game
