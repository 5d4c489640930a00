#include "engine/render/material.h"
#include "engine/render/skinned.h"
#include "engine/scene/find.h"
#include "game/driving/damage/tearing/panel_hinge.h"
#include "game/driving/damage/tearing/peel_flap_cloth.h"
#include "game/driving/damage/tearing/seam_line.h"
#include "game/driving/failures/wreckage.h"
#include "tests/game/driving/damage/damage_fixture.h"

namespace game {
namespace {

// Adds a flat sheet of squares with sides of 5 cm. It shares no corners with other sheets.
void AddSheet(MeshData& mesh, Vec3 from, int across, int along) {
    const auto row = uint32_t(across + 1);
    for (int z = 0; z <= along; z++)
        for (int x = 0; x <= across; x++) {
            const auto corner = uint32_t(mesh.points.size());
            mesh.points.push_back(from + Vec3{0.05f * float(x), 0, 0.05f * float(z)});
            mesh.normals.push_back(Vec3::Up());
            if (x && z) mesh.indices.insert(mesh.indices.end(), {corner, corner - row, corner - 1});
            if (x && z) mesh.indices.insert(mesh.indices.end(), {corner - 1, corner - row, corner - row - 1});
        }
}

struct Sheets {
    MeshData mesh;
    TornTriangles body;

