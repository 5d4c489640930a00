#pragma once

#include <vector>

#include "engine/scene/component.h"
#include "game/editor/entities/object_tree_viewable.h"
#include "game/editor/filtering/filterable.h"
#include "game/framework/localization/language.h"

namespace game {

// An entry of an object tree. It stands for a component that is an IObjectTreeViewable.
class ObjectTreeItemData final : public FilterState, public ISearchFilterable {
public:
    explicit ObjectTreeItemData(engine::Component& viewable) : obj_(&viewable) {}

    int32_t Id() const { return obj_.Id(); }

    // nullptr: the component was destroyed, but the tree hasn't noticed yet.
    IObjectTreeViewable* Payload() const { return As<IObjectTreeViewable>(); }
    template <class T> T* As() const { return dynamic_cast<T*>(obj_.Get()); }
    engine::SceneObject* GetObject() const { return obj_ ? &obj_->GetObject() : nullptr; }

    bool CanBeSelected() const {
        return Payload() && Payload()->CanBeSelectedInHierarchy() && Payload()->IsEnabledInHierarchy();
    }
    std::string SearchableName() const override { return Payload() ? Language::GetTranslation(Payload()->TreeName()) : ""; }

    bool expanded = false, selected = false;

    // Parent and children in the tree as it is shown:
    ObjectTreeItemData* parent = nullptr;
    std::vector<ObjectTreeItemData*> children;

private:
    engine::Ref<engine::Component> obj_;
};

}  // namespace game
