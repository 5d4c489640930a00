#include "game/shell/helpers/scene_helpers.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/physics/collider.h"
#include "engine/physics/contact.h"
#include "engine/render/camera.h"
#include "engine/render/particles.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/control.h"
#include "engine/ui/sprite/label.h"
#include "game/framework/platform/platform.h"
#include "game/framework/scene/layers.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void ParticleBudget::Cap(const SceneObject& root, int maxParticlesPerSystem) {
    for (ParticleSystem* system : root.GetAll<ParticleSystem>(Where::Below, Inactive::Include))
        system->Settings().most = std::min(system->Settings().most, maxParticlesPerSystem);
}

void ParticleBudget::StopEmitting(const SceneObject& root) {
    for (ParticleSystem* system : root.GetAll<ParticleSystem>(Where::Below, Inactive::Include)) system->Stop(Living::Go);
}

void LookAtCamera::OnUpdate() {
    if (!lookOnlyOnAwake) Look();
}
void LookAtCamera::Look() {
    const Camera* const seenBy = lookAtCamera ? lookAtCamera.Get() : Camera::Main();
    if (seenBy) GetTransform().LookAt(seenBy->GetTransform().Position());
}

void MouseOverChange::OnStart() {
    if (auto* control = Get<ui::sprite::Control>())
        control->hover = [self = Ref(this)](const ui::sprite::Input& input) {
            if (self) self->Show(input.gesture == ui::sprite::Gesture::Move);
        };
}
void MouseOverChange::Show(bool over) {
    if (spriteText) spriteText->SetColour(over ? Colour{1, 0.52f, 0, 1} : Colour::White());
}

void PlatformVisibilityControl::OnAwake() {
    const bool likeSteam = Platform::IsSteam() || Platform::Current == Platform::Editor;
    if ((hideOnSteam && likeSteam) || (hideOnMobile && Platform::IsMobile())) GetObject().SetActive(false);
}

void NativeAchievementAndLeaderboardButtonHelper::OpenNativeAchievements() {
    if (GameModeMachine* machine = GameModeMachine::Instance()) machine->nativePlatform.ShowAchievements();
}
void NativeAchievementAndLeaderboardButtonHelper::OpenNativeLeaderboards() {
    if (GameModeMachine* machine = GameModeMachine::Instance()) machine->nativePlatform.ShowLeaderboards();
}

// ---- For trying things out

void MeshOn::Toggle() {
    for (MeshCollider* collider : GetAll<MeshCollider>(Where::Below)) {
        on = collider->Convex();
        collider->SetConvex(!on);
    }
}

void ImVisible::OnUpdate() {
    if (const auto* renderer = Get<Renderer>(); renderer && renderer->IsVisible()) Log::Info("I'm Visible!", this);
}

void DetectSide::OnCollisionEnter(const Collision& collision) {
    if (collision.points.empty()) return;
    const Vec3 at = GetTransform().PointToLocal(collision.points[0].point);
    Log::Info(fmt::format("({:.2f}, {:.2f}, {:.2f})", at.x, at.y, at.z), this);
}

PerformanceCam& PerformanceCam::Create(Transform& lookAt) {
    SceneObject& object = SceneObject::Create("PerfCam");
    auto& camera = object.Add<Camera>();
    camera.SetOrder(-10'000);
    camera.SetMask(Layers::Instance().gameCameras);
    auto& made = object.Add<PerformanceCam>();
    made.lookAt_ = &lookAt;
    return made;
}

void PerformanceCam::Begin() {
    deltaTimes_.clear();
    offset_ = {0, 0, -7};
    running_ = true;
    Place();
}

void PerformanceCam::OnUpdate() {
    if (!running_) return;
    Place();
    offset_ = Quat::Euler({0, 180 * Time::Delta(), 0}) * offset_;
    deltaTimes_.push_back(Time::Delta());
}

void PerformanceCam::Place() {
    if (!lookAt_) return;
    GetTransform().SetPosition(lookAt_->Position() + offset_);
    GetTransform().LookAt(lookAt_->Position());
}

std::vector<float> PerformanceCam::Finish() {
    running_ = false;
    return std::move(deltaTimes_);
}

// ---- What templates set

void LookAtCamera::Describe(Type<LookAtCamera>& t) {
    t.Name("LookAtCamera").Base<Behaviour>();
    t.Field("lookAtCamera", &LookAtCamera::lookAtCamera);
    t.Field("lookOnlyOnAwake", &LookAtCamera::lookOnlyOnAwake);
}

void MouseOverChange::Describe(Type<MouseOverChange>& t) {
    t.Name("MouseOverChange").Base<Behaviour>();
    t.Field("spriteText", &MouseOverChange::spriteText);
}

void PlatformVisibilityControl::Describe(Type<PlatformVisibilityControl>& t) {
    t.Name("PlatformVisibilityControl").Base<Behaviour>();
    t.Field("_hideOnSteam", &PlatformVisibilityControl::hideOnSteam);
    t.Field("_hideOnMobile", &PlatformVisibilityControl::hideOnMobile);
}

void NativeAchievementAndLeaderboardButtonHelper::Describe(Type<NativeAchievementAndLeaderboardButtonHelper>& t) {
    using T = NativeAchievementAndLeaderboardButtonHelper;
    t.Name("NativeAchievementAndLeaderboardButtonHelper").Base<Behaviour>();
    t.Method("OpenNativeAchievements", &T::OpenNativeAchievements);
    t.Method("OpenNativeLeaderboards", &T::OpenNativeLeaderboards);
}

void MeshOn::Describe(Type<MeshOn>& t) {
    t.Name("MeshOn").Base<Behaviour>();
    t.Method("Toggle", &MeshOn::Toggle);
}

void ImVisible::Describe(Type<ImVisible>& t) { t.Name("ImVisible").Base<Behaviour>(); }
void DetectSide::Describe(Type<DetectSide>& t) { t.Name("DetectSide").Base<Behaviour>(); }
void PerformanceCam::Describe(Type<PerformanceCam>& t) { t.Name("PerformanceCam").Base<Behaviour>(); }

}  // namespace game
