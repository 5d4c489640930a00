#pragma once

#include "game/editor/viewport/selection_set.h"

// The player's selection in the level editor. Pickers change it; tools, trees and the inspector follow it. SelectionSet
// explains each of these functions.
namespace game::Selection {

inline SelectionSet& Set() {
    static SelectionSet& set = SelectionSet::RegisterNewSet("internal_selection_set");
    return set;
}

inline SelectionSet::Objects Selected() { return Set().Selected(); }
inline SelectionSet::Objects SelectedAncestors() { return Set().SelectedAncestors(); }
inline bool AnyObjectsSelected() { return Set().AnyObjectsSelected(); }
inline engine::SceneObject* FirstSelected() { return Set().FirstSelected(); }
inline engine::SceneObject* FirstSelectedAncestor() { return Set().FirstSelectedAncestor(); }
inline bool IsSelected(engine::SceneObject* object) { return Set().IsSelected(object); }

inline void SelectObject(engine::SceneObject* object) { Set().SelectObject(object); }
template <std::ranges::input_range R> void SelectObjects(R&& objects) { Set().SelectObjects(objects); }
inline void ClearSelection() { Set().ClearSelection(); }
inline bool AddToSelection(engine::SceneObject* object) { return Set().AddToSelection(object); }
inline bool RemoveFromSelection(engine::SceneObject* object) { return Set().RemoveFromSelection(object); }

inline engine::Event<>& OnSelectionChanged = Set().onSelectionChanged;
inline engine::Event<bool>& OnSelectionEmptiedOrPopulated = Set().onSelectionEmptiedOrPopulated;

}  // namespace game::Selection
