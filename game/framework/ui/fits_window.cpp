#include "game/framework/ui/fits_window.h"

#include <utility>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/ui/labels.h"

using namespace engine;

namespace game {

void FitsWindow::OnUpdate() {
    const float scale = ScaleToFit(width), before = std::exchange(scale_, scale);
    if (before == scale) return;
    GetTransform().SetLocalScale(GetTransform().LocalScale() * (scale / before));
    if (veil) veil->SetLocalScale(veil->LocalScale() * (before / scale));
}

void FitsWindow::Describe(Type<FitsWindow>& t) {
    t.Name("FitsWindow").Base<Behaviour>();
    t.Field("width", &FitsWindow::width);
    t.Field("veil", &FitsWindow::veil);
}

}  // namespace game
