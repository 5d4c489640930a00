#include "game/replay/session/hidden_game_ui.h"

#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/sprite/kit.h"
#include "game/driving/audio/engine_synthesizer.h"
#include "game/driving/audio/truck_engine.h"
#include "game/framework/rendering/projected_shadow.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;
using namespace engine::ui;

namespace game {

static constexpr const char* LegacyInputLock = "replay";

// Lets engines be heard although the game is paused below the replay.
static void TellMotors(void (Pausable::*what)()) {
    if (!GameModeMachine::IsPaused()) return;
    for (Pausable* motor : Find::All<TruckEngine>()) (motor->*what)();
    for (Pausable* motor : Find::All<EngineSynthesizer>()) (motor->*what)();
}

HiddenGameUi::HiddenGameUi(const SceneObject& keptUi, const SceneObject& keptCamera) {
    const auto isKept = [&](const Component& part) {
        return part.GetTransform().IsUnder(keptUi.GetTransform()) || part.GetTransform().IsUnder(keptCamera.GetTransform());
    };
    const auto hide = [&](Behaviour& behaviour) {
        if (!behaviour.Enabled() || isKept(behaviour)) return;
        behaviour.SetEnabled(false);
        hiddenBehaviours_.push_back(&behaviour);
    };
    sprite::Kit::Lock(LegacyInputLock);
    for (Camera* camera : Camera::All())
        if (!camera->Get<ProjectedShadow>() && !camera->Target()) hide(*camera);
    for (canvas::Canvas* canvas : Find::All<canvas::Canvas>()) hide(*canvas);
    for (const doc::Document* document : doc::Document::All()) {
        const auto root = document->Root();
        if (!root || isKept(*document)) continue;
        hiddenDocuments_.push_back({root, root->Inline().Display()});
        root->Inline().Display(doc::Display::None);
    }
    TellMotors(&Pausable::OnUnpause);
}

HiddenGameUi::~HiddenGameUi() {
    TellMotors(&Pausable::OnPause);
    sprite::Kit::Unlock(LegacyInputLock);
    for (const Ref<Behaviour>& behaviour : hiddenBehaviours_)
        if (behaviour) behaviour->SetEnabled(true);
    for (const auto& [root, display] : hiddenDocuments_) root->Inline().Display(display);
}

}  // namespace game
