#pragma once

#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

class ChallengeMeasureData;
class UIPointToPoint;

// The player drives at once, and for as long as he likes.
class FreeroamGameModeRunner final : public GameModeRunnerBase {
public:
    static void Describe(engine::Type<FreeroamGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    bool HasCeremony() const override { return false; }
    void OnSetUp() override;
};

class FreestyleGameModeRunner final : public GameModeRunnerBase {
public:
    int seconds = 90;

    static void Describe(engine::Type<FreestyleGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    void OnSetUp() override;
    void OnTimeUp();
};

// Measures in the level's zones. In a level that has none it measures everywhere, with the one on its own object.
class ChallengeGameModeRunner final : public GameModeRunnerBase {
public:
    float Result() const;

    static void Describe(engine::Type<ChallengeGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    void OnSetUp() override;
    void OnRun() override;
    void ShowResult();
    std::string ResultText() const;

    std::vector<Ref<ChallengeMeasureData>> zones_;
    bool everywhere_ = false;
    Ref<UIPointToPoint> display_;
    float shown_ = 0;
};

}  // namespace game
