#pragma once

#include <optional>
#include <string_view>

#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

enum class ChallengeType {
    PeakHeight,
    JumpDistance,
    TopSpeed,
    LongestAirtime,
    DistanceTravelled,
    LongestWheelie,
    HardestLanding,
    MostCarnage
};
void Describe(engine::Type<ChallengeType>&);

namespace ChallengeMetrics {
std::string_view Label(ChallengeType);
std::string_view Units(ChallengeType);
bool IsSum(ChallengeType);  // true: the sum of all zones' Accumulated counts; false: the greatest Best
}  // namespace ChallengeMetrics

// A trigger inside which a challenge is measured. The rules of the challenge sample it while their truck is inside.
class ChallengeMeasureData final : public BaseInspectableData {
public:
    bool IsPlayerInside(const TruckRoot*) const;
    void ResetMeasurement();
    void Sample(const TruckRoot&, ChallengeType);
    float Best() const { return best_; }
    float Accumulated() const { return accumulated_; }

    std::string DataGuid() const override { return "challenge_measure_data"; }
    void OnTriggerEnter(engine::Collider&) override;
    void OnTriggerExit(engine::Collider&) override;
    static void Describe(engine::Type<ChallengeMeasureData>&);

private:
    // A flight, wheelie or other stunt that is still going on. It is dropped when the truck leaves.
    struct Stint {
        std::optional<engine::Vec3> takeoff, last;  // seen from above: their height is 0
        std::optional<double> since;                // when the present flight or wheelie began
        std::optional<int> hits;
    };

    void Reach(float value) { best_ = std::max(best_, value); }
    void Time(bool lasts);
    void MeasureJump(bool flies, engine::Vec3 onMap);
    void CountHits(int hits);

    Occupants<TruckRoot> membership_;
    float best_ = 0, accumulated_ = 0;
    Stint stint_;
};

}  // namespace game
