#pragma once

// Carries objects from one level to others, as packs of props in the level store. Both ask the player to sign in.
namespace game::ExportImportObjectsHelper {

void ExportSelectionToFile();
void ImportObjectsFromFile();  // opens the list of packs; a chosen one is added as a group

}  // namespace game::ExportImportObjectsHelper
