#include "game/levels/objects/effects/particle_data.h"

#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "game/framework/util/budgets.h"
#include "game/levels/objects/data_component.h"

namespace game {

constexpr float LodCheckInterval = 0.25f, MaxPrewarmSeconds = 12;

// Begins as if the effect had been playing for long.
static void Prewarm(ParticleSystem& system) {
    const ParticleSettings& s = system.Settings();
    system.Simulate(std::min(std::max({s.cycle, s.life.low, s.life.high}), MaxPrewarmSeconds));
}

static float Largest(Vec3 v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); }

// ---- What the level's maker says

void ParticleSystemData::Capture() {
    if (!lodSystems_.empty()) return;
    const auto add = [this](const System& system) {
        if (!system) return;
        const ParticleSettings& s = system->Settings();
        lodSystems_.push_back({system, s.rate, s.ratePerMetre, s.size, s.speed, s.colour, s.from.place, s.from.scale});
    };
    add(mainParticleSystem);
    std::ranges::for_each(otherParticleSystems, add);
}

// An effect for which the level has no particles left stays empty.
void ParticleSystemData::TakeShare() {
    if (share_) return;
    constexpr float kMostIntense = 3;
    float all = 0;
    for (const Authored& base : lodSystems_) {
        const ParticleSettings& s = base.system->Settings();
        all += std::min(float(s.most), base.rate.high * s.life.high * kMostIntense);
    }
    const bool hasRoom = Budgets::kParticles.Allows(std::size_t(shareOfAll_) + std::size_t(all));
    shareOfAll_ += share_.emplace(hasRoom ? int(all) : 0);
    for (const Authored& base : lodSystems_) base.system->Settings().emits &= hasRoom;
}

void ParticleSystemData::OnDestroy() {
    shareOfAll_ -= std::exchange(share_, 0).value_or(0);
    PreviewedData::OnDestroy();
}

void ParticleSystemData::SetEmission(float factor) {
    lodFactor_ = factor;
    const float intensity = std::clamp(this->intensity, 0.f, 3.f) * factor;  // the level's file may hold any number
    for (const Authored& base : lodSystems_) {
        ParticleSettings& s = base.system->Settings();
        // A higher rate than the limit can hold would come in bursts
        const float alive = std::max(base.rate.high * s.life.high, 1.f);
        s.rate = base.rate * std::min(intensity * base.footprintRate, float(s.most) / alive);
        s.ratePerMetre = base.ratePerMetre * intensity;
    }
}

void ParticleSystemData::ApplyPropertyChanges() {
    Capture();
    TakeShare();
    SetEmission(1);
    const bool custom = !Near(color1, Colour::White()) || !Near(color2, Colour{0.5f, 0.5f, 0.5f});
    for (const Authored& base : lodSystems_) {
        ParticleSettings& s = base.system->Settings();
        s.size = base.size * sizeMultiplier;
        s.speed = base.speed * std::clamp(speedMultiplier, 0.25f, 3.f);
        s.colour = custom ? Tint(color1, color2) : base.colour;
    }

    const std::tuple values{intensity, sizeMultiplier, speedMultiplier, color1, color2};
    if (std::exchange(applied_, values) != values) return Restart(ChangeReason() != ApplyChangeReason::Inspector);
    for (const Authored& base : lodSystems_)
        if (base.system->Particles().empty()) Prewarm(*base.system);
}

void ParticleSystemData::Restart(bool prewarm) {
    for (const Authored& base : lodSystems_) {
        base.system->Stop(Living::Go);
        if (prewarm) Prewarm(*base.system);
        else base.system->Play();
    }
}

void ParticleSystemData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Intensity", "m_intensity", 0, 3, parent);
    RangeProperty(*this, "Particle Size", "m_sizeMultiplier", 0.25f, 3, parent);
    RangeProperty(*this, "Speed", "m_speedMultiplier", 0.25f, 3, parent);
    ColorProperty(*this, "Primary Color", "m_color1", parent);
    ColorProperty(*this, "Secondary Color", "m_color2", parent);
    AddPreviewButtons(parent);
}

void ParticleSystemData::OnPreviewChanged(bool running) {
    for (const Authored& base : lodSystems_) {
        base.system->Settings().realTime = running;
        base.system->Play();
    }
    if (running) return;
    for (IPreviewable* moved : GetAll<IPreviewable>(Where::Below)) moved->PreviewReset();
}

void ParticleSystemData::StepPreview() {
    for (IPreviewable* moving : GetAll<IPreviewable>(Where::Below)) moving->PreviewUpdate();
}

// ---- Saving work

void ParticleSystemData::OnUpdate() {
    if (!distanceLodEnabled && !cameraFootprintEnabled) return;
    if (IsPreviewing() || IsEditing()) return RestoreFullQuality();

    lodTimer_ += Time::UnscaledDelta();
    const bool due = lodTimer_ >= LodCheckInterval;
    if (due) lodTimer_ = 0, lodCamera_ = FindWorldCamera();
    if (!lodCamera_) return;
    lodApplied_ = true;
    if (cameraFootprintEnabled && !lodCulled_) UpdateFootprint();
    if (distanceLodEnabled && due) UpdateDistance();
}

Camera* ParticleSystemData::FindWorldCamera() const {
    const int layer = (mainParticleSystem ? mainParticleSystem->GetObject() : GetObject()).Layer();
    const auto shows = [&](const Camera* camera) { return camera && !camera->Target() && camera->Mask() >> layer & 1; };
    if (shows(Camera::Main())) return Camera::Main();
    Camera* topmost = nullptr;
    for (Camera* camera : Camera::All())
        if (shows(camera) && (!topmost || camera->Order() > topmost->Order())) topmost = camera;
    return topmost;
}

