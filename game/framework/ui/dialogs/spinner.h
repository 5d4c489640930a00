#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"

namespace game {

class PopupDialog;
struct Popup;

enum class SpinnerDialogOpacityOption { SemiTransparent, Opaque, Invisible };

struct SpinnerOptions {
    SpinnerDialogOpacityOption opacity = SpinnerDialogOpacityOption::SemiTransparent;
    double minimumDisplayTime = 0;  // seconds
    int canvasSortingOrder = 0;     // 0: above all that is on the screen
};

// A popup that somebody holds. Any thread may use it at any time, also before there is anything to see.
class IPopupDialog {
public:
    virtual ~IPopupDialog() = default;
    virtual void SetMessage(const LanguageKey&) = 0;
    virtual void SetActive(bool) = 0;
    virtual void OnUIDestroyed(std::function<void()>) = 0;  // on the main thread; at once if it is gone
    virtual void Dispose() = 0;
};

// Remembers what its holders want, and shows it as soon as the main thread can.
class ThreadsafeSpinner final : public IPopupDialog, public std::enable_shared_from_this<ThreadsafeSpinner> {
public:
    struct Cancelling {
        std::function<void()> onCancel;
        LanguageKey key;
    };

    static std::shared_ptr<ThreadsafeSpinner> Inert();  // shows nothing, and is disposed
    static std::shared_ptr<ThreadsafeSpinner> Create(LanguageKey message, SpinnerOptions, Cancelling = {});
    void EndWith(engine::Awaited task);  // however it ends

    void SetMessage(const LanguageKey&) override;
    void SetActive(bool) override;
    void OnUIDestroyed(std::function<void()>) override;
    void Dispose() override;  // after the minimum time

private:
    void SetUp(const Cancelling&);
    void Replay();
    void MarkDisposed();
    void End();       // the popup goes
    void RunEnded();  // it is gone
    engine::Task<> EndLater(double seconds);
    engine::Task<> EndAfter(engine::Awaited task);
    void OnMain(void (ThreadsafeSpinner::*)());

    std::mutex m_gate;  // for all that follows, but m_spinner, which belongs to the main thread
    LanguageKey m_message;
    SpinnerOptions m_options;
    double m_displayTime = 0;
    bool m_disposed = false, m_hidden = false;
    std::vector<std::function<void()>> m_onUiDestroy;

    engine::Ref<PopupDialog> m_spinner;
};

}  // namespace game
