#include "game/framework/ui/screen_owner.h"

#include <fmt/format.h>

#include "engine/ui/canvas/controls.h"

using namespace engine;

namespace game {

static UI* CreateOrThrow(const AssetKey& key, UI* (*create)(const AssetKey&)) {
    std::exception_ptr cause;
    try {
        if (UI* screen = create(key)) return screen;
    } catch (const std::exception&) {
        cause = std::current_exception();
    }
    throw InvalidOperation(fmt::format("Unable to load entity from key '{0}'.", key.key), cause);
}

ScreenOwner::ScreenOwner(const AssetKey& key, UI* (*create)(const AssetKey&))
    : ui_(CreateOrThrow(key, create)), animatorInterceptor_(&ui_->GetObject()), self_(std::make_shared<ScreenOwner*>(this)) {
    ui_->OnUIDestroyed([known = std::weak_ptr(self_)] {
        if (const auto owner = known.lock()) (*owner)->Destroy();
    });
    ui_->SetActive(false);
    animatorInterceptor_.SetUnscaled(true);
}
ScreenOwner::~ScreenOwner() { ScreenOwner::Destroy(); }

void ScreenOwner::SetActive(bool active) {
    ui_->SetActive(active);
    OnSetActive(active);
}

void ScreenOwner::Destroy() {
    if (ScreenOwner::IsDestroyed()) return;
    destroyed_ = true;
    OnDestroy();
}
void ScreenOwner::OnDestroy() {
    if (const auto localizer = std::exchange(localizer_, nullptr)) localizer->Destroy();
    for (canvas::Button* button : ui_->GetAll<canvas::Button>(Where::Below)) button->clicked.RemoveAll();
    for (canvas::Slider* slider : ui_->GetAll<canvas::Slider>(Where::Below)) slider->changed.RemoveAll();
    ui_->Destroy();
}

}  // namespace game
