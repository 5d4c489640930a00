#include "game/editor/trees/object_tree_list_item.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/trees/tree_view.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/localization/language.h"

using namespace engine;
using engine::ui::canvas::PointerEvent;

namespace game {
namespace {

bool HasToggle(const ObjectTreeItemData& item) {
    const auto* entity = item.As<RuntimeEditableEntity>();
    return item.As<DeletedObjectLink>() || (entity && entity->IsPredefinedObject() && entity->EntityCanBeDeleted());
}

}  // namespace

Sprite* UseObjectTreeIcon::GetObjectTreeIcon() const { return icon.Get(); }

Sprite* DefaultObjectTreeIconResolver::ResolveIcon(const ObjectTreeItemData& item) const {
    if (const auto* own = item.GetObject()->Get<IObjectTreeIconSource>()) return own->GetObjectTreeIcon();
    if (const auto* entity = item.As<RuntimeEditableEntity>(); entity && entity->IsEntityGroup())
        return entityGroupIcon.Get();
    return item.As<DeletedObjectLink>() ? deletedObjectIcon.Get() : nullptr;
}

void ObjectTreeListItem::OnAwake() {
    expander->clicked.Add(this, &ObjectTreeListItem::ToggleExpanded);
    objToggle->changed.Add(this, &ObjectTreeListItem::SafeToggleObject);
}

void ObjectTreeListItem::Bind(ObjectTreeItemData& item, float indent, bool canExpand) {
    boundItem_ = &item;
    if (!Payload()) return;
    const bool deleted = item.As<DeletedObjectLink>();
    const LanguageKey name = Payload()->TreeName();
    localizer_.Set(*text, deleted ? LanguageKey("format_strikethrough", "<s>{0}</s>").With(name) : name);
    text->style.markup = deleted;  // only the game's own text for deleted objects has tags; names are typed by players
    text->colour = !Payload()->IsEnabledInHierarchy() ? Colour(0.5f, 0.5f, 0.5f)
                   : deleted                          ? deletedObjectTextColor
                                                      : Colour::White();

    const auto* icons = Get<DefaultObjectTreeIconResolver>();
    Sprite* icon = icons ? icons->ResolveIcon(item) : nullptr;
    image->sprite = icon ? icon : defaultEntityIcon.Get();

    objToggle->GetObject().SetActive(HasToggle(item));
    objToggle->SetQuietly(!deleted);
    expander->GetObject().SetActive(canExpand);
    const bool fromRight = Language::Current().isRightToLeft;
    text->style.isMirrored = fromRight;  // props have English names, which would begin far from their icons
    expander->GetTransform().SetLocalEulerAngles({0, 0, item.expanded ? 0.f : fromRight ? -90.f : 90.f});
    highlight->SetEnabled(item.selected);
    indented->SetOffsets({fromRight ? 0 : indent, 0}, {fromRight ? -indent : 0, 0});
}

TreeView& ObjectTreeListItem::View() const { return *Get<TreeView>(Where::Above); }

void ObjectTreeListItem::ToggleExpanded() {
    if (boundItem_) View().ToggleExpanded(*boundItem_);
}

void ObjectTreeListItem::SafeToggleObject(bool) {
    const ObjectTreeItemData* item = std::exchange(boundItem_, nullptr);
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
    if (boundItem_ && event.button == PointerEvent::Button::Left && !event.dragging) View().Click(*boundItem_);
}

// The view keeps the dragged item itself, since this row may show another one before the drag ends.
void ObjectTreeListItem::OnBeginDrag(PointerEvent& event) {
    if (!boundItem_ || event.button != PointerEvent::Button::Left) return;
    View().BeginItemDrag(*boundItem_);
    event.canClick = false;
}

void ObjectTreeListItem::OnDrag(PointerEvent& event) { View().DragItemsTo(event.position); }
void ObjectTreeListItem::OnEndDrag(PointerEvent&) { View().DropItems(); }

void UseObjectTreeIcon::Describe(Type<UseObjectTreeIcon>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.UseObjectTreeIcon").Base<Behaviour>();
    t.Field("m_icon", &UseObjectTreeIcon::icon);
}

void DefaultObjectTreeIconResolver::Describe(Type<DefaultObjectTreeIconResolver>& t) {
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.DefaultObjectTreeIconResolver").Base<Behaviour>();
    t.Field("m_entityGroupIcon", &DefaultObjectTreeIconResolver::entityGroupIcon);
    t.Field("m_deletedObjectIcon", &DefaultObjectTreeIconResolver::deletedObjectIcon);
}

void ObjectTreeListItem::Describe(Type<ObjectTreeListItem>& t) {
    using Row = ObjectTreeListItem;
    t.Name("VYRGames.RuntimeEditor.ObjectTrees.ObjectTreeListItem").Base<Behaviour>();
    t.Field("m_indented", &Row::indented);
    t.Field("m_highlight", &Row::highlight);
    t.Field("m_expander", &Row::expander);
    t.Field("m_image", &Row::image);
    t.Field("m_text", &Row::text);
    t.Field("m_objToggle", &Row::objToggle);
    t.Field("m_defaultEntityIcon", &Row::defaultEntityIcon);
    t.Field("m_deletedObjectTextColor", &Row::deletedObjectTextColor);
}

}  // namespace game
