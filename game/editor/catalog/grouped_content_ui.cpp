#include "game/editor/catalog/grouped_content_ui.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace game {

void GroupedContentUI::SetHeaderEnabled(bool enabled) {
    if (headerRoot) headerRoot->SetActive(enabled);
}

void GroupedContentUI::Describe(Type<GroupedContentUI>& t) {
    t.Name("GroupedContentUI").Base<Behaviour>();
    t.Field("m_headerRoot", &GroupedContentUI::headerRoot);
    t.Field("m_name", &GroupedContentUI::name);
    t.Field("m_contentRoot", &GroupedContentUI::contentRoot);
}

}  // namespace game
