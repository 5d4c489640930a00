// Lets the game's own drivers race on each arena's lane: alone, within the times of the catalogue, and side by side as in a
// heat. If a stock truck doesn't achieve these times, the test prints the `pace` that the recipe needs.
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <deque>
#include <functional>

#include "content/make/arena/lane.h"
#include "content/make/recipe.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/racingline/checkpoints.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/driving/wheels/wheel.h"
#include "game/levels/objects/level.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {
namespace {

constexpr int kStockTruck = 1002;  // 800 hp
// Metres. With its middle this far beyond the edge, a truck still has a wheel on the lane.
constexpr float kHalfTruck = 1.9f;

class LanesTest : public EngineTest, public testing::WithParamInterface<int> {
protected:
    LanesTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    const LevelAsset& level_ = DatabaseAssets::LevelByIndex(GetParam());

    Node ReadLane() const {
        const Node recipe = make::ReadRecipe("Assets/Scenes/Levels/" + level_.prefab + ".level");
        return *std::ranges::find(recipe.children, "lane", &Node::word);
    }
    const Node lane_ = ReadLane();
    const make::Lane middle_{lane_};

    Level& Load() const {
        const Task<Scene> load = Generator::Levels::Create(level_.prefab, "GameModeDrag");
        while (!load.Done()) Frame();
        Level& arena = *Level::In(Scenes::Find(level_.prefab));
        arena.Initialise(EventInfoType::Drag, false, true);
        return arena;
    }

    struct Racer {
        // Without `power`, it is a player's stock truck.
        Racer(const LanesTest& test, DragLine& lane, DragLine& other, float power = 0)
            : line(*lane.racingLine),
              truck(Generator::Trucks::Create(
                  "racer", power > 0 ? *DatabaseAssets::AllTrucks[6] : *DatabaseAssets::TryGetTruck(kStockTruck),
                  lane.dragStart->Position(), lane.dragStart->Rotation())),
              middle(test.middle_) {
            if (power > 0) truck.Initialise(false, &test.level_, power);
            else truck.Initialise(true);
            truck.Respawn(lane.dragStart->Position(), lane.dragStart->Rotation(), false);
            truck.AddController(driver);
            driver->Initialise(truck, line, *other.racingLine, lane.TrackLength());
        }
        void Go() {
            driver->isInit = true;
            green = float(Time::Now());
            placed = truck.respawnTime;
            CheckpointSetup(
                line, truck,
                [this](int) {
                    if (line.finished) driver->OnCompleteRace();
                },
                green);
        }
        void Watch() {
            if (line.finished) return;
            const Vec3 here = truck.GetTransform().Position();
            const auto away = [&](float metres) { return Distance(middle.At(metres).at, Vec2{here.x, here.z}); };
            float nearest = along;
            // Only near the truck's last place, since another part of the lane may be close by.
            for (float metres = along - 25; metres < along + 25; metres++)
                if (away(metres) < away(nearest)) nearest = metres;
            along = nearest;
            furthestAside = std::max(furthestAside, away(along));
            if (std::exchange(placed, truck.respawnTime) != placed) lost++;
            const auto& body = *truck.chassis->Get<Collider>(Where::Below);
            if (line.currentCheckpoint >= 0 && HasMissedGate(line, line.currentCheckpoint, body)) missed++;
        }
        float Seconds(std::size_t gate) const {
            return line.finished ? line.nodes[std::size_t(line.splits[gate])].checkpointReachTime - green : kInfinity;
        }

        RacingLine& line;
        TruckRoot& truck;
        const make::Lane& middle;
        const std::shared_ptr<InputAIStateMachine> driver = std::make_shared<InputAIStateMachine>();
        float green = 0;
        double placed = 0;
        float along = make::Lane::kStart, furthestAside = 0;  // metres
        int lost = 0, missed = 0;                             // missed: how often a gate was already behind the truck
    };

