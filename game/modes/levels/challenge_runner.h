#pragma once

#include <functional>

#include "game/modes/levels/game_mode_runner_base.h"

namespace game {

class ChallengeMeasureData;
class UIPointToPoint;
enum class ChallengeDisplayRole;

// The level's signs that show a score or the time. When this object is destroyed, they show their own texts again.
class ChallengeSigns {
public:
    ChallengeSigns();
    ~ChallengeSigns();
    ChallengeSigns(const ChallengeSigns&) = delete;

    void Write(ChallengeDisplayRole, const std::string& text) const;

private:
    struct Sign {
        ChallengeDisplayRole role;
        std::function<void(std::string)> write;
        std::function<void()> restore;
    };
    std::vector<Sign> signs_;
};

// Measures in the level's zones. If a level has none, it measures everywhere, by the zone on its own object.
class ChallengeGameModeRunner final : public GameModeRunnerBase {
public:
    float Measured() const;

    void OnReady(Run&) override;
    void OnGo(Run&) override;
    void OnRun(Run&) override;

    static void Describe(engine::Type<ChallengeGameModeRunner>&);

private:
    const engine::Transform& StartPlace() const override;
    RunRules Rules() const override;
    Result Judge(Run&, End) override;
    float PointsSoFar(const Run&) const override { return Measured(); }
    void OnTearDown() override { signs_.reset(); }
    void ShowScore();
    void ShowTimeLeft(int seconds);
    std::string ScoreText() const;

    std::vector<Ref<ChallengeMeasureData>> zones_;
    bool everywhere_ = false;
    Ref<UIPointToPoint> display_;
    std::optional<ChallengeSigns> signs_;
    float shownScore_ = 0;
    int shownSeconds_ = 0;
    double nextScore_ = 0;
};

}  // namespace game
