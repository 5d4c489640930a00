#pragma once

#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/editor/trees/object_tree_item_data.h"
#include "game/framework/localization/localizer.h"

namespace game {

class TreeView;

class IObjectTreeIconSource {
public:
    virtual ~IObjectTreeIconSource() = default;
    virtual engine::Sprite* GetObjectTreeIcon() const = 0;  // nullptr: the usual icon is shown
};

// Gives its object an icon of its own in object trees.
class UseObjectTreeIcon final : public engine::Behaviour, public IObjectTreeIconSource {
public:
    engine::Ref<engine::Sprite> icon;

    engine::Sprite* GetObjectTreeIcon() const override;

    static void Describe(engine::Type<UseObjectTreeIcon>&);
};

// Chooses the icon for the row beside it: the object's own, or else that of groups or of deleted objects.
class DefaultObjectTreeIconResolver final : public engine::Behaviour {
public:
    engine::Ref<engine::Sprite> entityGroupIcon, deletedObjectIcon;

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
    engine::Ref<engine::ui::canvas::RectTransform> indented;  // holds all but the highlight
    engine::Ref<engine::ui::canvas::Graphic> highlight;
    engine::Ref<engine::ui::canvas::Button> expander;
    engine::Ref<engine::ui::canvas::Image> image;
    engine::Ref<engine::ui::canvas::Label> text;
    engine::Ref<engine::ui::canvas::Toggle> objToggle;
    engine::Ref<engine::Sprite> defaultEntityIcon;
    engine::Colour deletedObjectTextColor{1, 0, 0};

    void Bind(ObjectTreeItemData&, float indent, bool canExpand);
    void Unbind() { boundItem_ = nullptr; }
    IObjectTreeViewable* Payload() const { return boundItem_ ? boundItem_->Payload() : nullptr; }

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

    ObjectTreeItemData* boundItem_ = nullptr;
    Localizer localizer_;
};

}  // namespace game
