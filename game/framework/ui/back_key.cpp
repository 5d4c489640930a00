#include "game/framework/ui/back_key.h"

#include <utility>

#include "engine/input/input.h"
#include "engine/ui/event_system.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/menu_sounds.h"

using namespace engine;

namespace game {

bool BackKey::Tapped(std::initializer_list<Key> keys, bool hasMoreToClose) {
    const bool isFree = ScreenIsFree() && !ui::EventSystem::IsEditingText() && !hasMoreToClose;
    const bool wasFree = std::exchange(wasFree_, isFree);
    for (const Key key : keys) {
        if (Input::Pressed(key)) counts_ = wasFree;
        if (!isFree || !Input::Released(key)) continue;
        Input::Consume(key);
        if (counts_) MenuSounds::OnTap.Raise();
        return std::exchange(counts_, false);
    }
    return false;
}

}  // namespace game
