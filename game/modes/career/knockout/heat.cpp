#include "game/modes/career/knockout/heat.h"

#include <numeric>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/data/store/levels.h"
#include "game/data/store/trucks.h"
#include "game/driving/cameras/camera_smooth_look.h"
#include "game/driving/damage/damage_controller.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/hud/digits.h"
#include "game/driving/hud/drag/drag_display.h"
#include "game/driving/hud/drag/splits.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/input/ai_input.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/driving/vehicle/drivetrain.h"
#include "game/framework/localization/clock_texts.h"
#include "game/levels/objects/level.h"
#include "game/modes/career/knockout/invented_runs.h"
#include "game/run/player_truck.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {

// Seconds.
static constexpr float kTimeLimit = 60, kWaitForOpponent = 5, kRollOut = 2;
static constexpr float kBoostWindow = 0.2f, kBoost = 2, kAfterRespawn = 0.8f, kLeadInterval = 0.3f;

static void SetSplitSign(Vec3 gate, bool passed) {
    DragSplitsEntity* nearest = nullptr;
    float least = 25;
    for (DragSplitsEntity* sign : Find::All<DragSplitsEntity>())
        if (const float away = Distance(sign->GetTransform().Position(), gate); away < least) least = away, nearest = sign;
    if (nearest) passed ? nearest->Passed() : nearest->NotYetPassed();
}

static float BestTime(int level, bool sideBySide) {
    return sideBySide ? Database::FindBestSideBySideResult(level).value_or(SideBySideResult()).Total()
                      : Database::FindBestDragResult(level).value_or(DragResult()).Total();
}

// ---- Before the start

Heat::Heat(Setting given, Fixture::Pair pair)
    : competitorOne(*Database::Truck(pair.one.truck)),
      competitorTwo(*Database::Truck(pair.two.truck)),
      setting(std::move(given)),
      pair(pair),
      playerLine(*setting.level.player->racingLine),
      competitorLine(*setting.level.competitor->racingLine),
      competitorReactionTime(Random::Shared().Range(0.05f, 0.25f)) {
    playerLine.ResetRun();
    competitorLine.ResetRun();
    for (const TrackNode& node : playerLine.nodes)
        if (setting.sideBySide && node.IsGate() && !node.isFinishLine) SetSplitSign(node.position, false);
    setting.display.dragSplits->bestTime->SetText(
        TimeHelperS::SSmmmDot(BestTime(setting.levelAsset.OID, setting.sideBySide)));
    PlacePlayer();
    PlaceCompetitor();
}

Heat::~Heat() {
    for (Delayed* timer : {&endDragRaceDelay, &allowThrottleDelay, &removeBoostDelay}) timer->Cancel();
    finishBoostDelay.Run();
    KRBRacingLine::CheckpointBehaviour::DestroyAll();
    if (UIButtonDrive* controls = UIButtonDrive::Instance()) controls->DeinitialiseArrow();
    for (const Ref<CarController>& truck : {player, competitor}) {
        if (!truck) continue;
        truck->inputController->DeInitialise(*truck);
        truck->AddController(std::make_shared<InputNone>());
    }
}

void Heat::PlacePlayer() {
    const Transform& start = *setting.level.player->dragStart;
    const auto truckLoaded = [&](CarController& truck, int) {
        player = &truck;
        SetUpPlayerTruck(truck, start, setting.level.levelCameras.front()->Parent(), &setting.levelAsset);
    };
    if (Generator::Trucks::PlayerTruck) truckLoaded(*Generator::Trucks::PlayerTruck, 0);
    else
        Generator::Trucks::Create("player", competitorOne, start.Position(), Heading(start),
                                  {.callBack = truckLoaded, .loadDamage = true});
    player->damageController->RemoveDamage(50);
}

void Heat::PlaceCompetitor() {
    const DragLine& lane = *setting.level.competitor;
    const Transform& start = *lane.dragStart;
    competitor = &Generator::Trucks::Create("competitor", competitorTwo, start.Position(), Heading(start), {.id = 1});
    const float power = DragDifficulty::Get(setting.levelAsset.OID) * setting.level.powerMultiplier;
    competitor->Initialise(false, &setting.levelAsset, power, setting.sideBySide);
    competitor->MoveToGround(start.Position(), Heading(start));
    competitor->SettleOnSprings();

    const auto driver = std::make_shared<InputAIStateMachine>();
    competitor->AddController(driver);
    driver->Initialise(*competitor, competitorLine, playerLine, lane.TrackLength());
    if (!setting.sideBySide) setting.level.HideFromLineup(competitorTwo.OID);
}

