#include "game/framework/ui/dialogs/spinner.h"

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game {

static Colour BackgroundOf(SpinnerDialogOpacityOption opacity) {
    constexpr float kAlpha[] = {0.5f, 1, 0};
    return Colour::Black().WithAlpha(kAlpha[int(opacity)]);
}

// ---- Making one

std::shared_ptr<ThreadsafeSpinner> ThreadsafeSpinner::Inert() {
    auto spinner = std::make_shared<ThreadsafeSpinner>();
    spinner->m_disposed = true;
    return spinner;
}

std::shared_ptr<ThreadsafeSpinner> ThreadsafeSpinner::Create(LanguageKey message, SpinnerOptions options,
                                                             Cancelling cancelling) {
    auto spinner = std::make_shared<ThreadsafeSpinner>();
    spinner->m_cancelling = std::move(cancelling);
    spinner->Start(std::move(message), options);
    return spinner;
}
std::shared_ptr<ThreadsafeSpinner> ThreadsafeSpinner::Create(LanguageKey message, SpinnerOptions options, Awaited lifetime) {
    auto spinner = std::make_shared<ThreadsafeSpinner>();
    spinner->m_lifetime = std::move(lifetime);
    spinner->Start(std::move(message), options);
    return spinner;
}
void ThreadsafeSpinner::Start(LanguageKey message, SpinnerOptions options) {
    m_message = std::move(message);
    m_options = options;
    m_displayTime = Time::Real();
    OnMain(&ThreadsafeSpinner::SetUp);
}

PopupDialogBase* ThreadsafeSpinner::Build(const LanguageKey& message) {
    const auto finish = [this](auto& builder, bool isColoured) {
        if (isColoured) builder.WithBackgroundColor(BackgroundOf(m_options.opacity));
        if (m_options.canvasSortingOrder > 0) builder.WithCanvasSortingOrder(m_options.canvasSortingOrder);
        return builder.WithKeepAcrossSceneLoads().Build();
    };
    if (!m_cancelling.onCancel)
        return finish(DisplayOnlyPopupDialogBuilder::Create(message)
                          .WithAssetKey(DialogsCfg::SpinnerDialogAsset())
                          .WithLifetime(std::exchange(m_lifetime, std::nullopt)),
                      true);
    return finish(InfoDialogBuilder::Create(message)
                      .WithAssetKey(DialogsCfg::CancelableSpinnerDialogAsset())
                      .WithDismissKey(Or(m_cancelling.key, CommonKeys::Cancel))
                      .WithDismissCallback(std::exchange(m_cancelling.onCancel, nullptr)),
                  m_options.opacity == SpinnerDialogOpacityOption::Opaque);
}

void ThreadsafeSpinner::SetUp() try {
    if (!Lifecycle::Playing()) return End();
    LanguageKey message;
    {
        const std::scoped_lock lock(m_gate);
        if (m_disposed) return;
        message = m_message;
    }
    Log::Info("Displaying spinner UI. Message: " + DialogUtil::DebugText(message));
    m_spinner = Build(message);
    if (!m_spinner) return RunEnded();
    m_spinner->OnDialogClosed([self = shared_from_this()] { self->RunEnded(); });
    Replay();
} catch (...) {  // whoever waits for its end must not wait for ever
    Log::Exception(std::current_exception());
    RunEnded();
}

// ---- What the holders want

void ThreadsafeSpinner::OnMain(void (ThreadsafeSpinner::*call)()) {
    if (Main::Here()) (this->*call)();
    else Main::Post([self = shared_from_this(), call] { ((*self).*call)(); });
}

void ThreadsafeSpinner::SetMessage(const LanguageKey& message) {
    {
        const std::scoped_lock lock(m_gate);
        if (m_message == message) return;
        m_message = message;
    }
    OnMain(&ThreadsafeSpinner::Replay);
}
void ThreadsafeSpinner::SetActive(bool active) {
    {
        const std::scoped_lock lock(m_gate);
        if (m_hidden == !active) return;
        m_hidden = !active;
    }
    OnMain(&ThreadsafeSpinner::Replay);
}
void ThreadsafeSpinner::Replay() {
    if (!m_spinner) return;
    LanguageKey message;
    bool isHidden;
    {
        const std::scoped_lock lock(m_gate);
        message = m_message;
        isHidden = m_hidden;
    }
    m_spinner->SetMessage(message);
    m_spinner->SetActive(!isHidden);
}

void ThreadsafeSpinner::OnUIDestroyed(std::function<void()> call) {
    if (!call) return;
    {
        const std::scoped_lock lock(m_gate);
        if (!m_disposed) return m_onUiDestroy.push_back(std::move(call));
    }
    if (Main::Here()) call();
    else Main::Post(std::move(call));
}

// ---- The end

void ThreadsafeSpinner::MarkDisposed() {
    const std::scoped_lock lock(m_gate);
    m_disposed = true;
}
void ThreadsafeSpinner::Dispose() {
    const double left = m_options.minimumDisplayTime - (Time::Real() - m_displayTime);
    if (left <= 0) {
        MarkDisposed();  // what is not there yet never comes
        return OnMain(&ThreadsafeSpinner::End);
    }
    if (Main::Here()) EndLater(left).Forget();
    else Main::Post([self = shared_from_this(), left] { self->EndLater(left).Forget(); });
}
Task<> ThreadsafeSpinner::EndLater(double seconds) {
    co_await GameSeconds(seconds);
    End();
}

void ThreadsafeSpinner::End() {
    MarkDisposed();
    if (m_spinner) m_spinner->CloseDialog();  // and that tells those who wait
    else RunEnded();
}
void ThreadsafeSpinner::RunEnded() {
    std::vector<std::function<void()>> waiting;
    {
        const std::scoped_lock lock(m_gate);
        m_disposed = true;
        waiting.swap(m_onUiDestroy);
    }
    for (const auto& call : waiting) call();
}

// ---- As the game asks for them

using Spinner = DialogUtil::Spinner;

Spinner DialogUtil::ShowSpinner(LanguageKey message, SpinnerOptions options) {
    return ThreadsafeSpinner::Create(std::move(message), options);
}
Spinner DialogUtil::ShowCancelableSpinner(LanguageKey message, Action onCancel, LanguageKey cancelKey,
                                          SpinnerOptions options) {
    return ThreadsafeSpinner::Create(std::move(message), options,
                                     ThreadsafeSpinner::Cancelling{std::move(onCancel), std::move(cancelKey)});
}
Spinner DialogUtil::SpinnerForTask(LanguageKey message, std::optional<Awaited> task, SpinnerOptions options) {
    if (!task) return ThreadsafeSpinner::Inert();
    return ThreadsafeSpinner::Create(std::move(message), options, std::move(*task));
}
Task<Spinner> DialogUtil::ShowSpinnerAsync(LanguageKey message, SpinnerOptions options) {
    const Spinner spinner = ShowSpinner(std::move(message), options);
    co_await NextFrame();
    co_return spinner;
}
Task<Spinner> DialogUtil::ShowCancelableSpinnerAsync(LanguageKey message, Action onCancel, LanguageKey cancelKey,
                                                     SpinnerOptions options) {
    const Spinner spinner = ShowCancelableSpinner(std::move(message), std::move(onCancel), std::move(cancelKey), options);
    co_await NextFrame();
    co_return spinner;
}
Task<Spinner> DialogUtil::SpinnerForTaskAsync(LanguageKey message, std::optional<Awaited> task, SpinnerOptions options) {
    const Spinner spinner = SpinnerForTask(std::move(message), std::move(task), options);
    co_await NextFrame();
    co_return spinner;
}

}  // namespace game
