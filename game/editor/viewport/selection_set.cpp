#include "game/editor/viewport/selection_set.h"

#include <fmt/format.h>
#include <algorithm>
#include <cctype>
#include <map>
#include <string>

#include "engine/core/error.h"
#include "engine/scene/transform.h"
#include "game/editor/undo/undo_manager.h"

using namespace engine;

namespace game {
namespace {

std::map<std::string, SelectionSet>& SetRegistry() {
    static auto& _setRegistry = *new std::map<std::string, SelectionSet>;
    return _setRegistry;
}

std::string KeyOf(std::string_view name) {
    std::string key(name);
    for (char& letter : key) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    return key;
}

SceneObject* FirstAlive(SelectionSet::Objects objects) {
    const auto found = std::ranges::find_if(objects, [](const Ref<SceneObject>& object) { return bool(object); });
    return found == objects.end() ? nullptr : found->Get();
}

bool IsActive(const Ref<SceneObject>& object) { return object && object->ActiveInHierarchy(); }

}  // namespace

SelectionSet& SelectionSet::RegisterNewSet(std::string_view name) {
    const auto [place, isNew] = SetRegistry().try_emplace(KeyOf(name));
    if (!isNew)
        throw ArgumentError(
            fmt::format("Set already exists with name {}. SelectionSet.RegisterNewSet should only be called "
                        "during project setup, and only once per set.",
                        name));
    return place->second;
}

SelectionSet* SelectionSet::TryGetSelectionSet(std::string_view name) {
    const auto found = SetRegistry().find(KeyOf(name));
    return found == SetRegistry().end() ? nullptr : &found->second;
}

SceneObject* SelectionSet::FirstSelected() const { return FirstAlive(selection_); }
SceneObject* SelectionSet::FirstSelectedAncestor() const { return FirstAlive(ancestorList_); }

bool SelectionSet::IsSelected(SceneObject* object) const {
    return object && !object->IsDestroyed() && selection_.Contains(object);
}

bool SelectionSet::IsObjectOrParentSelected(SceneObject* object) const {
    if (!object || object->IsDestroyed()) return false;
    for (const Transform* at = &object->GetTransform(); at; at = at->Parent())
        if (selection_.Contains(&at->GetObject())) return true;
    return false;
}

void SelectionSet::SelectObject(SceneObject* object) { SelectObjects(std::views::single(object)); }

bool SelectionSet::AddToSelection(SceneObject* object) {
    ThrowIfInvoking();
    const Ref<SceneObject> added[] = {object};
    const bool wasEmpty = selection_.empty();
    if (!added[0] || !selection_.Add(object)) return false;
    Announce({}, added, wasEmpty);
    return true;
}

bool SelectionSet::RemoveFromSelection(SceneObject* object) {
    ThrowIfInvoking();
    const Ref<SceneObject> removed[] = {object};
    if (!removed[0] || !selection_.Remove(object)) return false;
    Announce(removed, {}, false);
    return true;
}

void SelectionSet::DestroySelectedObjects(const std::function<bool(SceneObject&)>& filter, bool immediate) {
    ThrowIfInvoking();
    Members kept;
    std::vector<Ref<SceneObject>> deferred;
    for (const Ref<SceneObject>& object : selection_) {
        if (!object) continue;
        if (filter && !filter(*object)) kept.Add(object);
        else if (immediate) deferred.push_back(object);
        else Destroy(object.Get());
    }
    Commit(std::move(kept));
    for (const Ref<SceneObject>& object : deferred) Destroy(object.Get());
}

void SelectionSet::ThrowIfInvoking() const {
    if (invokingSelectionEvent_)
        throw InvalidOperation(
            "Tried to manipulate selection while executing a selection changed callback. This is not allowed.");
}

void SelectionSet::Commit(Members wanted) {
    ThrowIfInvoking();
    if (selection_.SetEquals(wanted)) return;
    // Objects that an undo brings back stay selected, even if something clears the selection meanwhile.
    if (wanted.empty() && UndoManager::IsOperationInProgress() && std::ranges::any_of(selection_, IsActive)) return;

    std::vector<Ref<SceneObject>> left, joined;
    std::ranges::copy_if(selection_, std::back_inserter(left), [&](const auto& each) { return !wanted.Contains(each); });
    std::ranges::copy_if(wanted, std::back_inserter(joined), [&](const auto& each) { return !selection_.Contains(each); });
    const bool wasEmpty = selection_.empty();
    selection_ = std::move(wanted);
    Announce(left, joined, wasEmpty);
}

void SelectionSet::Announce(Objects left, Objects joined, bool wasEmpty) {
    ExtractAncestors();
    struct Invoking {
        bool& flag;
        ~Invoking() { flag = false; }
    } invoking{invokingSelectionEvent_ = true};

    NotifySelection(false, left);
    NotifySelection(true, joined);
    onSelectionChanged.Raise();
    if (wasEmpty != selection_.empty()) onSelectionEmptiedOrPopulated.Raise(wasEmpty);
}

void SelectionSet::NotifySelection(bool selected, Objects objects) {
    for (const Ref<SceneObject>& object : objects) {
        if (!object) continue;
        for (auto* receiver : object->GetAll<ISelectionCallbackReceiver>(Where::Below, Inactive::Include))
            receiver->SetSelected(selected);
        onObjectSelectionChanged.Raise(*object, selected);
    }
}

void SelectionSet::ExtractAncestors() {
    ancestorList_.clear();
    for (const Ref<SceneObject>& object : selection_) {
        if (!object) continue;
        const Transform* parent = object->GetTransform().Parent();
        if (!parent || !IsObjectOrParentSelected(&parent->GetObject())) ancestorList_.push_back(object);
    }
}

}  // namespace game
