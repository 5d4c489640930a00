#include "game/editor/catalog/grouped_content_ui.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;

namespace VYRGames::RuntimeEditor {

void GroupedContentUI::SetHeaderEnabled(bool enabled) {
    if (m_headerRoot) m_headerRoot->SetActive(enabled);
}

void GroupedContentUI::Describe(Type<GroupedContentUI>& t) {
    t.Name("GroupedContentUI").Base<Behaviour>();
    t.Field("m_headerRoot", &GroupedContentUI::m_headerRoot);
    t.Field("m_name", &GroupedContentUI::m_name);
    t.Field("m_contentRoot", &GroupedContentUI::ContentRoot);
}

}  // namespace VYRGames::RuntimeEditor