void Heat::BeginStaging() {
    phase = Phase::Lights;
    setting.display.splitMenu->SetVisibility(true);
    setting.display.gadgetMenu->SetVisibility(true);
    setting.display.ShowGadget();
    iphone = HandOverToPlayer(*player, this);
    iphone->Initialise(*player, playerLine, setting.level.player->TrackLength());
    if (!setting.sideBySide) iphone->SetDefaultTCSState(true);
    setting.display.dragLights->Show(0.5f);
    setting.display.dragLights->Drag(2 + Random::Shared().Range(0.5f, 1.f));
}

// ---- The start

void Heat::OnLightChanged(UILights::Side side, UILights::Lights lights) {
    if (phase == Phase::Lights && side == UILights::Side::Right && lights == UILights::Lights::Go) Go();
}

void Heat::Go() {
    phase = Phase::Dragging;
    startTime = Time::Now();
    ResultIn(kTimeLimit);
    setting.display.dragSplits->Begin(startTime);
    setting.display.dragSplits->allowSplitUpdate = true;
    setting.display.dragLights->Hide(3);

    const auto referee = [this](RacingLine& line, CarController& truck, void (Heat::*reached)(const TrackNode&)) {
        KRBRacingLine::CheckpointSetup(
            line, truck, [this, &line, reached](int node) { (this->*reached)(line.nodes[std::size_t(node)]); },
            float(startTime));
    };
    referee(competitorLine, *competitor, &Heat::CheckpointReachedCompetitor);
    referee(playerLine, *player, &Heat::CheckpointReachedPlayer);
    competitor->trickController->Enable();
    competitor->inputController->isInit = true;
    Launch();

    CameraBase* const view = Generator::Cameras::CurrentCamera();
    if (view && playerLine.currentCheckpoint >= 0)
        UIButtonDrive::Instance()->InitialiseArrow(view->GetObject(),
                                                   playerLine.nodes[std::size_t(playerLine.currentCheckpoint)].position);
    setting.onGo();
}

void Heat::Launch() {
    if (reactionTime < 0) return AllowThrottle(Random::Shared().Range(0.2f, 0.4f));
    addingBoost = iphone->AllowInput = true;
    player->drivetrain->SetAllowClutch(true);
    removeBoostDelay = setting.mode.Delay(kBoostWindow, [this] {
        if (std::exchange(addingBoost, false)) setting.display.dragLights->React(false);
    });
}

void Heat::AllowThrottle(float delay) {
    iphone->AllowInput = false;
    allowThrottleDelay.Cancel();
    allowThrottleDelay = setting.mode.Delay(delay, [this] { iphone->AllowInput = true; });
}

void Heat::AllowedBoost() {
    addingBoost = false;
    player->drivetrain->launchBoost = 1;
    finishBoostDelay = setting.mode.Delay(kBoost, [drivetrain = player->drivetrain] {
        if (drivetrain) drivetrain->launchBoost = 0;
    });
    setting.display.dragLights->Flash(1.5f);
    setting.display.dragLights->React(true);
}

void Heat::ManualFixedUpdate() {
    const bool firstPress = iphone && iphone->RawThrottle > 0 && reactionTime == 0;
    if (phase == Phase::Lights && firstPress) {
        reactionTime = -1;
        setting.display.TooEarly();
    }
    if (phase != Phase::Dragging) return;
    if (firstPress) {
        reactionTime = float(Time::Now() - startTime);
        setting.display.DisplaySplit(TimeHelperS::SmmmDot(reactionTime));
        setting.display.dragSplits->reaction->SetText(TimeHelperS::SmmmDot(reactionTime));
    }
    setting.display.dragSplits->ManualFixedUpdate();
}

// ---- The race

void Heat::ManualUpdate() {
    if (addingBoost && iphone->throttle > 0) AllowedBoost();
    if (phase == Phase::Dragging && !competitorLine.Finished && Time::Reached(lastUpdateLead + kLeadInterval))
        UpdatePositions();
}

