#include "game/levels/objects/effects/particle_data.h"

#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "game/levels/objects/data_component.h"

namespace VYRGames::RuntimeEditor {

constexpr float LodCheckInterval = 0.25f, MaxPrewarmSeconds = 12;

// As if it had been playing for long.
static void Prewarm(ParticleSystem& system) {
    const ParticleSettings& s = system.Settings();
    system.Simulate(std::min(std::max({s.cycle, s.life.low, s.life.high}), MaxPrewarmSeconds));
}

static float Largest(Vec3 v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); }

// ---- What the level's maker says

void ParticleSystemData::Capture() {
    if (!m_lodSystems.empty()) return;
    const auto add = [this](const System& system) {
        if (!system) return;
        const ParticleSettings& s = system->Settings();
        m_lodSystems.push_back({system, s.rate, s.ratePerMetre, s.size, s.speed, s.colour, s.from.place, s.from.scale});
    };
    add(m_mainParticleSystem);
    std::ranges::for_each(m_otherParticleSystems, add);
}

void ParticleSystemData::SetEmission(float factor) {
    m_lodFactor = factor;
    const float intensity = std::clamp(m_intensity, 0.f, 3.f) * factor;  // a file may say anything
    for (const Authored& base : m_lodSystems) {
        base.system->Settings().rate = base.rate * (intensity * base.footprintRate);
        base.system->Settings().ratePerMetre = base.ratePerMetre * intensity;
    }
}

void ParticleSystemData::ApplyPropertyChanges() {
    Capture();
    SetEmission(1);
    const bool custom = !Near(m_color1, Colour::White()) || !Near(m_color2, Colour{0.5f, 0.5f, 0.5f});
    for (const Authored& base : m_lodSystems) {
        ParticleSettings& s = base.system->Settings();
        s.size = base.size * m_sizeMultiplier;
        s.speed = base.speed * std::clamp(m_speedMultiplier, 0.25f, 3.f);
        s.colour = custom ? Tint(m_color1, m_color2) : base.colour;
    }

    const std::tuple values{m_intensity, m_sizeMultiplier, m_speedMultiplier, m_color1, m_color2};
    if (std::exchange(m_applied, values) != values) return Restart(ChangeReason() != ApplyChangeReason::Inspector);
    for (const Authored& base : m_lodSystems)
        if (base.system->Particles().empty()) Prewarm(*base.system);
}

