#pragma once

#include <functional>
#include <ranges>
#include <span>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "engine/scene/scene_object.h"
#include "game/framework/collections/unique_list.h"

namespace game {

// For components that show something only while their object, or one above it, is selected.
class ISelectionCallbackReceiver {
public:
    virtual ~ISelectionCallbackReceiver() = default;
    virtual void SetSelected(bool selected) = 0;
};

// Scene objects in the order in which they were selected, each once. A member that is destroyed stays until the content
// is next replaced: test each one. Handlers may read the set; a change from within one throws InvalidOperation.
class SelectionSet {
public:
    using Objects = std::span<const engine::Ref<engine::SceneObject>>;  // valid until the next change

    // Sets live for the whole run. Letter case does not count in their names.
    static SelectionSet& RegisterNewSet(std::string_view name);      // throws ArgumentError for a name that is taken
    static SelectionSet* TryGetSelectionSet(std::string_view name);  // nullptr: there is none

    Objects Selected() const { return selection_; }
    Objects SelectedAncestors() const { return ancestorList_; }  // selected objects that aren't below another selected one
    bool AnyObjectsSelected() const { return !selection_.empty(); }
    engine::SceneObject* FirstSelected() const;  // skips destroyed objects; nullptr: nothing is selected
    engine::SceneObject* FirstSelectedAncestor() const;
    bool IsSelected(engine::SceneObject*) const;
    bool IsObjectOrParentSelected(engine::SceneObject*) const;

    void SelectObject(engine::SceneObject*);                                 // nullptr: nothing is selected afterwards
    template <std::ranges::input_range R> void SelectObjects(R&& objects) {  // pointers or references to scene objects
        Members wanted;
        for (const engine::Ref<engine::SceneObject> object : objects)
            if (object) wanted.Add(object);
        Commit(std::move(wanted));
    }
    void ClearSelection() { SelectObject(nullptr); }
    bool AddToSelection(engine::SceneObject*);  // true: the set changed
    bool RemoveFromSelection(engine::SceneObject*);

    // Destroys the selected objects that the filter accepts, or all if there is no filter, and keeps the others selected.
    // Makes no undo step. With `immediate`, they are destroyed only after the events of the selection.
    void DestroySelectedObjects(const std::function<bool(engine::SceneObject&)>& filter = {}, bool immediate = false);

    // These two add to the list.
    template <class T> void GetComponents(std::vector<T*>& list) const {
        for (const auto& object : selection_)
            if (object)
                for (T* found : object->template GetAll<T>()) list.push_back(found);
    }
    template <class T> void GetComponentsInChildren(engine::Inactive inactive, std::vector<T*>& list) const {
        for (const auto& object : ancestorList_)
            if (object)
                for (T* found : object->template GetAll<T>(engine::Where::Below, inactive)) list.push_back(found);
    }

    // Raised in this order, and only if something has really changed.
    engine::Event<engine::SceneObject&, bool> onObjectSelectionChanged;
    engine::Event<> onSelectionChanged;
    engine::Event<bool> onSelectionEmptiedOrPopulated;

private:
    using Members = UniqueList<engine::Ref<engine::SceneObject>>;

    void ThrowIfInvoking() const;
    void Commit(Members wanted);
    void Announce(Objects left, Objects joined, bool wasEmpty);
    void NotifySelection(bool selected, Objects);
    void ExtractAncestors();

    Members selection_;
    std::vector<engine::Ref<engine::SceneObject>> ancestorList_;
    bool invokingSelectionEvent_ = false;
};

}  // namespace game