    TornTriangles::Torn TearOut(const auto& inside, bool brittle = false) {
        body.Prepare(mesh);
        std::vector<uint8_t> near;
        for (const Vec3 point : mesh.points) near.push_back(inside(point));
        std::vector<uint8_t> destroyed = near;
        return body.Tear(near, destroyed, brittle);
    }
    float FarthestLeft() const {
        float farthest = 0;
        for (uint32_t corner : body.Left()) farthest = std::max(farthest, mesh.points[corner].z);
        return farthest;
    }
};

TEST(TearingTest, WhatIsCutOffGoesWithThePiece) {
    Sheets strip;
    AddSheet(strip.mesh, {}, 4, 30);
    AddSheet(strip.mesh, {0, 0, 1.5f}, 4, 30);  // joined to the rest only because some corners have the same position
    const auto torn = strip.TearOut([](Vec3 p) { return p.z > 1.99f && p.z < 2.21f; });
    EXPECT_EQ(torn.piece.size(), 2 * 4 * 20);
    EXPECT_NEAR(strip.FarthestLeft(), 2, 0.001f);
}

TEST(TearingTest, AMirrorStaysUntilItsHolderGoes) {
    for (const bool belowIt : {false, true}) {
        Sheets door;
        AddSheet(door.mesh, {}, 30, 30);
        const std::size_t mirror = door.mesh.indices.size();
        AddSheet(door.mesh, {1.2f, 0.1f, 1.2f}, 1, 1);
        const Vec3 blow = belowIt ? Vec3{1.2f, 0, 1.2f} : Vec3{0.3f, 0, 0.3f};
        door.TearOut([&](Vec3 p) { return p.y == 0 && Distance(p, blow) < 0.27f; });
        EXPECT_EQ(door.body.IsTorn(mirror), belowIt);
    }
}

TEST(TearingTest, WhatHangsOnFrayedMetalAloneFalls) {
    Sheets door;
    AddSheet(door.mesh, {}, 30, 30);
    door.body.Prepare(door.mesh);
    door.body.Topology();
    std::vector<uint8_t> eaten, destroyed(door.mesh.points.size());
    for (const Vec3 point : door.mesh.points) eaten.push_back(point.x > 0.49f && point.x < 0.61f);
    EXPECT_EQ(door.body.Fray(eaten, destroyed).size(), 2 * 10 * 30) << "the narrow side, with its ragged edge";
    for (std::size_t i = 0; i < door.body.Left().size(); i += 3)
        if (!door.body.IsTorn(i)) EXPECT_GT(door.mesh.points[door.body.Left()[i]].x, 0.59f);
}

TEST(TearingTest, APaneBreaksOutWholeOrNotAtAll) {
    for (const auto [reach, triangles] : {std::pair{0.06f, 0u}, {0.26f, 200u}}) {
        Sheets pane;
        AddSheet(pane.mesh, {}, 10, 10);
        EXPECT_EQ(pane.TearOut([&](Vec3 p) { return p.x < reach; }, true).piece.size(), triangles);
    }
}

TEST(TearingTest, LargeMeshesTearAtTheirFarEndToo) {
    Sheets large;
    AddSheet(large.mesh, {}, 100, 400);
    EXPECT_GT(large.TearOut([](Vec3 p) { return p.z > 19.7f; }).piece.front(), 1u << 16);
}

TEST(TearingTest, APieceIsJudgedByItsShapeAndHangsWhereTheBodyGoesOn) {
    using enum TornPiece::Shape;
    const struct {
        float wide, deep;
        TornPiece::Shape shape;
    } cases[] = {{0.5f, 0.3f, Panel}, {0.8f, 0.1f, Flap}, {0.3f, 0.1f, Shard}};
    for (const auto& [wide, deep, shape] : cases) {
        Sheets sheet;
        AddSheet(sheet.mesh, {}, 30, 30);
        const auto torn = sheet.TearOut([&](Vec3 p) { return p.x < wide + 0.01f && p.z < deep + 0.01f; });
        TornPiece piece = TornPiece::Cut(sheet.mesh, torn.piece, sheet.body);
        EXPECT_EQ(piece.Classify(), shape) << wide;

        const auto seam = FindSeam(piece.border, {});
        ASSERT_TRUE(seam);
        EXPECT_LT(Distance(seam->Centre(), {wide / 2, 0, deep}), 0.001f);
        piece.Subdivide(true);
        piece.MarkBorder();
        for (std::size_t i = 0; i < piece.mesh.points.size(); i++) {
            const Vec3 p = piece.mesh.points[i];
            EXPECT_EQ(piece.mesh.uv2[i].x == 0, std::min({p.x, p.z, wide - p.x, deep - p.z}) < 0.001f);
        }
    }
}

// One blow can break both jaws of an open mouth. The upper one mustn't hang in the air above the seam of the lower one.
TEST(TearingTest, OnlyWhatReachesTheSeamHangsOnIt) {
    for (const auto [gap, falls] : {std::pair{0.4f, true}, {0.08f, false}}) {
        Sheets jaws;
        AddSheet(jaws.mesh, {}, 30, 30);
        AddSheet(jaws.mesh, {0, gap, 0}, 30, 30);
        const auto torn = jaws.TearOut([](Vec3 p) { return p.x < 0.51f && p.z < 0.31f; });
        TornPiece piece = TornPiece::Cut(jaws.mesh, torn.piece, jaws.body);
        const auto seam = FindSeam(piece.border, {});
        ASSERT_TRUE(seam);
        const std::size_t all = piece.mesh.indices.size();
        const MeshData fallen = piece.DropWhatMisses(*seam);
        EXPECT_EQ(fallen.indices.size(), falls ? all / 2 : 0) << gap;
        EXPECT_EQ(piece.mesh.indices.size(), all - fallen.indices.size());
        if (falls) EXPECT_NEAR(piece.mesh.box.centre.y, seam->Centre().y, 0.001f);
    }
}

TEST(TearingTest, ALampFallsWithItsGlassAndApartFromTheMirror) {
    MeshData loose;
    AddSheet(loose, {1, 0, 0}, 1, 1);
    AddSheet(loose, {}, 6, 2);
    AddSheet(loose, {0.02f, 0.008f, 0.02f}, 4, 1);
    const std::vector<MeshData> parts = Apart(loose);
    ASSERT_EQ(parts.size(), 2);
    EXPECT_EQ(parts[0].indices.size(), 6 * (6 * 2 + 4 * 1));
    EXPECT_EQ(parts[1].indices.size(), 6);
}

// What one blow has loosened stood on the empty corners of a common box, for good.
TEST_F(DamageTest, WhatHasFallenOffLiesOnTheGround) {
    for (const Vec3 at : {Vec3{1, 0.6f, 1.5f}, {-1, 0.6f, 1.5f}, {0.6f, 0.8f, 2.2f}})
        for (DamageTarget* part : Parts()) part->DeformMesh(Blow(at, Normalise(Vec3{-at.x, 0, -at.z})));
    Run(8);
    int fallen = 0;
    for (const Wreckage* piece : Find::All<Wreckage>()) {
        const auto* shape = piece->Get<MeshFilter>();
        if (!shape) continue;
        fallen++;
        for (const MeshData& part : Apart(shape->SharedMesh()->Data())) {
            float lowest = kInfinity;
            for (const Vec3 point : part.points) lowest = std::min(lowest, piece->GetTransform().PointToWorld(point).y);
            EXPECT_NEAR(lowest, 0, 0.05f) << piece->Name();
        }
    }
    EXPECT_GT(fallen, 3);
}

class PanelTest : public DamageTest {
protected:
    static constexpr Vec3 kLeftSide{-1, 0.7f, -1.2f};

