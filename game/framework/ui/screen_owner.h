#pragma once

#include <concepts>
#include <memory>

#include "game/framework/ui/animator_switch_off.h"
#include "game/framework/ui/user_interface.h"

namespace VYRFramework {

// What Menu<T> does for a screen of any class.
class ScreenOwner {
public:
    ScreenOwner(const ScreenOwner&) = delete;
    virtual ~ScreenOwner();  // the screen goes with it

    virtual bool IsDestroyed() const { return destroyed || !ui; }
    explicit operator bool() const { return !IsDestroyed(); }
    virtual void SetActive(bool);
    virtual void Destroy();  // once, whichever goes first: this or the screen

protected:
    ScreenOwner(const AssetKey&, VYRFramework::UI* (*create)(const AssetKey&));

    virtual void OnSetActive(bool) {}
    virtual void OnDestroy();

    engine::Ref<VYRFramework::UI> ui;
    AnimatorInterceptor animatorInterceptor;
    std::shared_ptr<ILocalizer> m_localizer;  // for those who need one

private:
    std::shared_ptr<ScreenOwner*> self;  // the screen may outlive this
    bool destroyed = false;
};

// Makes a screen from its template, hidden, and owns it. Throws InvalidOperation where there is none.
template <std::derived_from<UI> T> class Menu : public ScreenOwner {
protected:
    explicit Menu(const AssetKey& key)
        : ScreenOwner(key, [](const AssetKey& key) -> VYRFramework::UI* { return VYRFramework::UI::Create<T>(key); }) {}

    T& UI() const { return static_cast<T&>(*ui); }
};

}  // namespace VYRFramework
