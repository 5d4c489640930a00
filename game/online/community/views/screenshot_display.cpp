#include "game/online/community/views/screenshot_display.h"

#include "engine/core/lifecycle.h"
#include "engine/ui/canvas/layout.h"
#include "game/framework/ui/widgets/layouts.h"
#include "game/online/community/task_pool.h"

using namespace engine;

namespace VYRGames::CommunityContent {
namespace {

constexpr int kLoadsAtOnce = 4;

std::shared_ptr<TaskPool> _taskPool;
const StartupHook hook{Startup::Earliest, [] { _taskPool = std::make_shared<TaskPool>(kLoadsAtOnce); }};

}  // namespace

void ScreenshotDisplay::OnAwake() {
    if (m_image) m_image->culled.Add(this, &ScreenshotDisplay::OnCullStateChanged);
}
void ScreenshotDisplay::OnStart() {
    if (m_source) m_source->m_onValueChangedTypeless.Add(this, &ScreenshotDisplay::OnValueChanged);
}
void ScreenshotDisplay::OnEnable() { LoadNextFrame().Forget(); }
void ScreenshotDisplay::OnDestroy() {
    CancelLoad();
    m_handle.Dispose();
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
    m_culled = culled;
    CanvasUtility::ExecuteOnWillRenderCanvas([self = Ref(this)] {
        if (self) self->FollowVisibility();
    });
}

void ScreenshotDisplay::FollowVisibility() {
    if (!ActiveAndEnabled()) return;
    if (m_state == State::Loading && m_culled) CancelLoad();
    else if (m_state == State::Idle && !m_culled) Load().Forget();
}

void ScreenshotDisplay::CancelLoad() {
    m_state = State::Idle;
    std::exchange(m_cancelSrc, CancelSource()).Request();
}

Task<> ScreenshotDisplay::Load() {
    m_state = State::Loading;
    const Cancel token = m_cancelSrc.Token();
    m_onLoading.Raise();
    try {  // this task keeps the memory of the display while the job waits
        co_await _taskPool->Enqueue([this, token] { return FetchAndShow(token); }, m_prioritizeLoading);
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
    }
    if (!token.Requested() && m_state == State::Loading) m_state = State::Idle;  // else the state is that of a later load
}

Task<> ScreenshotDisplay::FetchAndShow(Cancel token) {
    if (token.Requested()) co_return;
    co_await NextFrame();
    const auto source = m_source && !token.Requested() ? m_source->ValueAs<std::shared_ptr<IPreviewImageSource>>() : nullptr;
    if (!source) co_return;
    const auto image = co_await source->GetImageAsync(token);
    if (token.Requested()) co_return;
    if (!image.Success()) co_return m_onLoadFailed.Raise();

    m_handle = image.Value();
    m_state = State::Loaded;
    Texture* const texture = m_handle.Resource();
    if (m_image) {
        m_image->texture = texture;
        if (auto* fitter = m_image->Get<canvas::AspectFitter>())
            fitter->ratio = texture ? float(texture->Width()) / float(texture->Height()) : 1;
    }
    m_onLoaded.Raise();
}

void ScreenshotDisplay::Describe(Type<ScreenshotDisplay>& t) {
    t.Name("VYRGames.CommunityContent.ScreenshotDisplay").Base<Behaviour>();
    t.Field("m_source", &ScreenshotDisplay::m_source);
    t.Field("m_image", &ScreenshotDisplay::m_image);
    t.Field("m_prioritizeLoading", &ScreenshotDisplay::m_prioritizeLoading);
    t.Field("m_onLoading", &ScreenshotDisplay::m_onLoading);
    t.Field("m_onLoaded", &ScreenshotDisplay::m_onLoaded);
    t.Field("m_onLoadFailed", &ScreenshotDisplay::m_onLoadFailed);
}

}  // namespace VYRGames::CommunityContent
