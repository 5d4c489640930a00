#pragma once

// Whether something fills the screen, apart from dialogs. Whatever fills it says so here, and displays below it ask.
namespace game::TakenScreen {

inline int byLogin = 0;                    // number of open login menus
inline constexpr int kLoginOrder = 32750;  // above dialogs that were open already
inline bool byPhoto = false;               // the photo after a run: it hides all else, and takes Escape
inline bool byPause = false;               // the pause menu
// While the map of free roam or the editor of a world is open, the others drive on. So there is no pause, nor its menu.
inline bool byMap = false, byBuilder = false;

}  // namespace game::TakenScreen