    PanelHinge& TearAPanel() {
        Run(0.3);
        shell_.DeformMesh(Blow(kLeftSide, Vec3::Right()));
        Run(0.1);
        const auto panels = Find::All<PanelHinge>();
        if (panels.empty()) throw Error("No panel hangs");
        return *panels[0];
    }
    static Bounds Drawn(const HangingPiece& piece) { return Bounds::Around(piece.Get<SkinnedMeshRenderer>()->Points()); }
};

TEST_F(PanelTest, OpensOutwardsAndStaysOnATruckThatIsPutElsewhere) {
    PanelHinge& panel = TearAPanel();
    const Vec3 closed = panel.GetTransform().PointToWorld(panel.Get<DamagePiece>()->mesh->Data().box.centre);
    EXPECT_LT(Drawn(panel).centre.x, closed.x);

    truck_.MoveToGround({100, 1, 50}, Quat::Euler({0, 90, 0}));
    for (int frame = 0; frame < 60; frame++) {
        Frame();
        ASSERT_LT(Length(Drawn(panel).half), 1.2f);
    }
    EXPECT_LT(Distance(truck_.GetTransform().Position(), {100, 1, 50}), 0.5f);
}

// Replays put their trucks from place to place.
TEST_F(PanelTest, SwingsWhenAPlacedTruckBrakesButNotWhenItJumps) {
    PanelHinge& panel = TearAPanel();
    truck_.chassis->SetKinematic(true);
    const Transform& bone = Find::ByName("SwingBone")->GetTransform();
    Vec3 place = truck_.GetTransform().Position();
    const auto swing = [&](float speed) {  // by how many degrees, in the next half second
        const Quat before = bone.LocalRotation();
        float most = 0;
        for (int frame = 0; frame < 30; frame++) {
            place += truck_.GetTransform().Forward() * speed * Time::Delta();
            truck_.GetTransform().SetPosition(place);
            Frame();
            most = std::max(most, Angle(before, bone.LocalRotation()));
        }
        return most;
    };
    for (int i = 0; i < 6; i++) swing(15);
    place += Vec3{80, 10, 0};
    EXPECT_LT(swing(15), 3);
    EXPECT_GT(swing(0), 10);
    EXPECT_FALSE(panel.Detached());
}

TEST_F(PanelTest, SurvivesItsFirstSecondAndThenAHardBlowTakesItOff) {
    PanelHinge& panel = TearAPanel();
    std::vector<int> broken;
    const Subscription heard = shell_.onPieceBroke.Add([&](int, int seq) { broken.push_back(seq); });
    panel.Hit(500);
    EXPECT_FALSE(panel.Detached());
    Run(1);
    panel.Hit(500);
    panel.Detach();
    EXPECT_EQ(broken, std::vector{0});
    Run(3);
    EXPECT_LT(panel.Get<Renderer>()->WorldBounds().centre.y, 0.6f) << "it lies on the ground";
    EXPECT_FALSE(Find::ByName("SwingBone"));
}

TEST_F(PanelTest, AnotherPlayersTruckTearsTooButBreaksOnlyWhenItIsTold) {
    shell_.suppressStructuralDamage = true;
    PanelHinge& panel = TearAPanel();
    Run(1);
    panel.Hit(500);
    EXPECT_FALSE(panel.Detached());
    shell_.BreakPieceRemote(0);
    EXPECT_TRUE(panel.Detached());
}

TEST_F(PanelTest, LooksAsBatteredAsBeforeOnceItsTruckIsRepaired) {
    const Ref<SceneObject> panel = &TearAPanel().GetObject();
    const auto isShown = [&] { return shell_.Get<Renderer>()->SharedMaterial()->Keyword("_DAMAGED"); };
    shell_.Get<Renderer>()->OwnMaterial().SetKeyword("_DAMAGED", true);  // set as in a game that draws pictures
    shell_.RestoreTarget();
    Run(0.1);
    EXPECT_EQ(panel->Get<Renderer>()->SharedMaterial(), shell_.Get<Renderer>()->SharedMaterial());
    EXPECT_TRUE(isShown());
    DestroyNow(panel.Get());
    shell_.RestoreTarget();
    EXPECT_FALSE(isShown());
}

TEST_F(PanelTest, ABreakThatArrivesEarlyWaitsForItsPiece) {
    shell_.BreakPieceRemote(0);
    EXPECT_TRUE(TearAPanel().Detached());
}

TEST_F(PanelTest, IsSavedAndHangsAgainWithItsNumber) {
    TearAPanel();
    const DamageTarget::DamageInfo saved = DamageTarget::GetDamageInfo(1, Parts());
    DamageTarget::Repair(nullptr, Parts());
    Run(0.1);
    EXPECT_TRUE(Find::All<PanelHinge>().empty());

    ASSERT_TRUE(DamageTarget::TryApplyMeshState(saved, Parts()));
    shell_.SeedReplayPanelSeqs({{5}, 9});
    Run(0.1);
    EXPECT_EQ(shell_.HangingPanelSeqs().panels, std::vector{5});
    const auto before = *UnpackMeshState(saved.meshState),
               after = *UnpackMeshState(DamageTarget::SerializeMeshState(Parts()));
    EXPECT_EQ(after[0].torn, before[0].torn);
    EXPECT_EQ(after[0].destroyed, before[0].destroyed);
    EXPECT_EQ(after[0].panels.at(0).points, before[0].panels.at(0).points);
    EXPECT_EQ(after[0].panels.at(0).vertA, before[0].panels.at(0).vertA);
    EXPECT_EQ(DamageTarget::GetDamageInfo(1, Parts()).scrapeStamps.size(), saved.scrapeStamps.size());
}

TEST_F(DamageTest, ANarrowStripPeelsAndFlutters) {
    MeshData strip;
    AddSheet(strip, {}, 2, 60);
    SceneObject& object = SceneObject::Create("Strip", &truck_.GetTransform());
    object.Add<MeshFilter>().SetSharedMesh(&Mesh::Create("Strip", strip));
    object.Add<BoxCollider>().SetEnabled(false);
    object.Add<DamageTarget>().DeformMesh(Blow({0.05f, 0, 2.8f}, {0, -0.01f, 0}));
    Run(0.1);
    ASSERT_EQ(Find::All<PeelFlapCloth>().size(), 1);
    PeelFlapCloth& flap = *Find::All<PeelFlapCloth>()[0];
    flap.Hit(100);
    EXPECT_FALSE(flap.Detached()) << "not at once";
    Run(2.5);
    flap.Hit(100);
    flap.Hit(100);
    EXPECT_TRUE(flap.Detached());
    EXPECT_TRUE(flap.Get<Body>());
}

TEST_F(DamageTest, LampsAndStrutsFallWithTheMetalThatTheySitOn) {
    const auto add = [&](const char* name, Vec3 from, int size) -> DamageTarget& {
        MeshData sheet;
        AddSheet(sheet, from, size, size);
        SceneObject& object = SceneObject::Create(name, &truck_.GetTransform());
        object.Add<MeshFilter>().SetSharedMesh(&Mesh::Create(name, sheet));
        object.Add<BoxCollider>().SetEnabled(false);
        return object.Add<DamageTarget>();
    };
    // The roof has no corners right at the strut
    DamageTarget &roof = add("Roof", {}, 40), &lamp = add("Lamp", {0.3f, 0.05f, 0.3f}, 2),
                 &strut = add("Strut", {0.3f, 0.2f, 0.3f}, 2);
    lamp.brittle = strut.brittle = true;
    roof.neighbours = {&lamp, &strut};
    const auto isThere = [](const DamageTarget& part) {
        return std::ranges::count(part.Get<MeshFilter>()->SharedMesh()->Data().indices, 0u) < 24;
    };
    roof.DeformMesh(Blow({1.6f, 0, 1.6f}, {0, -0.01f, 0}));
    Run(0.1);
    EXPECT_TRUE(isThere(lamp) && isThere(strut)) << "the hole is elsewhere";
    roof.DeformMesh(Blow({0.35f, 0, 0.35f}, {0, -0.01f, 0}));
    Run(0.1);
    EXPECT_FALSE(isThere(lamp));
    EXPECT_FALSE(isThere(strut));
}

// Thin plates would never stop to tremble on the ground, and each would need a body in physics.
TEST_F(DamageTest, WhatFellOffComesToRestBecomesSceneryAndMakesRoom) {
    const auto drop = [](Vec3 at) -> SceneObject& {
        SceneObject& plate = SceneObject::Create("Plate");
        plate.GetTransform().SetPosition(at);
        plate.Add<BoxCollider>().SetSize({0.6f, 0.04f, 0.4f});
        plate.Add<Body>().SetSpin({3, 1, 0});
        plate.Add<Wreckage>();
        return plate;
    };
    const Ref onGround = &drop({5, 1, 0}), onRoof = &drop(truck_.GetTransform().Position() + Vec3{0, 4, 0});
    Run(3);
    EXPECT_TRUE(onGround->Get<Body>()->Asleep());
    Run(7);
    EXPECT_FALSE(onGround->Get<Body>());
    EXPECT_NEAR(onGround->GetTransform().Position().y, 0.02f, 0.03f);
    const bool stillUp = onRoof->GetTransform().Position().y > 1;
    EXPECT_EQ(onRoof->Get<Body>() != nullptr, stillUp);  // it keeps its body, since the truck may drive away below it

    for (std::size_t i = 0; i < Wreckage::most; i++) drop({10 + float(i), 1, 0});
    Run(0.1);
    EXPECT_FALSE(onGround);
}

// The ground of arenas is a surface without volume. Pieces no larger than a hand could bounce on it for ever.
TEST_F(DamageTest, SmallPiecesAndChainsComeToRestOnASurfaceToo) {
    constexpr float kHigh = 20;
    SceneObject& ground = SceneObject::Create("Surface");
    ground.GetTransform().SetPosition({0, kHigh, 0});
    MeshData square;
    square.points = {{-9, 0, -9}, {-9, 0, 9}, {9, 0, 9}, {9, 0, -9}};
    square.indices = {0, 1, 2, 0, 2, 3};
    ground.Add<MeshCollider>().SetSharedMesh(&Mesh::Create("Surface", square));
    const auto add = [](Vec3 at, Vec3 size, Transform* parent) -> Body& {
        SceneObject& piece = SceneObject::Create("Piece", parent);
        piece.GetTransform().SetPosition(at);
        piece.Add<BoxCollider>().SetSize(size);
        auto& body = piece.Add<Body>();
        body.SetContinuous(true);
        body.SetMaxPushOut(2);
        body.SetSpin({5, 9, 2});
        return body;
    };
    const Ref small = &add({4, kHigh + 1, 0}, {0.08f, 0.04f, 0.1f}, nullptr);
    small->GetObject().Add<Wreckage>();

    SceneObject& chain = SceneObject::Create("Chain");
    const Ref first = &add({-4, kHigh + 1, 0}, {0.5f, 0.1f, 0.3f}, &chain.GetTransform());
    const Ref second = &add({-4, kHigh + 1, 0.4f}, {0.5f, 0.1f, 0.3f}, &chain.GetTransform());
    first->GetObject().Add<CharacterJoint>().SetConnected(second.Get());
    chain.Add<Wreckage>();

    // One end of this piece is below the surface, and would pull at the other end for ever.
    SceneObject& caught = SceneObject::Create("Caught");
    const Ref above = &add({0, kHigh + 0.2f, 4}, {0.5f, 0.1f, 0.3f}, &caught.GetTransform());
    const Ref below = &add({0, kHigh - 3.2f, 4}, {0.5f, 0.1f, 0.3f}, &caught.GetTransform());
    above->GetObject().Add<CharacterJoint>().SetConnected(below.Get());
    caught.Add<Wreckage>();

    Run(12);
    EXPECT_FALSE(small) << "it is scenery";
    EXPECT_FALSE(first || second);
    EXPECT_TRUE(chain.Get<Wreckage>()->Settled());
    Run(12);
    EXPECT_FALSE(above || below);
}

}  // namespace
}  // namespace game
