#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <map>
#include <optional>

#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/records/database_assets.h"
#include "game/driving/cameras/camera_rotate.h"
#include "game/driving/cameras/camera_smooth_look.h"
#include "game/driving/cameras/settings_game.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/vehicle/truck_hold.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/cameras/drone_camera.h"
#include "game/modes/roam/winner_camera.h"
#include "game/replay/director/director.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/filming/operator_state.h"
#include "game/replay/recorder/replay_recorder.h"
#include "game/run/drag/finish_camera.h"
#include "game/shell/generator.h"
#include "tests/speed/camera_places.h"
#include "tests/speed/chance_driver.h"
#include "tests/speed/lone_pinata.h"
#include "tests/speed/measure.h"
#include "tests/speed/truck_points.h"

using namespace engine;
using game::Generator::Cameras;

namespace game::speed {
namespace {

constexpr double kStep = 0.02, kFilmStep = 0.04;

// Collects figures about the pictures of one camera in one level.
class Tally {
public:
    // The truck counts as lost if less than this share of it is visible. For shots that show something else on purpose, this
    // isn't measured.
    static constexpr float kEnough = 0.6f;

    explicit Tally(std::string camera) : camera_(std::move(camera)) {}

    void Add(double now, double seconds, const Transform& eye, std::optional<TruckPoints::Sight> sight,
             const DrawnLevel& level, Vec3 truck) {
        frames_++;
        if (const SceneObject* const holder = level.Holder(eye.Position()))
            if (inside_++ == 0) firstInside_ = {now, eye.Position(), holder->Name()};
        const float turned = Distance(eye.Forward(), before_.turn * Vec3::Forward()) / kRadians / float(seconds);
        if (before_.known && Distance(eye.Position(), before_.place) < 60 * float(seconds)) {
            turns_.push_back(turned);
            if (turned > fastest_) fastest_ = turned, fastestTurn_ = {now, eye.Position(), {}};
        }
        before_ = {true, eye.Position(), eye.Rotation()};
        judged_ += sight.has_value();
        if (!sight || sight->share >= kEnough) return Found();
        lost_++;
        lostFor_ += seconds;
        last_ = {now, truck, sight->hider ? sight->hider->Name() : "the picture's edge"};
        if (lostFor_ > longest_) longest_ = lostFor_, worst_ = last_;
    }
    void Cut() { before_.known = false; }  // the camera has jumped, so its turn isn't measured. The truck may still be lost
    void End() { Cut(), Found(); }

    void Print(const std::string& place) {
        std::ranges::sort(turns_);
        const auto turn = [&](double share) {
            return turns_.empty() ? 0 : turns_[std::size_t(share * double(turns_.size() - 1))];
        };
        fmt::print(
            "{}\t{}\t{}\t{}\t{}\t{:.2f}\t{}\t{:.0f}\t{:.0f}\t{:.1f}s {:.0f},{:.0f},{:.0f} {}\t{:.1f}s {:.0f},{:.1f},{:.0f} "
            "{}\t{:.2f}s {:.0f},{:.0f},{:.0f}\n",
            place, camera_, frames_, judged_, lost_, longest_, inside_, turn(0.99), turn(0.999), worst_.time, worst_.place.x,
            worst_.place.y, worst_.place.z, worst_.thing, firstInside_.time, firstInside_.place.x, firstInside_.place.y,
            firstInside_.place.z, firstInside_.thing, fastestTurn_.time, fastestTurn_.place.x, fastestTurn_.place.y,
            fastestTurn_.place.z);
    }

private:
    struct Moment {
        double time = 0;
        Vec3 place;
        std::string thing;  // the thing that hid the truck, or that contains the camera
    };

    void Found() {
        constexpr double kLong = 0.3;
        if (lostFor_ > kLong)
            fmt::print(stderr, "{} loses the truck for {:.1f} s until {:.1f} s, at {:.0f},{:.0f},{:.0f}, by {}\n", camera_,
                       lostFor_, last_.time, last_.place.x, last_.place.y, last_.place.z, last_.thing);
        lostFor_ = 0;
    }

