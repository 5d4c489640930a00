#include "game/online/community/views/screenshot_display.h"

#include "engine/core/lifecycle.h"
#include "engine/ui/canvas/layout.h"
#include "game/framework/ui/widgets/layouts.h"
#include "game/online/community/task_pool.h"

using namespace engine;

namespace game {
namespace {

constexpr int kLoadsAtOnce = 4;

std::shared_ptr<TaskPool> _taskPool;
const StartupHook hook{Startup::Earliest, [] { _taskPool = std::make_shared<TaskPool>(kLoadsAtOnce); }};

}  // namespace

void ScreenshotDisplay::OnAwake() {
    if (image) image->culled.Add(this, &ScreenshotDisplay::OnCullStateChanged);
}
void ScreenshotDisplay::OnStart() {
    if (source) source->onValueChangedTypeless.Add(this, &ScreenshotDisplay::OnValueChanged);
}
void ScreenshotDisplay::OnEnable() { LoadNextFrame().Forget(); }
void ScreenshotDisplay::OnDestroy() {
    CancelLoad();
    handle_.Dispose();
}

Task<> ScreenshotDisplay::LoadNextFrame() {
    co_await NextFrame(Life());
    FollowVisibility();
}

void ScreenshotDisplay::OnValueChanged(Value) {
    CancelLoad();
    FollowVisibility();
}

// This comes in the middle of the layout, which the events of a load must not change.
void ScreenshotDisplay::OnCullStateChanged(bool culled) {
    culled_ = culled;
    CanvasUtility::ExecuteOnWillRenderCanvas([self = Ref(this)] {
        if (self) self->FollowVisibility();
    });
}

void ScreenshotDisplay::FollowVisibility() {
    if (!ActiveAndEnabled()) return;
    if (state_ == State::Loading && culled_) CancelLoad();
    else if (state_ == State::Idle && !culled_) Load().Forget();
}

void ScreenshotDisplay::CancelLoad() {
    state_ = State::Idle;
    std::exchange(cancelSrc_, CancelSource()).Request();
}

Task<> ScreenshotDisplay::Load() {
    state_ = State::Loading;
    const Cancel token = cancelSrc_.Token();
    onLoading.Raise();
    try {  // this task keeps the memory of the display while the job waits
        co_await _taskPool->Enqueue([this, token] { return FetchAndShow(token); }, prioritizeLoading);
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
    // Otherwise, the state belongs to a newer load
    if (!token.Requested() && state_ == State::Loading) state_ = State::Idle;
}

Task<> ScreenshotDisplay::FetchAndShow(Cancel token) {
    if (token.Requested()) co_return;
    co_await NextFrame();
    const auto source =
        this->source && !token.Requested() ? this->source->ValueAs<std::shared_ptr<IPreviewImageSource>>() : nullptr;
    if (!source) co_return;
    const auto image = co_await source->GetImageAsync(token);
    if (token.Requested()) co_return;
    if (!image.Success()) co_return onLoadFailed.Raise();

    handle_ = image.Value();
    state_ = State::Loaded;
    Texture* const texture = handle_.Resource();
    if (this->image) {
        this->image->texture = texture;
        if (auto* fitter = this->image->Get<canvas::AspectFitter>())
            fitter->ratio = texture ? float(texture->Width()) / float(texture->Height()) : 1;
    }
    onLoaded.Raise();
}

void ScreenshotDisplay::Describe(Type<ScreenshotDisplay>& t) {
    t.Name("VYRGames.CommunityContent.ScreenshotDisplay").Base<Behaviour>();
    t.Field("m_source", &ScreenshotDisplay::source);
    t.Field("m_image", &ScreenshotDisplay::image);
    t.Field("m_prioritizeLoading", &ScreenshotDisplay::prioritizeLoading);
    t.Field("m_onLoading", &ScreenshotDisplay::onLoading);
    t.Field("m_onLoaded", &ScreenshotDisplay::onLoaded);
    t.Field("m_onLoadFailed", &ScreenshotDisplay::onLoadFailed);
}

}  // namespace game
