#include "game/framework/rendering/projected_shadow.h"

#include <algorithm>
#include <vector>

#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/render/camera.h"
#include "engine/render/frame.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/projector.h"
#include "engine/render/render_texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/rendering/shader_utils.h"

using namespace engine;

namespace game {
namespace {

constexpr float kDepth = 50;       // metres, of the box that the shadow falls through
constexpr float kPadding = 0.02f;  // share of the texture that stays empty on each side: clamping repeats its edge
constexpr float kNear = 0.3f;

std::vector<const ProjectedShadow*> all;  // kept in a list, since each truck looks for its shadow in each frame

const Property kTexture{"_ShadowTex"}, kBlur{"_BlurAmount"}, kDirection{"_ProjectorDir"};

Shader& LoadShader(const std::string& name) { return ShaderUtils::FindShader("Hidden/VYR Games/Shadow/Projected/" + name); }

Format SmallestFormat() {
    for (const Format format : {Format::R8, Format::RGB565})
        if (RenderTexture::Supports(format)) return format;
    return Format::Colour;
}

Task<> DestroyNextFrame(Ref<RenderTexture> texture) {
    co_await NextFrame();
    Destroy(texture.Get());
}

}  // namespace

bool ProjectedShadow::Settings::operator==(const Settings& other) const {
    return resolution == other.resolution && mode == other.mode && Near(distance, other.distance) &&
           ignoreMask == other.ignoreMask && cullingMask == other.cullingMask;
}

// ---- Making and finding

ProjectedShadow& ProjectedShadow::Create(Transform* target, Transform* light, const Settings& settings,
                                         bool keepAcrossSceneLoads, bool destroyExisting) {
    if (destroyExisting) RemoveAll();
    SceneObject& object = SceneObject::Create("ProjectedShadow");
    auto& shadow = object.Add<ProjectedShadow>();
    shadow.targetTransform_ = target;
    shadow.lightTransform_ = light;
    shadow.settings = settings;
    if (keepAcrossSceneLoads) object.KeepAcrossLoads();
    return shadow;
}

ProjectedShadow& ProjectedShadow::CreateOrRetarget(Transform* target, Transform* light, const Settings& settings,
                                                   bool keepAcrossSceneLoads) {
    auto* const existing = Find::First<ProjectedShadow>();
    if (!existing || existing->settings != settings) return Create(target, light, settings, keepAcrossSceneLoads);
    existing->SetTarget(target);
    existing->SetLightTransform(light);
    return *existing;
}

void ProjectedShadow::RemoveAll() {
    for (ProjectedShadow* shadow : Find::All<ProjectedShadow>()) Destroy(&shadow->GetObject());
}

bool ProjectedShadow::LiesUnder(const Transform& target) {
    return std::ranges::any_of(all, [&](const ProjectedShadow* shadow) {
        return shadow->GetObject().ActiveInHierarchy() && shadow->Target() == &target && shadow->settings.cullingMask;
    });
}

// ---- Start and end

void ProjectedShadow::OnAwake() {
    all.push_back(this);
    auto& camera = GetObject().Add<Camera>();
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground({0, 0, 0, 0});
    camera.SetNear(kNear);
    camera.SetFar(kDepth);
    camera.SetPart({kPadding, kPadding, 1 - 2 * kPadding, 1 - 2 * kPadding});
    camera.SetOrder(-100);                                       // before the cameras that show the shadow
    camera.SetReplacement(&LoadShader("Render"), "RenderType");  // only what is opaque: smoke would throw squares
    camera.SetEnabled(false);                                    // switched off until there is a texture
    projectorCamera_ = &camera;

    projectorMaterial_ = &Material::Create(LoadShader("Projector"));
    auto& thrower = GetObject().Add<Projector>();
    thrower.near = kNear;
    thrower.far = kDepth;
    thrower.thrown = projectorMaterial_;
    projector_ = &thrower;
}

void ProjectedShadow::OnStart() {
    SetLightTransform(lightTransform_ ? lightTransform_.Get() : &GetTransform());
    ApplyChanges();
}

void ProjectedShadow::OnLateUpdate() {
    projector_->SetEnabled(bool(targetTransform_));  // the last picture of a truck that is gone would lie there for ever
    projectorCamera_->SetEnabled(targetTransform_ && IsDue());
    Align();
}

// The picture follows the truck, so it only gets old when the truck turns or something on it moves.
bool ProjectedShadow::IsDue() {
    constexpr float kTurn = 1.5f;  // degrees
    // How old a picture gets, in seconds: kRest if the truck hardly turns, and kLeastRest in any case if there is no
    // graphics card.
    constexpr double kRest = 0.15, kLeastRest = 0.02;
    if (Graphics::InUse().sunMap == SunMap::All || Unwatched::SkipsScreen()) return false;
    const Quat turn = targetTransform_->Rotation();
    const double age = drawnAt_ >= 0 && Time::Now() >= drawnAt_ ? Time::Now() - drawnAt_ : kInfinity;
    // A picture costs a processor 3 ms: while the truck tumbles, every second frame at 60 a second has a new one.
    if (Graphics::Facts().software && age < kLeastRest) return false;
    if (age < kRest && Angle(turn, drawnTurn_) < kTurn) return false;
    drawnTurn_ = turn;
    drawnAt_ = Time::Now();
    return true;
}

void ProjectedShadow::OnDestroy() {
    std::erase(all, this);
    if (projectorCamera_) projectorCamera_->SetTarget(nullptr), projectorCamera_->SetEnabled(false);
    if (shadowTexture_) DestroyNextFrame(shadowTexture_).Forget();
    Destroy(projectorMaterial_.Get());
}

// ---- Where the shadow lies

void ProjectedShadow::SetTarget(Transform* target) {
    if (targetTransform_.Get() != target) drawnAt_ = -1;
    targetTransform_ = target;
    Align();
}

void ProjectedShadow::SetLightTransform(Transform* light) {
    if (!light) return;
    lightTransform_ = light;

    // A low sun would throw the shadow out of its texture, so the light is kept steep.
    const float lean = settings.mode == ProjectedShadowMode::Simple ? 15 : 45;
    const Vec3 angles = light->EulerAngles();
    const Vec3 forward = light->Forward();
    projectorMaterial_->Set(kDirection, Vec4{forward.x, forward.y, forward.z, 0});
    GetTransform().SetEulerAngles(
        {std::clamp(angles.x, 90 - lean, 90 + lean), angles.y, std::clamp(angles.z, 90 - lean, 90 + lean)});
    lightOffset_ = GetTransform().Forward() * (kDepth * -0.25f);
    Align();
}

void ProjectedShadow::Align() {
    if (targetTransform_ && lightTransform_) GetTransform().SetPosition(targetTransform_->Position() + lightOffset_);
}

// ---- The picture of the shadow

void ProjectedShadow::ApplyChanges() {
    drawnAt_ = -1;
    RebuildShadowTexture();
    RebuildShaders();
    Align();
}

Smooth ProjectedShadow::GetFilterMode() const {
    return settings.mode == ProjectedShadowMode::Simple ? Smooth::Pixels : Smooth::None;
}

void ProjectedShadow::RebuildShadowTexture() {
    if (!shadowTexture_ || shadowTexture_->Width() != settings.resolution) {
        Destroy(shadowTexture_.Get());
        shadowTexture_ = &RenderTexture::Create(
            "ProjectorShadowTexture",
            {.width = settings.resolution, .height = settings.resolution, .format = SmallestFormat()});
        shadowTexture_->SetWrapping(Wrap::Clamp);
        projectorCamera_->SetTarget(shadowTexture_.Get());
    }
    shadowTexture_->SetSmoothing(GetFilterMode());
    SetLightTransform(lightTransform_.Get());
    const DrawInto into(shadowTexture_.Get());
    Graphics::Clear(Colour{0, 0, 0, 0});
}

void ProjectedShadow::RebuildShaders() {
    ShaderUtils::SetGlobalKeywordFromEnum(RecordOf<ProjectedShadowMode>(), int64_t(settings.mode), "PROJECTED_SHADOW_");
    projectorMaterial_->Set(kTexture, shadowTexture_.Get());
    projectorMaterial_->Set(kBlur, 0.002f / settings.distance);
    projector_->halfHeight = settings.distance;
    projector_->ignored = settings.ignoreMask;
    projector_->sunLayers = settings.cullingMask;
    projectorCamera_->SetHalfHeight(settings.distance * (1 - 2 * kPadding));
    projectorCamera_->SetMask(settings.cullingMask);
}

void Describe(Type<ProjectedShadowMode>& t) {
    t.Name("VYRFramework.ProjectedShadowMode").Flags();
    t.Value("Simple", ProjectedShadowMode::Simple)
        .Value("Hard", ProjectedShadowMode::Hard)
        .Value("Aliased", ProjectedShadowMode::Aliased)
        .Value("Soft", ProjectedShadowMode::Soft);
}

void ProjectedShadow::Describe(Type<ProjectedShadow>& t) { t.Name("VYRFramework.ProjectedShadow").Base<Behaviour>(); }

}  // namespace game
