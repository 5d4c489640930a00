#include "game/screens/designer/generation_wait.h"

#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/generation/generic_client.h"
#include "game/online/generation/livery_client.h"

using namespace engine;

namespace game {

LanguageKey CountdownText(int totalSeconds, int elapsedSeconds) {
    static const LanguageKey kOverrun[] = {
        {"Putting on the finishing touches", "Putting on the finishing touches"},
        {"Almost there", "Almost there"},
        {"AI is taking a little extra time", "AI is taking a little extra time"},
        {"Polishing the result", "Polishing the result"},
        {"Rendering the final image", "Rendering the final image"},
        {"Hang tight, nearly done", "Hang tight, nearly done"},
    };
    const int remaining = totalSeconds - elapsedSeconds;
    if (remaining >= 1) return LanguageKey("livery_generating_countdown", "Generating... {0}s").With(remaining);
    const int over = -remaining;
    return LanguageKey("livery_overrun_countdown", "{0}{1} +{2}s")
        .With(kOverrun[over / 4 % 6], std::string(std::size_t(over % 3 + 1), '.'), over);
}

struct GenerationWait::State : std::enable_shared_from_this<State> {
    CancelSource source;
    std::function<void()> skipped;
    DialogUtil::Spinner spinner;  // null while the player is asked whether they really want to go
    Ref<PopupDialog> question;
    Subscription estimates[2];
    int total = 0;  // seconds; 0: the backend has not told yet
    double start = 0;

    void Open();
    void AskToSkip();
    void Estimated(int seconds);
    static Task<> Count(std::shared_ptr<State>);
};

GenerationWait::GenerationWait(std::function<void()> skipped) : state_(std::make_shared<State>()) {
    state_->skipped = std::move(skipped);
    const auto listen = [weak = std::weak_ptr(state_)](int seconds) {
        if (const auto state = weak.lock()) state->Estimated(seconds);
    };
    state_->estimates[0] = ZOZizizaClient::OnEstimateReceived.Add(listen);
    state_->estimates[1] = AIGenericClient::OnEstimateReceived.Add(listen);
    state_->Open();
}

GenerationWait::~GenerationWait() {
    state_->source.Request();
    if (state_->spinner) state_->spinner->Dispose();
    if (state_->question) state_->question->Close();
    for (Subscription& each : state_->estimates) each.End();
}

const Cancel& GenerationWait::Token() const { return state_->source.Token(); }

void GenerationWait::State::Open() {
    spinner = DialogUtil::ShowCancelableSpinner({"livery_preparing", "Preparing..."},
                                                [weak = weak_from_this()] {
                                                    if (const auto state = weak.lock()) state->AskToSkip();
                                                },
                                                {"SKIP WAITING…", "SKIP WAITING…"});
    if (total > 0) spinner->SetMessage(CountdownText(total, int(Time::Real() - start)));
}

// The countdown goes on while the question is open.
void GenerationWait::State::AskToSkip() {
    spinner = nullptr;
    question = ConfirmDialogBuilder::Create({"livery_skip_wait_history",
                                             "It will be finished without you. You find all that was generated or edited in "
                                             "LIVERIES and COLLECTION."})
                   .WithDenyKey({"Keep waiting", "Keep waiting"})
                   .WithConfirmKey({"livery_skip_anyway", "Skip anyway..."})
                   .WithDenyCallback([weak = weak_from_this()] {
                       if (const auto state = weak.lock(); state && !state->source.Token().Requested()) state->Open();
                   })
                   .WithConfirmCallback([weak = weak_from_this()] {
                       const auto state = weak.lock();
                       if (!state || state->source.Token().Requested()) return;
                       state->source.Request();
                       if (state->skipped) state->skipped();
                   })
                   .Build();
}

void GenerationWait::State::Estimated(int seconds) {
    constexpr int EstimatePaddingSeconds = 10;
    if (total > 0) return;  // only the first estimate counts
    total = seconds + EstimatePaddingSeconds;
    start = Time::Real();
    Count(shared_from_this()).Forget();
}

Task<> GenerationWait::State::Count(std::shared_ptr<State> state) {
    const Cancel over = state->source.Token();
    while (!over.Requested()) {
        if (state->spinner) state->spinner->SetMessage(CountdownText(state->total, int(Time::Real() - state->start)));
        if (co_await Quiet(RealSeconds(1, over))) co_return;
    }
}

}  // namespace game
