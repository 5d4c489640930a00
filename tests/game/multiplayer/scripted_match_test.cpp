// Tests the messages from the host of a scripted match to the others, also those of a dishonest host.
#include <cstring>
#include <random>

#include "engine/core/time.h"
#include "engine/physics/physics.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/modes/match/level_delivery.h"
#include "game/modes/match/scripted/hud_mirror.h"
#include "game/modes/match/scripted/world_mirror.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/scripting/scene/engine_scripting.h"
#include "tests/game/multiplayer/two_games.h"

using namespace engine;

namespace game {
namespace {

struct Raw : NetFieldOf<1> {
    using NetFieldOf<1>::NetFieldOf;
    uint32_t* Word() const { return At(); }
};

// The objects that mirror a match's state, between two marks by which the test finds all of their memory.
class MirrorStage final : public NetworkBehaviour, public ScriptHudMirror::Participants, public IScriptParticipants {
public:
    Raw first{this};
    ScriptWorldMirror world{*this};
    ScriptHudMirror hud{*this, *this};
    Raw last{this};

    int SlotOf(Truck) const override { return -1; }
    int LocalSlot() const override { return 1; }
    std::string SlotName(int slot) const override { return std::to_string(slot); }
    void ShowBannerTo(int, const std::string&, float) override {}
    TruckList All() const override { return {}; }
    using Object::Name;
    std::string Name(Truck) const override { return ""; }
    bool IsLocal(Truck) const override { return false; }

    static void Describe(Type<MirrorStage>& t) { t.Name("MirrorStage").Base<NetworkBehaviour>(); }
};

class ScriptedMatchTest : public TwoGamesTest {
protected:
    ScriptedMatchTest() {
        for (const char* name : {"Ramp", "Barrel"}) {
            SceneObject& object = SceneObject::Create(name);
            object.GetTransform().SetPosition({5, 1, name[0] == 'R' ? 0.f : 9.f});
            object.Add<RuntimeEditableEntity>();
            (name[0] == 'R' ? ramp : barrel) = &object.GetTransform();
        }
        for (Ref<SceneObject>& gate : gates) {  // as alike as copies are in the editor
            gate = &SceneObject::Create("Gate");
            gate->GetTransform().SetPosition({-9, 1, &gate == &gates[0] ? 0.f : 9.f});
            gate->Add<RuntimeEditableEntity>();
        }
        Enter(false, 74, {});
        Enter(true, 33, {20, 0, 0});
        if (!isGuest_) FusionUtility::Runner()->Spawn(*Assets::Load<SceneObject>("Stage"));
        Play(0.3);
        stage = Find::First<MirrorStage>();
        view.emplace(*stage, HudLimits::Multiplayer());
        stage->world.Begin();
        if (!isGuest_) stage->world.HostBegin();
    }
    void PlayStage(double seconds) {
        for (int frame = 0; frame < seconds * 60; frame++) {
            if (stage) stage->world.Update(), stage->hud.Update(*view);
            Play(1 / 60.0);
        }
    }

    static int Barrels() {
        return int(std::ranges::count_if(Find::All<RuntimeEditableEntity>(),
                                         [](const auto* entity) { return entity->Name().starts_with("Barrel"); }));
    }

