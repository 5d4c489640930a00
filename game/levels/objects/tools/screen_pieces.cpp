#include "game/levels/objects/tools/screen_pieces.h"

#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/element.h"
#include "engine/ui/doc/sheet.h"
#include "game/editor/viewport/view_camera.h"
#include "game/framework/core/context.h"
#include "game/online/levels/published_level.h"

using namespace engine;

namespace game {

void Sprite2DGizmoHandler::OnAwake() { ui::canvas::Canvas::beforeRender.Add(this, &Sprite2DGizmoHandler::Follow); }

void Sprite2DGizmoHandler::Follow() {
    if (ActiveAndEnabled()) SetPositionFromWorldPoint(GetTransform().Position());
}

std::optional<Vec2> Sprite2DGizmoHandler::TryGetScreenPoint(Vec3 place) {
    const Camera* const camera = ViewCamera::Active();
    if (!camera) return {};
    const Vec3 seen = camera->ToScreen(place);
    return seen.z >= 0 ? std::optional(Vec2{seen.x, seen.y}) : std::nullopt;
}

void Sprite2DGizmoHandler::SetPositionFromWorldPoint(Vec3 place) {
    const auto point = TryGetScreenPoint(place);
    point ? SetScreenPosition(*point) : SetOffScreen();
}

void Sprite2DGizmoHandler::SetScreenPosition(Vec2 point) {
    image->GetTransform().SetPosition({point.x, point.y, 0});
    image->SetEnabled(true);
}

void Sprite2DGizmoHandler::SetOffScreen() { image->SetEnabled(false); }

void HeaderContentUI::InitializeHeader(const LanguageKey& key) {
    Context::Current().Get<ILocalizer>()->Set(*headerTitle, key);
    GetObject().SetActive(true);
}

void UIToolkitPreviewHost::Apply() {
    const auto* const document = Get<ui::doc::Document>();
    const auto root = document ? document->Root() : nullptr;
    if (!root) return;
    bool styled = false;
    for (const std::string& name : alsoShow) {
        const auto element = name.empty() ? nullptr : root->Find(name);
        if (!element) continue;
        if (!std::exchange(styled, true))
            for (const auto& sheet : root->Sheets()) element->AddSheet(*sheet);
        element->Class("hidden", false);
    }
}

void ThumbnailDataBinding::BindValue(const engine::Value& content) {
    const auto level = DataBindUtil::Cast<std::shared_ptr<PublishedLevel>>(content);
    level ? SetValue(level->GetImageSource(true, level->wantsToUseUnpublishedData)) : CastAndBind(content);
}

void ThumbnailDataBinding::Describe(Type<ThumbnailDataBinding>& t) { t.Name("ThumbnailDataBinding"), DescribeBinding(t); }

void Sprite2DGizmoHandler::Describe(Type<Sprite2DGizmoHandler>& t) {
    t.Name("Sprite2DGizmoHandler").Base<Behaviour>();
    t.Field("m_image", &Sprite2DGizmoHandler::image);
}

void HeaderContentUI::Describe(Type<HeaderContentUI>& t) {
    t.Name("HeaderContentUI").Base<Behaviour>();
    t.Field("headerTitle", &HeaderContentUI::headerTitle);
}

void UIToolkitPreviewHost::Describe(Type<UIToolkitPreviewHost>& t) {
    t.Name("UIToolkitPreviewHost").Base<Behaviour>();
    t.Field("_alsoShow", &UIToolkitPreviewHost::alsoShow);
}

}  // namespace game