Bounds ParticleSystemData::GuideBox() const {
    const Vec3 half = GetTransform().WorldScale() * guideSize_ / 2;
    return {GetTransform().PointToWorld(guidePosition_), {std::abs(half.x), std::abs(half.y), std::abs(half.z)}};
}

void ParticleSystemData::UpdateDistance() {
    const Vec3 camera = lodCamera_->GetTransform().Position();
    const float distance = Distance(camera, GuideBox().Nearest(camera)), fading = lodCullDistance - lodFullQualityDistance;
    if (distance < lodCullDistance) SetEmission(fading > 0 ? Clamp01((lodCullDistance - distance) / fading) : 1);
    SetCulled(distance >= lodCullDistance);
}

void ParticleSystemData::SetCulled(bool culled) {
    if (std::exchange(lodCulled_, culled) == culled) return;
    if (!culled) return Restart(true);
    for (const Authored& base : lodSystems_) base.system->Stop(Living::Go);
}

std::optional<Vec3> ParticleSystemData::Lead(Vec3 camera) {
    const std::optional<Vec3> last = std::exchange(lastCamPos_, camera);
    if (!last || Distance(*last, camera) > cameraFootprintSize) return camVelocity_ = {}, std::nullopt;
    if (Time::UnscaledDelta() > 0) camVelocity_ = Lerp(camVelocity_, (camera - *last) / Time::UnscaledDelta(), 0.25f);
    const float seconds = lodSystems_.empty() ? 0 : std::min(lodSystems_[0].system->Settings().life.high, 2.f);
    return MoveTowards({}, Vec3{camVelocity_.x, 0, camVelocity_.z} * seconds, cameraFootprintSize / 2);
}

void ParticleSystemData::UpdateFootprint() {
    const Vec3 camera = lodCamera_->GetTransform().Position();
    const std::optional<Vec3> lead = Lead(camera);
    Bounds room = GuideBox();  // where the middle of the square may be
    room.half = {std::max(room.half.x - cameraFootprintSize / 2, 0.f), 0,
                 std::max(room.half.z - cameraFootprintSize / 2, 0.f)};
    const Vec3 aim = room.Nearest(camera + lead.value_or(Vec3{}));

    bool changed = false;
    for (Authored& base : lodSystems_) {
        const Transform& place = base.system->GetTransform();
        const float share = cameraFootprintSize / (Largest(base.scale) * Largest(place.WorldScale()));
        if (!(share < 1)) continue;
        changed |= !Near(std::exchange(base.footprintRate, share * share), share * share);
        Birthplace& from = base.system->Settings().from;
        from.scale = base.scale * share;
        from.place = base.place + place.VectorToLocal((aim - place.Position()) * Vec3{1, 0, 1});
    }
    if (changed) SetEmission(lodFactor_);
    if (!lead) Restart(true);
}

void ParticleSystemData::RestoreFullQuality() {
    if (!std::exchange(lodApplied_, false)) return;
    lodTimer_ = 0, lodCamera_ = nullptr, lastCamPos_.reset();
    for (Authored& base : lodSystems_) {
        base.footprintRate = 1;
        base.system->Settings().from.place = base.place;
        base.system->Settings().from.scale = base.scale;
    }
    SetEmission(1);
    SetCulled(false);
}

void ParticleSystemData::Authored::Describe(Type<Authored>& t) {
    t.Name("VYRGames.RuntimeEditor.ParticleSystemData+Authored");
    t.Field("system", &Authored::system);
    t.Field("rate", &Authored::rate);
    t.Field("ratePerMetre", &Authored::ratePerMetre);
    t.Field("size", &Authored::size);
    t.Field("speed", &Authored::speed);
    t.Field("colour", &Authored::colour);
    t.Field("place", &Authored::place);
    t.Field("scale", &Authored::scale);
}

void ParticleSystemData::Describe(Type<ParticleSystemData>& t) {
    const ColorControlOptionsAttribute grey{{0.5f, 0.5f, 0.5f}};
    t.Name("VYRGames.RuntimeEditor.ParticleSystemData")
        .Base<PreviewedData>()
        .With(InspectableGroupingAttribute{"Particle System"});
    t.Field("m_color1", &ParticleSystemData::color1).With(Saveable{"color1"}, grey);
    t.Field("m_color2", &ParticleSystemData::color2).With(Saveable{"color2"}, grey);
    t.Field("m_intensity", &ParticleSystemData::intensity).With(Saveable{"intensity"});
    t.Field("m_sizeMultiplier", &ParticleSystemData::sizeMultiplier).With(Saveable{"size"});
    t.Field("m_speedMultiplier", &ParticleSystemData::speedMultiplier).With(Saveable{"speed"});
    t.Field("m_mainParticleSystem", &ParticleSystemData::mainParticleSystem);
    t.Field("m_otherParticleSystems", &ParticleSystemData::otherParticleSystems);
    t.Field("m_distanceLodEnabled", &ParticleSystemData::distanceLodEnabled);
    t.Field("m_lodFullQualityDistance", &ParticleSystemData::lodFullQualityDistance);
    t.Field("m_lodCullDistance", &ParticleSystemData::lodCullDistance);
    t.Field("m_cameraFootprintEnabled", &ParticleSystemData::cameraFootprintEnabled);
    t.Field("m_cameraFootprintSize", &ParticleSystemData::cameraFootprintSize);
    t.Field("m_lodSystems", &ParticleSystemData::lodSystems_);
}

}  // namespace game
