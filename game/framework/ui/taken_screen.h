#pragma once

// Whether something fills the screen, apart from dialogs. Whatever fills it says so here, and displays below it ask.
namespace game::TakenScreen {

inline int byLogin = 0;                    // number of open login menus
inline constexpr int kLoginOrder = 32750;  // above dialogs that were open already
inline bool byPhoto = false;               // the photo after a run: it hides all else, and takes Escape

}  // namespace game::TakenScreen
