#pragma once

#include <concepts>
#include <memory>

#include "game/framework/ui/animator_switch_off.h"
#include "game/framework/ui/user_interface.h"

namespace game {

// The part of ScreenMenu<T> that is the same for all screens.
class ScreenOwner {
public:
    ScreenOwner(const ScreenOwner&) = delete;
    virtual ~ScreenOwner();  // also destroys the screen

    virtual bool IsDestroyed() const { return destroyed_ || !ui_; }
    explicit operator bool() const { return !IsDestroyed(); }
    virtual void SetActive(bool);
    virtual void Destroy();  // called once, when this object or the screen is destroyed, whichever comes first

protected:
    ScreenOwner(const AssetKey&, UI* (*create)(const AssetKey&));

    virtual void OnSetActive(bool) {}
    virtual void OnDestroy();

    engine::Ref<UI> ui_;
    AnimatorInterceptor animatorInterceptor_;
    std::shared_ptr<ILocalizer> localizer_;  // only made when somebody asks for it

private:
    std::shared_ptr<ScreenOwner*> self_;  // shared with the screen, which may outlive this object
    bool destroyed_ = false;
};

// Makes a screen from its template, hidden, and owns it. Throws InvalidOperation where there is none.
template <std::derived_from<UI> T> class ScreenMenu : public ScreenOwner {
protected:
    explicit ScreenMenu(const AssetKey& key)
        : ScreenOwner(key, [](const AssetKey& key) -> game::UI* { return game::UI::Create<T>(key); }) {}

    T& UI() const { return static_cast<T&>(*ui_); }
};

}  // namespace game
