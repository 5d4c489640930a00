#include "game/screens/rooms/moderation_overlay_button.h"

#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/event_system.h"
#include "game/driving/hud/drive_hud.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/menu_keys.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/screens/podium/staged_camera.h"
#include "game/screens/roam/freeroam_map.h"
#include "game/screens/rooms/moderation_overlay.h"
#include "game/shell/pause_menu.h"

using namespace engine;

namespace game {

bool ModerationOverlayButton::WireUI(doc::Element& root) {
    if (!root.Find("moderation-btn")) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("moderation-btn"), &MultiplayerModerationOverlay::Open);
    return true;
}

void ModerationOverlayButton::OnUpdate() {
    if (!IsWired()) return;
    ShowKeyHints(*Root());
    Root()->Class("column", Root()->Layout().width < UIButtonDriveHud::kRoomBesideScore);
    Root()->Class("in-roam", MultiplayerRoomManager::SessionText("GameModeKey") == "freeroam");
    const bool isElsewhere =
        // the button would cover something there
        MultiplayerRoomManager::current || RuntimeSceneEditor::IsRunning() || FreeroamMap::opened;
    const bool isWanted = !isElsewhere && MultiplayerModerationOverlay::HasAnythingToModerate();
    ShowElement(*Root(), "moderation-btn", isWanted && !UIPause::IsPaused() && !StagedCamera::AnyShows());
    if (!isWanted || !ScreenIsFree() || ui::EventSystem::IsEditingText()) return;
    if (Input::Released(Key::M) || Input::Released(Key::PadBack)) MultiplayerModerationOverlay::Open();
}

void ModerationOverlayButton::Describe(Type<ModerationOverlayButton>& t) {
    t.Name("ModerationOverlayButton").Base<UXMLController>();
}

}  // namespace game
