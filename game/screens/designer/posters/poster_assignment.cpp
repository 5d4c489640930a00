#include "game/screens/designer/posters/poster_assignment.h"

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/input/input.h"
#include "engine/physics/collider.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/event_system.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/generation/generic_images.h"
#include "game/screens/designer/posters/poster_fullscreen_viewer.h"

using namespace engine;

namespace game {

std::string PosterAssignment::DisplayTitle() const { return InCapitals(displayName_.empty() ? key_ : displayName_); }

// ---- Choosing

void PosterAssignment::Apply(const std::string& eventId, const std::string& url) {
    if (!ParseAccountAPI::User())
        return Log::Warning("[PosterAssignment '" + key_ + "'] Apply called with no logged-in user");
    PosterStore::Set(key_, eventId, url);
    LoadAndApply().Forget();
    AnyAssignmentChanged.Raise(key_, this);
}
void PosterAssignment::Clear() {
    PosterStore::Remove(key_);
    LoadAndApply().Forget();
    AnyAssignmentChanged.Raise(key_, this);
}

void PosterAssignment::ApplyOverride(std::string eventId, std::string url) {
    override_ = {.EventId = std::move(eventId), .Url = std::move(url), .UpdatedAt = {}};
    LoadAndApply().Forget();
}
void PosterAssignment::ClearOverride() {
    if (!override_.EventId.empty()) ApplyOverride({}, {});
}

Task<> PosterAssignment::ReconcileAndRehydrate(bool hasSignedIn) {
    if (!co_await PosterStore::Reconcile(hasSignedIn)) co_return;
    for (PosterAssignment* slot : Find::All<PosterAssignment>()) slot->LoadAndApply().Forget();
}

// ---- The picture

Task<> PosterAssignment::LoadAndApply() {
    load_.Request();
    load_ = CancelSource();
    const PosterStore::Record wanted = override_.EventId.empty() ? PosterStore::Of(key_) : override_;
    if (wanted.EventId.empty()) co_return Show(nullptr);
    if (texture_ && shownEventId_ == wanted.EventId) co_return;
    const Cancel token = load_.Token();
    const Ref<PosterAssignment> self = this;
    const auto loaded = co_await AIGenericClient::LoadKtx2(wanted.EventId, token, 0, wanted.Url);
    if (!loaded.Success() || !loaded.Value()) co_return;
    if (!self || token.Requested()) co_return Destroy(loaded.Value().Get());
    Show(loaded.Value().Get());
    shownEventId_ = wanted.EventId;
}

void PosterAssignment::Show(Texture* texture) {
    constexpr float kAspect = 0.8f;  // width of the poster, for each unit of its height
    Destroy(std::exchange(texture_, texture).Get());
    Transform* const quad = GetTransform().Find("quad");
    if (!quad) return;
    quad->GetObject().SetActive(texture);
    if (!texture) return;
    quad->SetLocalScale({1, kAspect * float(texture->Height()) / float(texture->Width()), 1});
    for (Renderer* renderer : quad->GetAll<Renderer>(Where::Below)) {
        Values own = renderer->Overrides();
        own.Set(Property("_MainTex"), texture);
        renderer->SetOverrides(own);
    }
}

// ---- A tap shows it large

void PosterAssignment::OnUpdate() {
    if (!texture_ || !Input::Pressed(Key::MouseLeft) || !ScreenIsFree()) return;
    const Vec2 at = Input::MousePosition();
    const Camera* const camera = Camera::Main();
    if (!camera || ui::EventSystem::IsOverAny(at)) return;
    const auto hit = Physics::Raycast(camera->RayAt(at), 100);
    if (hit && hit->collider->Get<PosterAssignment>(Where::Above) == this) PosterFullscreenViewer::Open(*texture_);
}

// ---- Signing in, and the poster's beginning and end

static Subscription login;
static const StartupHook followLogins{
    Startup::AfterFirstScene,
    [] { login = ParseAccountAPI::OnLogin.Add([] { PosterAssignment::ReconcileAndRehydrate(true).Forget(); }); }};

void PosterAssignment::OnAwake() {
    Show(nullptr);
    changed_ = AnyAssignmentChanged.Add([this](const std::string& key, const PosterAssignment* sender) {
        if (sender != this && key == key_) LoadAndApply().Forget();
    });
    LoadAndApply().Forget();
}

void PosterAssignment::OnDestroy() { Destroy(texture_.Get()); }

void PosterAssignment::Describe(Type<PosterAssignment>& t) {
    t.Name("PosterAssignment").Base<Behaviour>();
    t.Field("_key", &PosterAssignment::key_);
    t.Field("_displayName", &PosterAssignment::displayName_);
}

}  // namespace game