    void Race(std::deque<Racer>& racers, const std::function<void()>& look = [] {}) const {
        constexpr float kLongest = 60;  // seconds: no race lasts longer
        Run(1.5);
        for (Racer& racer : racers) racer.Go();
        const auto races = [](const Racer& racer) { return !racer.line.finished; };
        for (const double start = Time::Now(); std::ranges::any_of(racers, races) && Time::Now() - start < kLongest;) {
            Run(0.1);
            for (Racer& racer : racers) racer.Watch();
            look();
        }
        for (const Racer& racer : racers) Generator::Trucks::Remove(&racer.truck, false);
        Frame();
    }

    static void ExpectOnLane(const std::deque<Racer>& racers) {
        for (const Racer& racer : racers) {
            EXPECT_TRUE(racer.line.finished);
            EXPECT_EQ(racer.lost, 0) << "he had to be put back";
            EXPECT_EQ(racer.missed, 0) << "he would be told of a missed gate";
            EXPECT_LT(racer.furthestAside, make::Lane::kWidth / 2 + kHalfTruck) << "he left the lane";
        }
    }
};

TEST_P(LanesTest, AreDrivenInTheirTimes) {
    Level& arena = Load();
    std::array<std::array<float, 3>, 2> times;
    for (const bool right : {false, true}) {
        std::deque<Racer> alone;
        alone.emplace_back(*this, right ? *arena.competitor : *arena.player, right ? *arena.player : *arena.competitor);
        Race(alone);
        ExpectOnLane(alone);
        for (std::size_t gate = 0; gate < 3; gate++) times[right][gate] = alone[0].Seconds(gate);
    }
    const Vec3 pace = lane_.Get("pace", Vec3::One());
    float target = 0;
    for (std::size_t gate = 0; gate < 3; gate++) {
        target += level_.minSplit[gate];
        const float left = times[0][gate], right = times[1][gate], time = (left + right) / 2;
        fmt::print("{} gate {}: {:.2f} s and {:.2f} s for {:.2f}, pace {:.3f}\n", level_.prefab, gate + 1, left, right,
                   target, (&pace.x)[gate] * target / time);
        EXPECT_NEAR(time, target, 0.07f * target) << "gate " << gate + 1 << " wants another pace";
        EXPECT_NEAR(left, right, 0.15f * target) << "one side is faster to gate " << gate + 1;
    }
}

// The arrow points from gate to gate. Who follows it straight mustn't leave the lane by more than a truck.
TEST_P(LanesTest, TheWayFromGateToGateLeadsAlongThem) {
    const Level& arena = Load();
    for (const auto& lane : {arena.player, arena.competitor}) {
        const std::vector<TrackNode>& nodes = lane->racingLine->nodes;
        Vec3 from = nodes[0].position;
        for (const TrackNode& gate : nodes) {
            if (!gate.IsGate()) continue;
            for (float share = 0; share < 1; share += 0.1f) {
                const Vec3 here = Lerp(from, gate.position, share);
                float nearest = kInfinity;
                for (const Vec2 middle : middle_.Points())
                    nearest = std::min(nearest, Distance(middle, Vec2{here.x, here.z}));
                EXPECT_LT(nearest, make::Lane::kWidth / 2 + 2 * kHalfTruck) << "before the gate at " << gate.position.x;
            }
            from = gate.position;
        }
        EXPECT_EQ(lane->racingLine->SplitCount(), 3);
    }
}

// The opponents have the power that the arena gives them, and then the highest power in races side by side.
TEST_P(LanesTest, OpponentsStayOnThemSideBySide) {
    Level& arena = Load();
    // In this arena, the row of trucks stands on the lane.
    if (GetParam() == 27) arena.ShowLineup(std::span(DatabaseAssets::AllTrucks).first(11));
    for (const float power : {arena.powerMultiplier, 4.8f}) {
        SCOPED_TRACE(power);
        std::deque<Racer> both;
        both.emplace_back(*this, *arena.player, *arena.competitor, power);
        both.emplace_back(*this, *arena.competitor, *arena.player, power);
        Race(both);
        ExpectOnLane(both);
    }
}

// A beginner who looks ten times a second, and presses keys 0.2 s later. He slows down long before a bend.
class Beginner {
public:
    Beginner(TruckRoot& truck, RacingLine& line, const make::Lane& lane, float careful)
        : truck_(truck), line_(line), lane_(lane), careful_(careful) {
        keys_->isBase = keys_->blocked = false;
        truck.AddController(keys_);
    }
    void Look(float along) {
        const Vec3 velocity = truck_.chassis->Velocity(), here = truck_.GetTransform().Position();
        const float speed = Length(velocity);
        stuck_ = speed < 1 || truck_.GetTransform().Up().y < 0.2f ? stuck_ + 1 : 0;
        if (stuck_ > 20) {  // he presses R to be put back
            const auto& point = line_.GetClosestRespawnPoint(here);
            truck_.Respawn(point.position, Quat::Look(point.forward), false);
            stuck_ = 0;
        }
        const make::Lane::Place goal = lane_.At(along + std::max(kNear, kAhead * speed));
        const Vec2 way = goal.at + goal.Right() * -make::Lane::kTruck - Vec2{here.x, here.z};
        const float wrong = AngleSigned(truck_.GetTransform().Forward(), {way.x, 0, way.y}) -
                            kForesight * truck_.chassis->Spin().y / kRadians;
        const float enough = fingers_.back().steering != 0 ? kRelease : kPress;

        float wanted = 40;  // m/s
        for (float ahead = 0; ahead < 2.5f * speed + 10; ahead += 3) {
            const float bend = std::abs(lane_.At(along + ahead).bend);
            wanted =
                std::min(wanted, std::sqrt(careful_ / std::max(bend, 1e-3f) + 2 * careful_ * std::max(ahead - 10, 0.f)));
        }
        const bool flies =
            std::ranges::none_of(truck_.allWheels, [](const auto& wheel) { return wheel->contact.onGroundDown; });
        fingers_.push_back({flies || std::abs(wrong) < enough ? 0 : std::copysign(1.f, wrong), !flies && speed < wanted,
                            !flies && speed > wanted + 2});
        const Fingers now = fingers_.front();
        fingers_.pop_front();
        keys_->steering = now.steering, keys_->throttle = now.throttle, keys_->braking = now.brake;
    }

private:
    static constexpr float kForesight = 0.4f;         // seconds: he expects the truck to go on turning for a moment
    static constexpr float kPress = 7, kRelease = 3;  // degrees off his way at which he presses and releases a key
    // The point that he aims at: metres ahead, plus the way of so many seconds.
    static constexpr float kNear = 14, kAhead = 1;
    struct Fingers {
        float steering = 0;
        bool throttle = false, brake = false;
    };
    TruckRoot& truck_;
    RacingLine& line_;
    const make::Lane& lane_;
    int stuck_ = 0;        // how often in a row he saw the truck at rest or on its roof
    const float careful_;  // m/s²
    std::shared_ptr<InputBase> keys_ = std::make_shared<InputBase>();
    std::deque<Fingers> fingers_ = std::deque<Fingers>(2);
};

// He must reach the finish at his second attempt at the latest, when he drives more carefully.
TEST_P(LanesTest, ABeginnerWithKeysReachesTheFinish) {
    Level& arena = Load();
    for (const float careful : {3.5f, 3.f}) {
        std::deque<Racer> alone;
        alone.emplace_back(*this, *arena.player, *arena.competitor);
        Beginner beginner(alone[0].truck, alone[0].line, middle_, careful);
        Race(alone, [&] { beginner.Look(alone[0].along); });
        fmt::print("{} beginner: {:.2f} s for {:.2f}, at most {:.1f} m aside\n", level_.prefab, alone[0].Seconds(2),
                   level_.MinDragTime(), alone[0].furthestAside);
        if (alone[0].line.finished) return;
    }
    ADD_FAILURE() << "he does not reach the finish";
}

INSTANTIATE_TEST_SUITE_P(Career, LanesTest, testing::Range(0, 40), testing::PrintToStringParamName());

}  // namespace
}  // namespace game