    const std::string camera_;
    int frames_ = 0, judged_ = 0, lost_ = 0, inside_ = 0;
    double lostFor_ = 0, longest_ = 0;
    Moment worst_, last_, firstInside_, fastestTurn_;
    std::vector<float> turns_;  // how fast the camera turned, in degrees a second
    float fastest_ = 0;
    struct {
        bool known = false;
        Vec3 place;
        Quat turn;
    } before_;
};

class Bench {
public:
    Bench(std::string name, double seconds) : name_(std::move(name)), place_(OpenCameraPlace(name_)), seconds_(seconds) {
        judge_.SetEnabled(false);
    }

    void Drive(int run) {
        const auto& models = DatabaseAssets::AllTrucks;
        const TruckAsset& model = *models[std::size_t(run * 7 + 3) % models.size()];
        TruckRoot& truck = Generator::Trucks::Create("bench", model, place_.start, place_.heading);
        truck.Initialise(false, nullptr, 3.4f, true);  // the best parts, with which the truck flies farthest
        truck.MoveToGround(place_.start, place_.heading);
        truck.SettleOnSprings();
        SettingsGame::CreateCameras(truck, place_.television, false);
        Game::Run(0.5, kStep);
        DrawnLevel level;
        const TruckPoints points(truck);
        truck.AddController(std::make_shared<ChanceDriver>(run + 1, place_.targets));

        ReplayRecorder recorder(std::span<TruckRoot* const>(std::array{&truck}), &truck, ReplayMeta{}, false);
        recorder.recording->meta.id = name_ + std::to_string(run);
        Subscription sampling = Loop::Add(Stage::Physics, 1000, [&] { recorder.Sample(); });
        Watch(truck, points, level);
        sampling = {};
        level.looseHides = false;
        truck.replayDriven = true;
        truck.hold->HoldForPlacement();
        Film(*recorder.Finish(), truck, points, level);
        level.looseHides = true;
        Photograph(truck, points, level);
        Generator::Trucks::Remove(&truck, false);
        Cameras::ClearAll();
        Game::Run(0.1, kStep);
    }

    void Print() {
        for (auto& [_, tally] : tallies_) tally.Print(name_);
    }

private:
    Tally& Of(const std::string& camera) { return tallies_.try_emplace(camera, camera).first->second; }

    void Watch(TruckRoot& truck, const TruckPoints& points, const DrawnLevel& level) {
        static constexpr std::pair<const char*, const char*> kCameras[] = {{"Follow", "chase"},
                                                                           {"Follow Futher", "chase, wide"},
                                                                           {"Follow Lerped", "chase, loose"},
                                                                           {"TV Cameras", "television"},
                                                                           {"Auto Rotate", "round the truck"},
                                                                           {"DeathCamera", "at the end"},
                                                                           {kWinnerCamera, "winner"},
                                                                           {"Look Frame", "finish"}};
        // A rival for the picture of the finish. It drives the same way, a little later.
        constexpr std::size_t kBehind = 100;  // frames
        std::vector<Vec3> way;
        Transform& rival = SceneObject::Create("Rival").GetTransform();
        rival.SetPosition(truck.GetTransform().Position() - truck.GetTransform().Forward() * 20);
        CreateWinnerCamera(truck, truck.GetTransform());
        Cameras::EnableCamera("Follow");  // the camera that is active before the photograph
        Game::Frame(kStep);
        WatchFinishOf(truck, truck);
        dynamic_cast<CameraSmoothLookFrame&>(*Cameras::Find("Look Frame")).lookAtTarget = &rival;
        for (const auto& [name, _] : kCameras) Cameras::Find(name)->Show(true);
        for (double t = 0; t < seconds_; t += kStep) {
            if (place_.pinata) place_.pinata->Frame(float(kStep));
            Game::Frame(kStep);
            const TruckPoints::Places now = points.Now();
            const Vec3 at = truck.GetTransform().Position();
            way.push_back(at);
            if (way.size() > kBehind) rival.SetPosition(way[way.size() - 1 - kBehind]);
            for (const auto& [name, title] : kCameras) {
                const Camera& camera = *Cameras::Find(name)->selectedCamera;
                Of(title).Add(t, kStep, camera.GetTransform(), TruckPoints::InSight(camera, now, level), level, at);
            }
            if (int(t / kStep) % 300 == 250) poses_.push_back({at, truck.GetTransform().Rotation()});
        }
        for (const auto& [name, _] : kCameras) Cameras::Find(name)->Show(false);
        DestroyNow(&rival.GetObject());
    }

