#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/task.h"
#include "game/framework/ui/dialogs/popup_dialog.h"

namespace game {

enum class SpinnerDialogOpacityOption { SemiTransparent, Opaque, Invisible };

struct SpinnerOptions {
    SpinnerDialogOpacityOption opacity = SpinnerDialogOpacityOption::SemiTransparent;
    double minimumDisplayTime = 0;  // seconds
    int canvasSortingOrder = 0;     // 0: above all that is on the screen
};

// A spinner that any thread may control. It remembers what its holders want, and shows that as soon as the main thread can.
class ThreadsafeSpinner final : public IPopupDialog, public std::enable_shared_from_this<ThreadsafeSpinner> {
public:
    struct Cancelling {
        std::function<void()> onCancel;
        LanguageKey key;
    };

    static std::shared_ptr<ThreadsafeSpinner> Inert();  // a spinner that never shows anything
    static std::shared_ptr<ThreadsafeSpinner> Create(LanguageKey message, SpinnerOptions, Cancelling = {});
    static std::shared_ptr<ThreadsafeSpinner> Create(LanguageKey message, SpinnerOptions, engine::Awaited lifetime);

    void SetMessage(const LanguageKey&) override;
    void SetActive(bool) override;
    void OnUIDestroyed(std::function<void()>) override;
    void Dispose() override;  // closes the spinner once its minimum time is over

private:
    void Start(LanguageKey message, SpinnerOptions);
    void SetUp();
    PopupDialog* Build(const LanguageKey& message);
    void Replay();
    void MarkDisposed();
    void End();       // closes the popup
    void RunEnded();  // tells all who wait that the spinner is gone
    engine::Task<> EndLater(double seconds);
    void OnMain(void (ThreadsafeSpinner::*)());

    std::mutex gate_;  // protects all members below, except the last group, which only the main thread uses
    LanguageKey message_;
    SpinnerOptions options_;
    double displayTime_ = 0;
    bool disposed_ = false, hidden_ = false;
    std::vector<std::function<void()>> onUiDestroy_;

    Cancelling cancelling_;
    std::optional<engine::Awaited> lifetime_;
    engine::Ref<PopupDialog> spinner_;
};

}  // namespace game
