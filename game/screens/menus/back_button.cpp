#include "game/screens/menus/back_button.h"

#include "engine/input/input.h"
#include "engine/types/type.h"
#include "game/framework/core/player_actions.h"

using namespace engine;

namespace game {

void BackButtonManager::OnUpdate() {
    if (!Input::Released(Key::Escape)) return;
    for (IBackButtonReceiver* receiver : Find<IBackButtonReceiver>())
        if (receiver->OnEscapeKey()) return;
}

void BackButtonManager::Describe(Type<BackButtonManager>& t) { t.Name("BackButtonManager").Base<Behaviour>(); }

void OnCancelPressed::OnUpdate() {
    if (PlayerActions::cancel.WasPressed()) onCancelPressed.Raise();
}

void OnCancelPressed::Describe(Type<OnCancelPressed>& t) {
    t.Name("OnCancelPressed").Base<Behaviour>();
    t.Field("m_onCancelPressed", &OnCancelPressed::onCancelPressed);
}

}  // namespace game