void Heat::UpdatePositions() {
    lastUpdateLead = Time::Now();
    player->ManualSlowUpdate();
    UIDragSplits& panel = *setting.display.dragSplits;
    panel.Positions(player->inputController->trackPercentage, competitor->inputController->trackPercentage,
                    competitorLine.Path().Length());
    panel.UpdateLead();
}

void Heat::Respawn() {
    const auto& point = playerLine.GetClosestRespawnPoint(player->chassis->GetTransform().Position());
    player->Respawn(point.position, Quat::Look(point.forward), false);
    AllowThrottle(kAfterRespawn);
}

void Heat::CheckpointReachedPlayer(const TrackNode& node) {
    UIButtonDrive& controls = *UIButtonDrive::Instance();
    if (playerLine.currentCheckpoint >= 0)
        controls.ArrowPosition(playerLine.nodes[std::size_t(playerLine.currentCheckpoint)].position);
    if (setting.sideBySide && !node.isFinishLine) SetSplitSign(node.position, true);
    if (phase != Phase::Dragging || !node.IsTimed()) return;
    setting.display.DisplaySplit(TimeHelperS::SSmmmDot(node.checkpointReachTime - float(startTime)));
    if (!node.isFinishLine) return;

    phase = Phase::Finished;
    controls.DeinitialiseArrow();
    WatchCompetitor();
    ResultIn(competitorLine.Finished ? kRollOut : kWaitForOpponent);
}

void Heat::CheckpointReachedCompetitor(const TrackNode& node) {
    if (!node.isFinishLine) return;
    competitor->inputController->blocked = true;
    competitor->AIStateController()->OnCompleteRace();
    if (phase == Phase::Finished) ResultIn(kRollOut);
}

void Heat::WatchCompetitor() {
    using Generator::Cameras;
    CameraSmoothLookFrame& camera = Cameras::CreateLookFrame("Look Frame", *competitor, competitor->chassis->GetTransform(),
                                                             player->chassis->GetTransform(), *player->chassis, false);
    camera.distance = 5;
    camera.height = 3;
    camera.damping = 1.2f;
    camera.rotationDamping = 3;
    camera.trackingLead = 0.5f;
    if (const CameraBase* before = Cameras::CurrentCamera())
        camera.GetTransform().SetPose(before->GetTransform().Position(), before->GetTransform().Rotation());
    Cameras::EnableCamera("Look Frame");
}

// ---- The result

void Heat::ResultIn(float seconds) {
    endDragRaceDelay.Cancel();
    endDragRaceDelay = setting.mode.Delay(seconds, setting.onOver);
}

static HeatFacts::Lane Read(const RacingLine& line, float reactionTime) {
    HeatFacts::Lane lane{.finished = line.Finished && line.splits.size() == 3, .reactionTime = reactionTime};
    for (std::size_t i = 0; i < std::min(line.splits.size(), lane.splits.size()); i++)
        lane.splits[i] = line.nodes[std::size_t(line.splits[i])].checkpointSplitSpan;
    return lane;
}

const HeatResult& Heat::Judge(bool givenUp) {
    phase = Phase::Judged;
    forfeit = givenUp;
    competitorCounts = forfeit || competitorLine.Finished;
    endDragRaceDelay.Cancel();
    const std::vector<float> estimates = competitorLine.CalculateSplitTimes();
    return result.emplace(
        HeatFacts{Read(playerLine, reactionTime), Read(competitorLine, competitorReactionTime), forfeit,
                  InventSplits(setting.levelAsset, competitorTwo), std::reduce(estimates.begin(), estimates.end())},
        setting.levelAsset);
}

// Who has reached the finish while the result was shown has his time after all.
void Heat::SetPair(Fixture& fixture) const {
    const auto run = [this](Fixture::Entrant entrant, const CarController& truck, HeatFacts::Lane lane) {
        if (!lane.finished) lane.splits.fill(float(setting.levelAsset.allowedTime / 3));
        return Fixture::Run{entrant, lane.splits, truck.trickController->Total, lane.reactionTime, lane.finished};
    };
    HeatFacts::Lane one = Read(playerLine, reactionTime), two = Read(competitorLine, competitorReactionTime);
    one.finished &= !forfeit;
    if (competitorCounts) two = {result->competitorLine, true, competitorReactionTime};
    fixture.SetPair(run(pair.one, *player, one), run(pair.two, *competitor, two));
}

}  // namespace game
