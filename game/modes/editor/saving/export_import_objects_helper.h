#pragma once

// Carries objects from one level to others, as packs of props in the level store. Both ask the player to sign in.
namespace game::ExportImportObjectsHelper {

void ExportSelectionToFile();
void ImportObjectsFromFile();  // as a group, which is selected then. The undo history ends there

}  // namespace game::ExportImportObjectsHelper
