#pragma once

// Dialogs that list the levels of this machine, and lead to those of the level store. Choosing one switches the game's mode.
namespace game::LevelLists {

void ChooseWhatToEdit();   // a level or a league
void ChooseLevelToEdit();  // the player chooses one of their levels, or a new one
void ChooseTemplate();
void ChooseLevelToPlay();   // the player chooses a level, then one of its game modes
void ReopenPendingLevel();  // to choose another mode, if the last could not be played

}  // namespace game::LevelLists