void ParticleSystemData::Restart(bool prewarm) {
    for (const Authored& base : m_lodSystems) {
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
    for (const Authored& base : m_lodSystems) {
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
    if (!m_distanceLodEnabled && !m_cameraFootprintEnabled) return;
    if (IsPreviewing() || IsEditing()) return RestoreFullQuality();

    m_lodTimer += Time::UnscaledDelta();
    const bool due = m_lodTimer >= LodCheckInterval;
    if (due) m_lodTimer = 0, m_lodCamera = FindWorldCamera();
    if (!m_lodCamera) return;
    m_lodApplied = true;
    if (m_cameraFootprintEnabled && !m_lodCulled) UpdateFootprint();
    if (m_distanceLodEnabled && due) UpdateDistance();
}

Camera* ParticleSystemData::FindWorldCamera() const {
    const int layer = (m_mainParticleSystem ? m_mainParticleSystem->GetObject() : GetObject()).Layer();
    const auto shows = [&](const Camera* camera) { return camera && !camera->Target() && camera->Mask() >> layer & 1; };
    if (shows(Camera::Main())) return Camera::Main();
    Camera* topmost = nullptr;
    for (Camera* camera : Camera::All())
        if (shows(camera) && (!topmost || camera->Order() > topmost->Order())) topmost = camera;
    return topmost;
}

Bounds ParticleSystemData::GuideBox() const {
    const Vec3 half = GetTransform().WorldScale() * m_guideSize / 2;
    return {GetTransform().PointToWorld(m_guidePosition), {std::abs(half.x), std::abs(half.y), std::abs(half.z)}};
}

void ParticleSystemData::UpdateDistance() {
    const Vec3 camera = m_lodCamera->GetTransform().Position();
    const float distance = Distance(camera, GuideBox().Nearest(camera)),
                fading = m_lodCullDistance - m_lodFullQualityDistance;
    if (distance < m_lodCullDistance) SetEmission(fading > 0 ? Clamp01((m_lodCullDistance - distance) / fading) : 1);
    SetCulled(distance >= m_lodCullDistance);
}

void ParticleSystemData::SetCulled(bool culled) {
    if (std::exchange(m_lodCulled, culled) == culled) return;
    if (!culled) return Restart(true);
    for (const Authored& base : m_lodSystems) base.system->Stop(Living::Go);
}

std::optional<Vec3> ParticleSystemData::Lead(Vec3 camera) {
    const std::optional<Vec3> last = std::exchange(m_lastCamPos, camera);
    if (!last || Distance(*last, camera) > m_cameraFootprintSize) return m_camVelocity = {}, std::nullopt;
    if (Time::UnscaledDelta() > 0) m_camVelocity = Lerp(m_camVelocity, (camera - *last) / Time::UnscaledDelta(), 0.25f);
    const float seconds = m_lodSystems.empty() ? 0 : std::min(m_lodSystems[0].system->Settings().life.high, 2.f);
    return MoveTowards({}, Vec3{m_camVelocity.x, 0, m_camVelocity.z} * seconds, m_cameraFootprintSize / 2);
}

void ParticleSystemData::UpdateFootprint() {
    const Vec3 camera = m_lodCamera->GetTransform().Position();
    const std::optional<Vec3> lead = Lead(camera);
    Bounds room = GuideBox();  // for the middle of the square
    room.half = {std::max(room.half.x - m_cameraFootprintSize / 2, 0.f), 0,
                 std::max(room.half.z - m_cameraFootprintSize / 2, 0.f)};
    const Vec3 aim = room.Nearest(camera + lead.value_or(Vec3{}));

    bool changed = false;
    for (Authored& base : m_lodSystems) {
        const Transform& place = base.system->GetTransform();
        const float share = m_cameraFootprintSize / (Largest(base.scale) * Largest(place.WorldScale()));
        if (!(share < 1)) continue;
        changed |= !Near(std::exchange(base.footprintRate, share * share), share * share);
        Birthplace& from = base.system->Settings().from;
        from.scale = base.scale * share;
        from.place = base.place + place.VectorToLocal((aim - place.Position()) * Vec3{1, 0, 1});
    }
    if (changed) SetEmission(m_lodFactor);
    if (!lead) Restart(true);
}

void ParticleSystemData::RestoreFullQuality() {
    if (!std::exchange(m_lodApplied, false)) return;
    m_lodTimer = 0, m_lodCamera = nullptr, m_lastCamPos.reset();
    for (Authored& base : m_lodSystems) {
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
    t.Field("m_color1", &ParticleSystemData::m_color1).With(Saveable{"color1"}, grey);
    t.Field("m_color2", &ParticleSystemData::m_color2).With(Saveable{"color2"}, grey);
    t.Field("m_intensity", &ParticleSystemData::m_intensity).With(Saveable{"intensity"});
    t.Field("m_sizeMultiplier", &ParticleSystemData::m_sizeMultiplier).With(Saveable{"size"});
    t.Field("m_speedMultiplier", &ParticleSystemData::m_speedMultiplier).With(Saveable{"speed"});
    t.Field("m_mainParticleSystem", &ParticleSystemData::m_mainParticleSystem);
    t.Field("m_otherParticleSystems", &ParticleSystemData::m_otherParticleSystems);
    t.Field("m_distanceLodEnabled", &ParticleSystemData::m_distanceLodEnabled);
    t.Field("m_lodFullQualityDistance", &ParticleSystemData::m_lodFullQualityDistance);
    t.Field("m_lodCullDistance", &ParticleSystemData::m_lodCullDistance);
    t.Field("m_cameraFootprintEnabled", &ParticleSystemData::m_cameraFootprintEnabled);
    t.Field("m_cameraFootprintSize", &ParticleSystemData::m_cameraFootprintSize);
    t.Field("m_lodSystems", &ParticleSystemData::m_lodSystems);
}

}  // namespace VYRGames::RuntimeEditor