    // Tests the director's film of a replay, and its television camera alone.
    void Film(const ReplayRecording& recording, TruckRoot& shown, const TruckPoints& points, const DrawnLevel& level) {
        using namespace directing;
        FilmSet set(recording, Lens{});
        VoiceMemory voices;
        ReplayEdit edit;
        Direct(set, voices, edit, 0, recording.Duration());
        for (const bool directed : {true, false}) {
            Tally& tally = Of(directed ? "replay" : "replay, television");
            OperatorState camera;
            const ReplayCameraRegion* last = nullptr;
            for (float t = edit.trimStart; t < (edit.trimEnd < 0 ? recording.Duration() : edit.trimEnd); t += kFilmStep) {
                const ReplayCameraRegion* const shot = directed ? edit.RegionAt(t) : nullptr;
                if (std::exchange(last, shot) != shot) tally.Cut();
                View view = camera.Operate(set, t, {shot ? shot->mode : ReplayCameraMode::TV, 0, shot});
                if (!shot || shot->shot != ReplayShot::Crowd) camera.KeepTruckInView(set, t, 0, view);
                judge_.GetTransform().SetPose(view.position, view.rotation);
                judge_.SetFieldOfView(view.fov);
                const Pose truck = set.footage.TruckPose(t, 0).value_or(Pose{});
                // Otherwise the truck would still stand where it was last, maybe around a camera.
                shown.MoveTo(truck.position, truck.rotation);
                const bool counts = !shot || (JudgedOnFraming(shot->shot) && shot->shot != ReplayShot::TwoShot &&
                                              shot->shot != ReplayShot::Rival);
                const auto seen = [&] {
                    return TruckPoints::InSight(judge_, points.At(truck.position, truck.rotation), level);
                };
                tally.Add(t, kFilmStep, judge_.GetTransform(), counts ? std::optional(seen()) : std::nullopt, level,
                          truck.position);
            }
            tally.End();
        }
    }

    // Tests the photo camera and the drone, which start from some of the places where the truck was.
    void Photograph(TruckRoot& truck, const TruckPoints& points, const DrawnLevel& level) {
        auto& orbit = dynamic_cast<CameraRotate&>(*Cameras::Find("Auto Rotate"));
        Random dice(11);
        orbit.lookAtOffset = {0, -1, 0};
        orbit.staysBeforeWalls = true;
        for (const directing::Pose& pose : std::exchange(poses_, {})) {
            truck.MoveTo(pose.position, pose.rotation);
            Game::Frame(kStep);
            orbit.Show(true);
            orbit.Reset();
            orbit.TurnToFreeSide();
            Tally& photo = Of("photo");
            photo.End();
            for (int frame = 0; frame < 50; frame++) {
                orbit.x += 1.5f;
                Game::Frame(kStep);
                photo.Add(Time::Now(), kStep, orbit.GetTransform(),
                          TruckPoints::InSight(*orbit.selectedCamera, points.Now(), level), level, pose.position);
            }
            Fly(orbit.GetTransform(), dice, level, pose.position);
            orbit.Show(false);
        }
    }

    void Fly(const Transform& from, Random& dice, const DrawnLevel& level, Vec3 truck) {
        RuntimeDroneCamera& drone = RuntimeDroneCamera::Create(from.Position(), from.Rotation(), 60);
        drone.GetObject().SetActive(true);
        DroneCamera& flight = *drone.droneCamera;
        Tally& tally = Of("drone");
        tally.End();
        for (int leg = 0; leg < 5; leg++) {
            flight.driveInput = dice.Range(-1.f, 1.f), flight.strafeInput = dice.Range(-1.f, 1.f);
            flight.liftInput = leg & 1 ? -1 : dice.Range(-1.f, 0.5f);
            for (int frame = 0; frame < 100; frame++) {
                Game::Frame(kStep);
                tally.Add(Time::Now(), kStep, flight.droneCam->GetTransform(), std::nullopt, level, truck);
            }
        }
        DestroyNow(&drone.GetObject());
    }

    const std::string name_;
    const CameraPlace place_;
    const double seconds_;
    Camera& judge_ = SceneObject::Create("Judge").Add<Camera>();
    std::vector<directing::Pose> poses_;
    std::map<std::string, Tally> tallies_;
};

}  // namespace

void ShowHowCamerasFare(const std::string& place, double seconds, int runs) {
    const Game game(false);
    Bench bench(place, seconds);
    for (int run = 0; run < runs; run++) bench.Drive(run);
    bench.Print();
}

}  // namespace game::speed
