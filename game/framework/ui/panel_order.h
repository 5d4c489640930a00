#pragma once

// In which order documents lie on each other.
namespace game::PanelOrder {

// Dialogs go up to here. Above lies what must stay in reach whatever the game asks, such as the testers' buttons.
inline constexpr int kHighestDialog = 32767;

int AboveDialogs(int least);  // above every screen and dialog that is open now

}  // namespace game::PanelOrder
