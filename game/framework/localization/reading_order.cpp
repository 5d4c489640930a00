#include "game/framework/localization/reading_order.h"

#include <utility>
#include <vector>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/layout.h"
#include "engine/ui/canvas/rect_transform.h"
#include "game/framework/localization/language.h"

using namespace engine;
using engine::ui::canvas::RectTransform;

namespace game {
namespace {

void Mirror(RectTransform& part) {
    const Vec2 min = part.AnchorMin(), max = part.AnchorMax(), pivot = part.Pivot(), at = part.Anchored();
    part.SetAnchors({1 - max.x, min.y}, {1 - min.x, max.y});
    part.SetPivot({1 - pivot.x, pivot.y});
    part.SetAnchored({-at.x, at.y});
}

}  // namespace

void ReadingOrder::OnAwake() {
    Follow();
    language_ = Language::OnLanguageChanged.Add([this](LanguageId) { Follow(); });
}

void ReadingOrder::Follow() {
    const bool isFromRight = Language::Current().isRightToLeft;
    if (std::exchange(isFromRight_, isFromRight) == isFromRight) return;
    const auto now = GetTransform().Children();
    const std::vector<Transform*> children(now.begin(), now.end());
    const bool isGroup = Get<ui::canvas::HorizontalGroup>();
    for (Transform* child : children) {
        if (isGroup) child->SetSiblingIndex(0);  // each goes in front of those before it
        else if (RectTransform* const part = child->Get<RectTransform>()) Mirror(*part);
    }
}

void ReadingOrder::Describe(Type<ReadingOrder>& t) { t.Name("ReadingOrder").Base<Behaviour>(); }

}  // namespace game
