#pragma once

#include "game/levels/gamemodes/game_mode_data.h"
#include "game/levels/objects/course/challenge_measure.h"

namespace game {

// Driving without rules. Every level offers it.
class FreeroamData final : public GameModeData {
public:
    Ref<engine::Transform> spawn;

    FreeroamData() { allowDisabling = false; }

    std::string DataGuid() const override { return "scene_freeroam_data"; }
    std::string GamemodeTag() const override { return "FREEROAM"; }

    static void Describe(engine::Type<FreeroamData>&);

private:
    void CreateGameModeControlsUI(engine::SceneObject& parent) override;
};

// A mode of several players, each with a place to start.
class SpawnsModeData : public GameModeData {
public:
    int playerCount = 4;
    Markers spawns;

    int PlayerCount() const override;  // never more than there are spawns
    void ApplyPropertyChanges() override;

    static void Describe(engine::Type<SpawnsModeData>&);

protected:
    void CreateSpawnButtons(engine::SceneObject& parent);
};

// Tricks against the clock.
class FreestyleData final : public SpawnsModeData {
public:
    static constexpr int MinPlayerCount = 4;

    std::string DataGuid() const override { return "scene_freestyle_data"; }
    std::string GamemodeTag() const override { return "FREESTYLE"; }

    static void Describe(engine::Type<FreestyleData>&);

private:
    void CreateGameModeControlsUI(engine::SceneObject& parent) override;
};

// A challenge to go as high, far or fast as possible within a time limit.
class ChallengeData final : public GameModeData {
public:
    ChallengeType challengeType = ChallengeType::PeakHeight;
    int durationSeconds = 30;
    Ref<engine::Transform> spawn;

    ChallengeType SelectedType() const { return challengeType; }
    int Duration() const;  // seconds

    std::string DataGuid() const override { return "scene_challenge_data"; }
    std::string GamemodeTag() const override { return "CHALLENGE"; }

    static void Describe(engine::Type<ChallengeData>&);

private:
    void CreateGameModeControlsUI(engine::SceneObject& parent) override;
};

}  // namespace game
