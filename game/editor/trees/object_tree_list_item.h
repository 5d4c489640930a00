#pragma once

#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/trees/object_tree_item_data.h"
#include "game/framework/localization/localizer.h"

namespace VYRGames::RuntimeEditor::ObjectTrees {

class TreeView;

class IObjectTreeIconSource {
public:
    virtual ~IObjectTreeIconSource() = default;
    virtual engine::Sprite* GetObjectTreeIcon() const = 0;  // nullptr: the usual one
};

// Gives an object its own icon in trees.
class UseObjectTreeIcon final : public engine::Behaviour, public IObjectTreeIconSource {
public:
    engine::Ref<engine::Sprite> m_icon;

    engine::Sprite* GetObjectTreeIcon() const override;

    static void Describe(engine::Type<UseObjectTreeIcon>&);
};

// Beside a row: an object's own icon, else that of groups or of what is deleted.
class DefaultObjectTreeIconResolver final : public engine::Behaviour {
public:
    engine::Ref<engine::Sprite> m_entityGroupIcon, m_deletedObjectIcon;

    engine::Sprite* ResolveIcon(const ObjectTreeItemData&) const;

    static void Describe(engine::Type<DefaultObjectTreeIconResolver>&);
};

// A row of a tree; the tree uses it for one item after another. Only its icon and its name take pointers: a drag that
// begins beside them scrolls. The toggle deletes and restores objects that came with the scene.
class ObjectTreeListItem final : public engine::Behaviour,
                                 public engine::ui::canvas::PointerClickHandler,
                                 public engine::ui::canvas::BeginDragHandler,
                                 public engine::ui::canvas::DragHandler,
                                 public engine::ui::canvas::EndDragHandler {
public:
    engine::Ref<engine::ui::canvas::RectTransform> m_indented;  // holds all but the highlight
    engine::Ref<engine::ui::canvas::Graphic> m_highlight;
    engine::Ref<engine::ui::canvas::Button> m_expander;
    engine::Ref<engine::ui::canvas::Image> m_image;
    engine::Ref<engine::ui::canvas::Label> m_text;
    engine::Ref<engine::ui::canvas::Toggle> m_objToggle;
    engine::Ref<engine::Sprite> m_defaultEntityIcon;
    engine::Colour m_deletedObjectTextColor{1, 0, 0};

    void Bind(ObjectTreeItemData&, float indent, bool canExpand);
    void Unbind() { m_boundItem = nullptr; }
    IObjectTreeViewable* Payload() const { return m_boundItem ? m_boundItem->Payload() : nullptr; }

    void OnAwake() override;
    void OnPointerClick(engine::ui::canvas::PointerEvent&) override;
    void OnBeginDrag(engine::ui::canvas::PointerEvent&) override;
    void OnDrag(engine::ui::canvas::PointerEvent&) override;
    void OnEndDrag(engine::ui::canvas::PointerEvent&) override;

    static void Describe(engine::Type<ObjectTreeListItem>&);

private:
    TreeView& View() const;
    void ToggleExpanded();
    void SafeToggleObject(bool);

    ObjectTreeItemData* m_boundItem = nullptr;
    Localizer m_localizer;
};

}  // namespace VYRGames::RuntimeEditor::ObjectTrees
