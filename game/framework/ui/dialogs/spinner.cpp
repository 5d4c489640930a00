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

// ---- Making a spinner

std::shared_ptr<ThreadsafeSpinner> ThreadsafeSpinner::Inert() {
    auto spinner = std::make_shared<ThreadsafeSpinner>();
    spinner->disposed_ = true;
    return spinner;
}

std::shared_ptr<ThreadsafeSpinner> ThreadsafeSpinner::Create(LanguageKey message, SpinnerOptions options,
                                                             Cancelling cancelling) {
    auto spinner = std::make_shared<ThreadsafeSpinner>();
    spinner->cancelling_ = std::move(cancelling);
    spinner->Start(std::move(message), options);
    return spinner;
}
std::shared_ptr<ThreadsafeSpinner> ThreadsafeSpinner::Create(LanguageKey message, SpinnerOptions options, Awaited lifetime) {
    auto spinner = std::make_shared<ThreadsafeSpinner>();
    spinner->lifetime_ = std::move(lifetime);
    spinner->Start(std::move(message), options);
    return spinner;
}
void ThreadsafeSpinner::Start(LanguageKey message, SpinnerOptions options) {
    message_ = std::move(message);
    options_ = options;
    displayTime_ = Time::Real();
    OnMain(&ThreadsafeSpinner::SetUp);
}

PopupDialog* ThreadsafeSpinner::Build(const LanguageKey& message) {
    const auto finish = [this](auto& builder, bool isColoured) {
        if (isColoured) builder.WithBackgroundColor(BackgroundOf(options_.opacity));
        if (options_.canvasSortingOrder > 0) builder.WithCanvasSortingOrder(options_.canvasSortingOrder);
        return builder.WithKeepAcrossSceneLoads().Build();
    };
    if (!cancelling_.onCancel)
        return finish(DisplayOnlyPopupDialogBuilder::Create(message)
                          .WithWheel()
                          .WithAssetKey(DialogsCfg::SpinnerDialogAsset())
                          .WithLifetime(std::exchange(lifetime_, std::nullopt)),
                      true);
    return finish(InfoDialogBuilder::Create(message)
                      .WithWheel()
                      .WithAssetKey(DialogsCfg::CancelableSpinnerDialogAsset())
                      .WithDismissKey(Or(cancelling_.key, CommonKeys::Cancel))
                      .WithDismissCallback(std::exchange(cancelling_.onCancel, nullptr)),
                  options_.opacity == SpinnerDialogOpacityOption::Opaque);
}

void ThreadsafeSpinner::SetUp() try {
    if (!Lifecycle::Playing()) return End();
    LanguageKey message;
    {
        const std::scoped_lock lock(gate_);
        if (disposed_) return;
        message = message_;
    }
    Log::Info("Displaying spinner UI. Message: " + DialogUtil::DebugText(message));
    spinner_ = Build(message);
    if (!spinner_) return RunEnded();
    spinner_->OnDialogClosed([self = shared_from_this()] { self->RunEnded(); });
    Replay();
} catch (...) {  // code that waits for the spinner's end must not wait for ever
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
        const std::scoped_lock lock(gate_);
        if (message_ == message) return;
        message_ = message;
    }
    OnMain(&ThreadsafeSpinner::Replay);
}
void ThreadsafeSpinner::SetActive(bool active) {
    {
        const std::scoped_lock lock(gate_);
        if (hidden_ == !active) return;
        hidden_ = !active;
    }
    OnMain(&ThreadsafeSpinner::Replay);
}
void ThreadsafeSpinner::Replay() {
    if (!spinner_) return;
    LanguageKey message;
    bool isHidden;
    {
        const std::scoped_lock lock(gate_);
        message = message_;
        isHidden = hidden_;
    }
    spinner_->SetMessage(message);
    spinner_->SetActive(!isHidden);
}

void ThreadsafeSpinner::OnUIDestroyed(std::function<void()> call) {
    if (!call) return;
    {
        const std::scoped_lock lock(gate_);
        if (!disposed_) return onUiDestroy_.push_back(std::move(call));
    }
    if (Main::Here()) call();
    else Main::Post(std::move(call));
}

// ---- Closing the spinner

void ThreadsafeSpinner::MarkDisposed() {
    const std::scoped_lock lock(gate_);
    disposed_ = true;
}
void ThreadsafeSpinner::Dispose() {
    const double left = options_.minimumDisplayTime - (Time::Real() - displayTime_);
    if (left <= 0) {
        MarkDisposed();  // a spinner that hasn't appeared yet never will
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
    if (spinner_) spinner_->CloseDialog();  // closing it informs everybody who waits
    else RunEnded();
}
void ThreadsafeSpinner::RunEnded() {
    std::vector<std::function<void()>> waiting;
    {
        const std::scoped_lock lock(gate_);
        disposed_ = true;
        waiting.swap(onUiDestroy_);
    }
    for (const auto& call : waiting) call();
}

// ---- Functions that show spinners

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
