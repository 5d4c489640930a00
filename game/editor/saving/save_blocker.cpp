#include "game/editor/saving/save_blocker.h"

#include <algorithm>
#include <vector>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/editor/handles/drag_detection.h"
#include "game/editor/undo/undo_manager.h"

using namespace engine;

namespace game {

static std::vector<Ref<SaveBlocker>> _saveBlockers;

std::span<const Ref<SaveBlocker>> SaveBlocker::All() {
    std::erase_if(_saveBlockers, [](const Ref<SaveBlocker>& blocker) { return !blocker; });
    return _saveBlockers;
}

bool SaveBlocker::IsBlocking() const { return std::ranges::count(_saveBlockers, this, &Ref<SaveBlocker>::Get); }

void SaveBlocker::Activate() {
    if (IsBlocking()) return;
    _saveBlockers.push_back(this);
    Log::Warning("[LEVELEDITOR] Save blocker added: " + ErrorMessage() + " (" + Name() + ")", this);
}

void SaveBlocker::Deactivate() { std::erase(_saveBlockers, Ref(this)); }

void SaveBlocker::SetValid(bool valid) {
    isValid_ = valid;
    valid || !ActiveAndEnabled() ? Deactivate() : Activate();
    SaveBlocker::Validate();
}

void SaveBlocker::OnEnable() {
    dragged_ = DragHandleDetector::onStateChange.Add([this](bool dragging) {
        if (!dragging) Validate();
    });
    undone_ = UndoManager::OnUndoRedo.Add([this] { Validate(); });
    // a frame later, when deleted things are gone and moved ones have arrived
    edited_ = UndoManager::OnBuffersModified.Add([this] { Call(&SaveBlocker::Validate, 0); });
}

void SaveBlocker::OnDisable() {
    dragged_.End();
    undone_.End();
    edited_.End();
    Deactivate();
}

void SaveBlocker::Describe(Type<SaveBlocker>& t) {
    t.Name("KRB.RuntimeEditor.SaveBlocker").Base<Behaviour>();
    t.Field("OnValidate", &SaveBlocker::onValidate);
    t.Method("Validate", &SaveBlocker::Validate);
}

}  // namespace game
