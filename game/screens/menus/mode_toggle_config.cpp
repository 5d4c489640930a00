#include "game/screens/menus/mode_toggle_config.h"

#include "engine/assets/preferences.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

bool ModeToggleConfig::GetToggleData(int index) const { return Preferences::Int(toggleKeys.at(std::size_t(index))) == 1; }
void ModeToggleConfig::SetToggleData(int index, bool on) const {
    Preferences::Set(toggleKeys.at(std::size_t(index)), int(on));
}

void ModeToggleConfig::Describe(Type<ModeToggleConfig>& t) {
    t.Name("ModeToggleConfig").Base<Config>();
    t.Field("toggleKeys", &ModeToggleConfig::toggleKeys);
}

}  // namespace game
