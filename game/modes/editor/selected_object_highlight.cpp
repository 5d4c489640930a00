#include "game/modes/editor/selected_object_highlight.h"

#include "engine/render/graphics.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

void SelectedObjectHighlightSetup::OnEnable() {
    changed_ = Selection::Set().onObjectSelectionChanged.Add(
        [this](SceneObject& object, bool selected) { Show(object, selected); });
    ShowAll(true);
}

void SelectedObjectHighlightSetup::OnDisable() {
    changed_.End();
    ShowAll(false);
}

void SelectedObjectHighlightSetup::Show(SceneObject& object, bool selected) const {
    const auto* entity = object.Get<RuntimeEntityBase>();
    Graphics::Outline(object, outlineColorChannel, selected && (!entity || entity->AllowOutline()));
}

void SelectedObjectHighlightSetup::ShowAll(bool on) const {
    for (const Ref<SceneObject>& object : Selection::Selected())
        if (object) Show(*object, on);
}

void SelectedObjectHighlightSetup::Describe(Type<SelectedObjectHighlightSetup>& t) {
    t.Name("Brelt.RuntimeEditor.SelectedObjectHighlightSetup").Base<Behaviour>();
    t.Field("m_outlineColorChannel", &SelectedObjectHighlightSetup::outlineColorChannel);
}

}  // namespace game
