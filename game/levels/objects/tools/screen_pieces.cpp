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

void HeaderContentUI::InitializeHeader(const LanguageKey& key) {
    Context::Current().Get<ILocalizer>()->Set(*headerTitle, key);
    GetObject().SetActive(true);
}

void ThumbnailDataBinding::BindValue(const engine::Value& content) {
    const auto level = DataBindUtil::Cast<std::shared_ptr<PublishedLevel>>(content);
    level ? SetValue(level->GetImageSource(true, level->wantsToUseUnpublishedData)) : CastAndBind(content);
}

void ThumbnailDataBinding::Describe(Type<ThumbnailDataBinding>& t) { t.Name("ThumbnailDataBinding"), DescribeBinding(t); }

void HeaderContentUI::Describe(Type<HeaderContentUI>& t) {
    t.Name("HeaderContentUI").Base<Behaviour>();
    t.Field("headerTitle", &HeaderContentUI::headerTitle);
}

}  // namespace game
