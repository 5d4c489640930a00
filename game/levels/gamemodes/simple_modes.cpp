#include "game/levels/gamemodes/simple_modes.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static constexpr const char* kSpawnPicture = "RuntimeEditor/Modes/spawn_button";
static constexpr int kShortestChallenge = 10, kLongestChallenge = 120;

void FreeroamData::CreateGameModeControlsUI(SceneObject& parent) {
    NumberedButtons("Freeroam Spawn", "PlayerCount", parent, "SelectSpawn", "Freeroam {0}", kSpawnPicture);
}

void FreeroamData::Describe(Type<FreeroamData>& t) {
    t.Name("KRB.RuntimeEditor.FreeroamData").Base<GameModeData>();
    t.Field("spawn", &FreeroamData::spawn);
    t.Method("SelectSpawn", [](FreeroamData& mode, int) { SelectAndFocus(&mode.spawn->GetObject()); });
}

int SpawnsModeData::PlayerCount() const { return std::min(std::max(playerCount, 1), int(spawns.size())); }

void SpawnsModeData::ApplyPropertyChanges() {
    GameModeData::ApplyPropertyChanges();
    for (int i = 0; i < std::ssize(spawns); i++) spawns[i]->GetObject().SetActive(i < PlayerCount());
    Selection::ClearSelection();
}

void SpawnsModeData::CreateSpawnButtons(SceneObject& parent) {
    NumberedButtons("Player Spawns", "PlayerCount", parent, "OnPlayerButtonClick", "Player {0}", kSpawnPicture);
}

void SpawnsModeData::Describe(Type<SpawnsModeData>& t) {
    t.Name("KRB.RuntimeEditor.SpawnsModeData").Base<GameModeData>();
    t.Field("m_playerCount", &SpawnsModeData::playerCount).With(Saveable{"gameModePlayerCount"});
    t.Field("spawns", &SpawnsModeData::spawns);
    t.Method("OnPlayerButtonClick",
             [](SpawnsModeData& mode, int index) { SelectAndFocus(&mode.spawns.at(index)->GetObject()); });
}

void FreestyleData::CreateGameModeControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Player Count", "m_playerCount", MinPlayerCount, float(spawns.size()), parent,
                  {.onValueChange = [this] { DirtyInspectorForMember("PlayerCount"); }});
    CreateSpawnButtons(parent);
}

void FreestyleData::Describe(Type<FreestyleData>& t) { t.Name("KRB.RuntimeEditor.FreestyleData").Base<SpawnsModeData>(); }

int ChallengeData::Duration() const { return std::clamp(durationSeconds, kShortestChallenge, kLongestChallenge); }

void ChallengeData::CreateGameModeControlsUI(SceneObject& parent) {
    EnumProperty(*this, "Challenge Type", "m_challengeType", parent);
    RangeProperty(*this, "Duration (seconds)", "m_durationSeconds", kShortestChallenge, kLongestChallenge, parent);
}

void ChallengeData::Describe(Type<ChallengeData>& t) {
    t.Name("KRB.RuntimeEditor.ChallengeData").Base<GameModeData>();
    t.Field("m_challengeType", &ChallengeData::challengeType).With(Saveable{"challengeType"});
    t.Field("m_durationSeconds", &ChallengeData::durationSeconds).With(Saveable{"challengeDuration"});
    t.Field("spawn", &ChallengeData::spawn);
}

}  // namespace game
