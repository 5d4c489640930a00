#include "game/framework/ui/screen_owner.h"

#include <fmt/format.h>

#include "engine/ui/canvas/controls.h"

using namespace engine;

namespace VYRFramework {

static UI* CreateOrThrow(const AssetKey& key, UI* (*create)(const AssetKey&)) {
    std::exception_ptr cause;
    try {
        if (UI* screen = create(key)) return screen;
    } catch (const std::exception&) {
        cause = std::current_exception();
    }
    throw InvalidOperation(fmt::format("Unable to load entity from key '{0}'.", key.Key), cause);
}

ScreenOwner::ScreenOwner(const AssetKey& key, UI* (*create)(const AssetKey&))
    : ui(CreateOrThrow(key, create)), animatorInterceptor(&ui->GetObject()), self(std::make_shared<ScreenOwner*>(this)) {
    ui->OnUIDestroyed([known = std::weak_ptr(self)] {
        if (const auto owner = known.lock()) (*owner)->Destroy();
    });
    ui->SetActive(false);
    animatorInterceptor.SetUnscaled(true);
}
ScreenOwner::~ScreenOwner() { ScreenOwner::Destroy(); }

void ScreenOwner::SetActive(bool active) {
    ui->SetActive(active);
    OnSetActive(active);
}

void ScreenOwner::Destroy() {
    if (ScreenOwner::IsDestroyed()) return;
    destroyed = true;
    OnDestroy();
}
void ScreenOwner::OnDestroy() {
    if (const auto localizer = std::exchange(m_localizer, nullptr)) localizer->Destroy();
    for (canvas::Button* button : ui->GetAll<canvas::Button>(Where::Below)) button->clicked.RemoveAll();
    for (canvas::Slider* slider : ui->GetAll<canvas::Slider>(Where::Below)) slider->changed.RemoveAll();
    ui->Destroy();
}

}  // namespace VYRFramework