    Ref<Transform> ramp, barrel;
    std::array<Ref<SceneObject>, 2> gates;
    Ref<MirrorStage> stage;
    std::optional<ScriptHudView> view;
};

TEST_F(ScriptedMatchTest, WhatTheHostShowsAndSpawnsTheGuestHasToo) {
    SceneObject* copy = nullptr;
    if (!isGuest_) {
        stage->hud.Text("score", "12 : 3", "top", "title");
        stage->hud.Bar("fuel", 0.5f, "FUEL", "bottom", nullptr);
        copy = stage->world.Spawn(Find::ByName("Barrel"), {0, 4, 0}, {});
        stage->world.SetGravity(3);
    }
    PlayStage(0.5);
    EXPECT_TRUE(view->hud.model.Has("score") && view->hud.model.Has("fuel"));
    EXPECT_FLOAT_EQ(Physics::Gravity().y, -3);
    EXPECT_EQ(Barrels(), 2);

    if (!isGuest_) {  // the other direction
        stage->hud.Clear();
        stage->hud.Bar("fuel", 0.4f, "FUEL", "bottom", nullptr);
        stage->hud.Text("score", "12 : 4", "top", "title");
    }
    PlayStage(0.5);
    EXPECT_TRUE(view->hud.model.Has("score") && view->hud.model.Has("fuel"));

    if (!isGuest_) {
        stage->hud.Remove("score");
        stage->world.Despawn(copy);
    }
    PlayStage(0.5);
    EXPECT_FALSE(view->hud.model.Has("score"));
    EXPECT_EQ(Barrels(), 1);
    for (const auto& gate : gates) {  // of two equal things, the guest must find the right one
        if (!isGuest_) EngineScripting::Sandbox().touched.Raise(*gate), gate->SetActive(false);
        PlayStage(0.5);
        for (const auto& each : gates) EXPECT_EQ(each->ActiveSelf(), each != gate);
        if (!isGuest_) gate->SetActive(true);
        PlayStage(0.5);
    }
    stage->world.End();
    EXPECT_LT(Physics::Gravity().y, -9);
}

TEST_F(ScriptedMatchTest, AHostWhoMakesAllCopiesAnewInEachFrameHoldsUpNobody) {
    for (int i = 0; i < 800; i++) SceneObject::Create("Stave").GetTransform().SetParent(barrel.Get(), Keep::Local);
    double copying = 0;
    const double begin = Time::Real();
    std::array<Ref<SceneObject>, 4> copies;
    for (int frame = 0; frame < 90; frame++) {
        for (auto& copy : copies) {
            if (isGuest_) break;
            if (copy) stage->world.Despawn(copy.Get());
            copy = stage->world.Spawn(&barrel->GetObject(), {0, 4, 0}, {});
        }
        const double before = Time::Real();
        stage->world.Update();
        copying += Time::Real() - before;
        Play(1 / 60.0);
    }
    EXPECT_LT(copying, 0.3 * (Time::Real() - begin));
    PlayStage(3);
    EXPECT_EQ(Barrels(), 1 + int(copies.size())) << "those that stay come at last";
}

TEST_F(ScriptedMatchTest, AHostWhoSaysAnythingDoesNoHarm) {
    std::mt19937 random(7);
    uint32_t *const from = stage->first.Word(), *const to = stage->last.Word();
    const uint32_t known = uint32_t(StableHash("n:Ramp"));
    const uint32_t kWorst[] = {known,      0,          1,          2,          0x7FFFFFFF, 0x80000000,
                               0xFFFFFFFF, 0x7F7FFFFF, 0x7FC00000, 0x42C80000, known};
    bool wasTouched = false;
    for (int round = 0; round < 40; round++) {
        if (!isGuest_)
            for (uint32_t* word = from + 1; word < to; word++)
                *word = round < int(std::size(kWorst)) ? kWorst[round]
                        : round % 2                    ? kWorst[random() % std::size(kWorst)]
                                                       : uint32_t(random());
        if (isGuest_) PlayStage(0.1);
        else Play(0.1);
        wasTouched |= ramp->Position() != Vec3(5, 1, 0) || !ramp->GetObject().ActiveSelf();
    }
    EXPECT_EQ(wasTouched, isGuest_);
    EXPECT_TRUE(std::isfinite(Length(NetworkTruck::local->GetTransform().Position())));
    stage->world.End();
    EXPECT_EQ(ramp->Position(), Vec3(5, 1, 0));
    EXPECT_TRUE(ramp->GetObject().ActiveSelf());
    EXPECT_EQ(barrel->Position(), Vec3(5, 1, 9));
}

TEST_F(ScriptedMatchTest, ALevelArrivesInItsPartsAndNothingElseCountsAsOne) {
    LevelDelivery delivery(*stage);
    const auto arrive = [&](PlayerRef source, int part, uint32_t size, std::size_t count) {
        Bytes bytes(sizeof size + count, std::byte(7));
        std::memcpy(bytes.data(), &size, sizeof size);
        ReliableDataSet set{source, ReliableDataType::Level};
        set.blocks[0] = WrapReliablePayload(stage->Network()->Id(), part, bytes);
        set.total = set.held = set.blocks[0].size();
        FusionLauncher::onDataSetReceivedAction.Raise(set);
    };
    const PlayerRef local = stage->Network()->Session().Local(), sender{local.number == 1 ? 2 : 1};
    ASSERT_EQ(delivery.NextToAsk({sender}, LevelDelivery::MarkOf(Bytes(250'000, std::byte(7)))), sender);
    arrive({7}, 0, 10, 10);              // from another sender
    arrive(sender, 0, 0xFFFFFFFF, 10);   // a huge length
    arrive(sender, 0, 10, 11);           // longer than announced
    arrive(sender, 1, 250'000, 50'000);  // only the last part
    arrive(sender, -1, 10, 10);
    EXPECT_FALSE(delivery.IsWhole());
    arrive(sender, 0, 250'000, 200'000);
    EXPECT_FALSE(delivery.IsWhole());
    arrive(sender, 1, 250'000, 50'000);
    EXPECT_TRUE(delivery.IsWhole());
    EXPECT_EQ(delivery.Level().size(), 250'000u);
}

TEST_F(ScriptedMatchTest, ALargeLevelArrivesWholeEvenIfTheHostWasAskedBeforeHavingIt) {
    const Bytes level(650'000, std::byte(7));
    LevelDelivery delivery(*stage);
    if (!isGuest_) delivery.SendTo({2}), delivery.Update(), delivery.Keep(level);
    else delivery.NextToAsk({PlayerRef{1}}, LevelDelivery::MarkOf(level));
    for (int frame = 0; frame < 300; frame++, Play(1 / 60.0)) delivery.Update();
    EXPECT_TRUE(delivery.Level() == level);
}

}  // namespace
}  // namespace game
