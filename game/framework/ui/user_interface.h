#pragma once

#include <functional>
#include <mutex>
#include <vector>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/find.h"
#include "game/framework/assets/assets_api.h"
#include "game/framework/localization/localizer.h"
#include "game/framework/ui/canvas_names.h"

namespace game {

// Something on the screen that other code controls. Any thread may use it.
class IUserInterface {
public:
    virtual ~IUserInterface() = default;
    virtual void SetActive(bool) = 0;
    virtual void OnUIDestroyed(std::function<void()>) = 0;  // on the main thread; at once if it is gone
    virtual void Dispose() = 0;
};

// Functions to call when something ends. Any thread may add one; after the end, it is called at once.
class Farewell {
public:
    void Add(std::function<void()>);
    void Raise();  // calls the functions, on the main thread

private:
    std::mutex gate_;
    std::vector<std::function<void()>> waiting_;
    bool over_ = false;
};

// The base of screens that are canvases. Whoever overrides one of the events calls that of the base too.
class UI : public engine::Behaviour, public IUserInterface {
public:
    bool logEventScreenViewOnEnable = true;

    // Hears of every screen that Create makes, and of every popup.
    static inline constinit engine::Event<engine::Behaviour&> onCreateUiHook;

    template <class T> static T* Create(const AssetKey& key) {  // nullptr: there is no such template
        return Created(AssetsAPI::Instantiate<T>(key));
    }
    template <class T> static engine::Task<engine::Ref<T>> CreateAsync(AssetKey key) {
        const engine::Ref<T> screen = co_await AssetsAPI::InstantiateAsync<T>(std::move(key));
        co_return Created(screen.Get());
    }
    template <class T> static T* TryGet() { return engine::Find::First<T>(); }  // an active one; nullptr: none

    // A hidden screen takes no pointers from that moment on, but is drawn until the end of the frame. So hiding and showing
    // it in one frame doesn't make it blink.
    void SetActive(bool) final;
    virtual bool IsActive() const;
    void SetRaycasterActive(bool);
    canvas::Canvas* Canvas() const;  // the canvas on this object or above it; nullptr: none

    void Destroy();
    void Dispose() override { Destroy(); }
    void OnUIDestroyed(std::function<void()> call) final { destroyed_.Add(std::move(call)); }

    void OnAwake() override;
    void OnEnable() override;
    void OnLateUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<UI>&);

protected:
    virtual void OnCreate() {}  // not called for screens that are part of a scene
    virtual void OnSetActive(bool) {}

    // Each screen has a localizer of its own, so that labels elsewhere stay localized when it closes
    ILocalizer& Localizer() { return localizer_; }
    void LocalizeOnMainThread(engine::Ref<canvas::Label>, LanguageKey key, LanguageKey fallback = {});
    void LocalizeFirstOnMainThread(engine::Ref<engine::Component> above, LanguageKey key, LanguageKey fallback = {});
    void AffixToContainer(canvas::RectTransform* container);

private:
    template <class T> static T* Created(T* screen) {
        if (!screen) return nullptr;
        static_cast<UI*>(screen)->OnCreate();
        onCreateUiHook.Raise(*screen);
        return screen;
    }
    void RefreshRaycaster();
    void Bind(canvas::Label*, const LanguageKey& key, const LanguageKey& fallback);

    game::Localizer localizer_;
    engine::Ref<canvas::Canvas> canvas_;
    Farewell destroyed_;
    bool flaggedForDisable_ = false, disallowRaycasterInput_ = false;
};

}  // namespace game
