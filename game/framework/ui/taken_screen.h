#pragma once

// Who has the screen to themselves, apart from dialogs. Those who take it say so here; those who stand below them ask.
namespace game::TakenScreen {

inline int byLogin = 0;                    // open login menus
inline constexpr int kLoginOrder = 32750;  // above the dialogs that were there before
inline bool byPhoto = false;               // the photo after a run: it hides all else, and takes Escape

}  // namespace game::TakenScreen
