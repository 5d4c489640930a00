#include "game/editor/trees/object_tree_list_item.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/trees/tree_view.h"
#include "game/editor/viewport/selection.h"

using namespace engine;
using engine::ui::canvas::PointerEvent;

namespace VYRGames::RuntimeEditor::ObjectTrees {
namespace {

bool HasToggle(const ObjectTreeItemData& item) {
    const auto* entity = item.As<RuntimeEditableEntity>();
    return item.As<DeletedObjectLink>() || (entity && entity->IsPredefinedObject() && entity->EntityCanBeDeleted());
}

}  // namespace

Sprite* UseObjectTreeIcon::GetObjectTreeIcon() const { return m_icon.Get(); }

Sprite* DefaultObjectTreeIconResolver::ResolveIcon(const ObjectTreeItemData& item) const {
    if (const auto* own = item.GetObject()->Get<IObjectTreeIconSource>()) return own->GetObjectTreeIcon();
    if (const auto* entity = item.As<RuntimeEditableEntity>(); entity && entity->IsEntityGroup())
        return m_entityGroupIcon.Get();
    return item.As<DeletedObjectLink>() ? m_deletedObjectIcon.Get() : nullptr;
}

void ObjectTreeListItem::OnAwake() {
    m_expander->clicked.Add(this, &ObjectTreeListItem::ToggleExpanded);
    m_objToggle->changed.Add(this, &ObjectTreeListItem::SafeToggleObject);
}

void ObjectTreeListItem::Bind(ObjectTreeItemData& item, float indent, bool canExpand) {
    m_boundItem = &item;
    if (!Payload()) return;
    const bool deleted = item.As<DeletedObjectLink>();
    const LanguageKey name = Payload()->TreeName();
    m_localizer.Set(*m_text, deleted ? LanguageKey("format_strikethrough", "<s>{0}</s>").With(name) : name);
    m_text->style.markup = deleted;  // the names of other things are the player's
    m_text->colour = !Payload()->IsEnabledInHierarchy() ? Colour(0.5f, 0.5f, 0.5f)
                     : deleted                          ? m_deletedObjectTextColor
                                                        : Colour::White();

    const auto* icons = Get<DefaultObjectTreeIconResolver>();
    Sprite* icon = icons ? icons->ResolveIcon(item) : nullptr;
    m_image->sprite = icon ? icon : m_defaultEntityIcon.Get();

    m_objToggle->GetObject().SetActive(HasToggle(item));
    m_objToggle->SetQuietly(!deleted);
    m_expander->GetObject().SetActive(canExpand);
    m_expander->GetTransform().SetLocalEulerAngles({0, 0, item.expanded ? 0.f : 90.f});
    m_highlight->SetEnabled(item.selected);
    m_indented->SetOffsets({indent, 0}, {});
}

TreeView& ObjectTreeListItem::View() const { return *Get<TreeView>(Where::Above); }

void ObjectTreeListItem::ToggleExpanded() {
    if (m_boundItem) View().ToggleExpanded(*m_boundItem);
}

void ObjectTreeListItem::SafeToggleObject(bool) {
    const ObjectTreeItemData* item = std::exchange(m_boundItem, nullptr);
    if (!item || !HasToggle(*item)) return;
    auto* const link = item->As<DeletedObjectLink>();
    auto* const entity = item->As<RuntimeEditableEntity>();
    const bool wasSelected = Selection::RemoveFromSelection(item->GetObject());

    SceneObject* replacement = nullptr;
    if (link) replacement = link->RestoreDeletedObject();
    else if (const DeletedObjectLink* left = entity->DeleteEntity()) replacement = &left->GetObject();
    if (wasSelected) Selection::AddToSelection(replacement);
}

void ObjectTreeListItem::OnPointerClick(PointerEvent& event) {
    if (m_boundItem && event.button == PointerEvent::Button::Left && !event.dragging) View().Click(*m_boundItem);
}

// The view keeps what is dragged: this row may show another item before the drag ends.
void ObjectTreeListItem::OnBeginDrag(PointerEvent& event) {
    if (!m_boundItem || event.button != PointerEvent::Button::Left) return;
    View().BeginItemDrag(*m_boundItem);
    event.canClick = false;
}

void ObjectTreeListItem::OnDrag(PointerEvent& event) { View().DragItemsTo(event.position); }
void ObjectTreeListItem::OnEndDrag(PointerEvent&) { View().DropItems(); }

void UseObjectTreeIcon::Describe(Type<UseObjectTreeIcon>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.UseObjectTreeIcon").Base<Behaviour>();
    t.Field("m_icon", &UseObjectTreeIcon::m_icon);
}

void DefaultObjectTreeIconResolver::Describe(Type<DefaultObjectTreeIconResolver>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.DefaultObjectTreeIconResolver").Base<Behaviour>();
    t.Field("m_entityGroupIcon", &DefaultObjectTreeIconResolver::m_entityGroupIcon);
    t.Field("m_deletedObjectIcon", &DefaultObjectTreeIconResolver::m_deletedObjectIcon);
}

void ObjectTreeListItem::Describe(Type<ObjectTreeListItem>& t) {
    using Row = ObjectTreeListItem;
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.ObjectTreeListItem").Base<Behaviour>();
    t.Field("m_indented", &Row::m_indented);
    t.Field("m_highlight", &Row::m_highlight);
    t.Field("m_expander", &Row::m_expander);
    t.Field("m_image", &Row::m_image);
    t.Field("m_text", &Row::m_text);
    t.Field("m_objToggle", &Row::m_objToggle);
    t.Field("m_defaultEntityIcon", &Row::m_defaultEntityIcon);
    t.Field("m_deletedObjectTextColor", &Row::m_deletedObjectTextColor);
}

}  // namespace VYRGames::RuntimeEditor::ObjectTrees
