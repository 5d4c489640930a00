#include <gtest/gtest.h>

#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/physics/physics.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "game/scripting/scene/engine_scripting.h"
#include "game/scripting/scene/mod_runtime.h"
#include "game/scripting/scene/world_host.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"
#include "tests/game/scripting/script_run.h"

namespace game::Tests {
namespace {

using namespace engine;

struct Payout : Behaviour {
    static void Describe(Type<Payout>& t) {
        t.Name("Elsewhere.Payout").Base<Behaviour>();
        t.Method("Pay", [](Payout& self) { self.paid = true; });
    }
    bool paid = false;
};

// A level with a crate that has a lid, and a truck that doesn't belong to the level.
struct ScriptScene : EngineTest, IModHost, IScriptLevelObjects {
    ScriptScene() {
        TakeLog();
        crate.Add<BoxCollider>();
        crate.Add<Body>().SetKinematic(true);
        crate.Add<MeshRenderer>().SetSharedMaterial(&paint);
        truck.Add<BoxCollider>();
        truck.GetTransform().SetPosition({10, 0, 0});
        EngineScripting::Options() = {EngineScriptFeature::All, this, [this] { return &world; }};

        ScriptCompileOptions options = EngineScriptConventions::DefaultCompileOptions({"Testing", "System.Collections"});
        options.policy = EngineScriptPolicy::Build(EngineScriptFeature::All);
        options.policy->allowedTypes.push_back("Testing.Log");
        EngineScriptPolicy::AddUsings(options, EngineScriptFeature::All);
        options.limits = {.maxInstructions = 1'000'000,
                          .objectSandbox = &EngineScripting::Sandbox(),
                          .callbacks = &ModSessionCallbacks::Instance()};
        runtime = &ModRuntime::Create(SceneObject::Create("Mods"), *this, {options, EngineScriptValues::PropertyTypes()});
    }
    ~ScriptScene() override {
        DestroyNow(runtime);
        EngineScripting::Options() = {};
    }

    bool IsLevelObject(const Transform& transform) const override { return &transform.GetObject() == &crate; }
    std::vector<SceneObject*> LevelObjects() const override { return {&crate}; }
    std::optional<std::string> Problem(const IModEntry&) override { return {}; }
    SceneObject* ResolveObject(const std::string& stored) override { return Find::ByName(stored); }
    void ShowProblem(const ModProblem& problem) override { problems += problem.Text() + "\n"; }
    Task<Ref<SceneObject>> LoadPrefabAsync(std::string key, Ref<Transform> parent, std::string name) override {
        return Make(key, parent, name);
    }
    static Task<Ref<SceneObject>> Make(std::string key, Ref<Transform> parent, std::string name) {
        co_await NextFrame();
        if (key != "ball") throw InvalidOperation("no such prop");
        co_return &SceneObject::Create(name, parent.Get());
    }

    // Runs the mode, and returns its log, followed by its errors.
    std::string Play(const std::string& source, int frames = 0) {
        mode.source = "public SceneObject crate, truck; " + source;
        runtime->StartSession(&mode, {}, {});
        while (!runtime->PropertiesReady()) Frame();
        runtime->Broadcast("OnModeStart");
        for (int i = 0; i < frames; i++) Frame(), runtime->Tick(1 / 60.f, [] { return true; });
        return TakeLog() + std::exchange(problems, "");
    }
    std::string Do(const std::string& statements) { return Play("void OnModeStart() { " + statements + " }"); }

    SceneObject &crate = SceneObject::Create("Crate"), &lid = SceneObject::Create("Lid", &crate.GetTransform()),
                &truck = SceneObject::Create("Truck");
    Material& paint = *new Material;
    LocalScriptWorldHost world;
    ModRuntime* runtime;
    IModEntry mode{.id = "mode", .path = "m", .values = {{"crate", "Crate"}, {"truck", "Truck"}, {"ballPrefab", "ball"}}};
    std::string problems;
};

TEST_F(ScriptScene, ScriptsReachTheEngine) {
    const Case cases[] = {
        {"Log.Add(crate.GetComponent<Body>().mass); "
         "Log.Add(crate.transform.GetChild(0).GetComponentsInParent<Collider>().Length);",
         "1 1 "},
        {"Body body; if (crate.TryGetComponent<Body>(out body)) Log.Add(body.isKinematic); "
         "Log.Add(crate.GetComponent<Light>());",
         "True null "},
        {"Log.Add(FindObjectsOfType<Collider>().Length); Log.Add(SceneObject.Find(\"Lid\").name); "
         "Log.Add(SceneObject.Find(\"Truck\"));",
         "1 Lid null "},
        {"RaycastHit hit; if (Physics.Raycast(Vec3.up * 5, -Vec3.up, out hit)) Log.Add(hit.collider.name + hit.distance);",
         "Crate4.5 "},
        {"RaycastHit hit; Physics.Raycast(new Vec3(10, 5, 0), -Vec3.up, out hit, 9); Log.Add(hit.collider); "
         "Log.Add(hit.point.y);",
         "null 0.5 "},
        {"Log.Add(Physics.OverlapSphere(Vec3.zero, 50).Length); Log.Add(Physics.CheckSphere(Vec3.zero, float.NaN));",
         "1 False "},
        {"Log.Add(Physics.SphereCast(Vec3.up * 5, 1, -Vec3.up, 2)); Log.Add(Physics.SphereCastAll(Vec3.up * 5, 1, "
         "-Vec3.up).Length);",
         "False 1 "},
        {"Storage.SetInt(\"best\", 7); Log.Add(PlayerPrefs.GetInt(\"best\") + PlayerPrefs.GetInt(\"none\", 10));", "17 "},
        {"Log.Add(Input.Held(Key.Space) || Input.Pressed(\"jump\") || Input.anyHeld); Log.Add(Input.touchCount); "
         "Log.Add(Application.isMobilePlatform);",
         "False 0 False "},
        {"var light = crate.AddComponent<Light>(); light.range = 3; Log.Add(light.range);", "3 "},
    };
    for (const auto& [source, expected] : cases) EXPECT_EQ(Do(source), expected) << source;
}

TEST_F(ScriptScene, WhatIsNotTheirsStaysOutOfReach) {
    const Payout& payout = crate.Add<Payout>();
    const Case cases[] = {
        {"truck.transform.position = Vec3.zero;", "is not part of the script's sandbox"},
        {"Destroy(truck);", "is not part of the script's sandbox"},
        {"Destroy(crate.GetComponent<Body>());",
         "A level object's Body cannot be destroyed; destroy or hide the object instead."},
        {"crate.GetComponent<Camera>();", "Scripts cannot reach the camera."},
        {"crate.AddComponent<MeshRenderer>();", "Scripts can add physics components"},
        {"Log.Add(crate.GetComponent<Behaviour>());", "null"},
        {"crate.SendMessage(\"Pay\"); crate.BroadcastMessage(\"Pay\", 1); Log.Add(\"sent\");", "sent"},
        {"crate.GetComponent<Renderer>().sharedMaterial.color = Colour.white;", "sharedMaterial"},
        {"Physics.gravity = Vec3.up;", "gravity"},
        {"Application.Quit();", "Scripts cannot quit the game."},
        {"System.IO.File.Delete(\"save\");", "Scripts cannot use files; save values with PlayerPrefs."},
        {"for (int i = 0; i < 99; i++) crate.AddComponent<BoxCollider>();", "at most 64 components"},
        {"for (int i = 0; i < 11; i++) Instantiate(crate);", "World.Spawn: at most 10 copies a second"},
        {"for (int i = 0; i < 999; i++) Invoke(\"X\", 1);", "at most 256"},
    };
    for (const auto& [source, expected] : cases) EXPECT_PRED_FORMAT2(testing::IsSubstring, expected, Do(source)) << source;
    EXPECT_FALSE(payout.paid);
    EXPECT_EQ(truck.GetTransform().Position().x, 10);
}

// Sets each member that scripts may use to the worst possible values, and runs some frames after that.
TEST_F(ScriptScene, NoValueThatAScriptCanGiveHarmsTheEngine) {
    const Logged expected;
    const std::vector<std::string> numbers{"float.NaN", "float.PositiveInfinity", "-1e30f", "1e30f", "0", "-1", "1e-30f"};
    const auto worstOf = [&](const TypeRecord& type, std::size_t turn) -> std::string {
        const std::string number = numbers[turn], name(type.Name());
        if (name == "Engine.Vec2") return "new Vec2(" + number + ", " + number + ")";
        if (name == "Engine.Vec3") return "Vec3.one * " + number;
        if (name == "Engine.Vec4" || name == "Engine.Quat" || name == "Engine.Colour")
            return "new " + name + "(" + number + ", " + number + ", 0, 0)";
        if (type.GetKind() == Kind::Bool) return turn % 2 ? "true" : "false";
        if (type.GetKind() == Kind::Text) return turn % 2 ? "\"\"" : "\"/../\"";
        if (type.GetKind() == Kind::Class)
            return turn % 3 == 0 ? "null" : turn % 3 == 1 ? "it" : "crate.GetComponent<" + name + ">()";
        if (type.GetKind() == Kind::Enum || type.GetKind() == Kind::Int32)
            return turn % 2 ? "2147483647" : turn % 4 ? "-1" : "1";
        return type.GetKind() < Kind::Text ? number : "default(" + name + ")";
    };
    std::set<std::string, std::less<>> kinds = EngineScripting::Options().addableComponents;
    kinds.insert({"Engine.Transform", "Engine.MeshRenderer"});
    const ScriptApiPolicy& policy = *runtime->loader.compileOptions.policy;
    truck.GetTransform().SetPosition({0, -0.9f, 0});
    crate.Get<Body>()->SetKinematic(false);
    int uses = 0;
    for (const std::string& kind : kinds)
        for (const TypeRecord* type = Types::Find(kind); type; type = type->Base())
            for (const Member& member : type->Members()) {
                const bool isCall = member.Kind() == MemberKind::Method;
                if (member.IsStatic() || !(isCall || member.CanWrite()) || !policy.IsMemberAllowed(member, !isCall))
                    continue;
                for (std::size_t turn = 0; turn < numbers.size(); turn++, uses++) {
                    std::string use =
                        "it." + std::string(member.Name()) + (isCall ? "(" : " = " + worstOf(member.Type(), turn));
                    if (isCall)
                        for (const Parameter& each : member.Parameters())
                            use += (use.ends_with('(') ? "" : ", ") + worstOf(*each.type, turn);
                    if (std::getenv("SAY_USES")) std::fprintf(stderr, "%s %s\n", kind.c_str(), use.c_str());
                    Play("void OnModeStart() { var copy = Instantiate(crate); var it = copy.GetComponent<" + kind +
                             ">(); if (it == null) it = copy.AddComponent<" + kind + ">(); " + use +
                             (isCall ? "); }" : "; }"),
                         3);
                    world.Dispose();
                }
            }
    EXPECT_GT(uses, 1000);
    EXPECT_EQ(Do("Log.Add(Physics.Raycast(new Vec3(0, -9, 0), Vec3.up));"), "True ");
}

TEST_F(ScriptScene, TheLevelIsAsBeforeWhenTheSessionEnds) {
    const Vec3 gravity = Physics::Gravity();
    EXPECT_EQ(Play("public SceneObject ballPrefab; void OnModeStart() { var lid = crate.transform.GetChild(0); "
                   "lid.SetParent(null); "
                   "crate.transform.position = Vec3.up; crate.layer = 3; crate.GetComponent<Body>().isKinematic = false; "
                   "crate.GetComponent<Renderer>().material.color = Colour.black; Destroy(crate.GetComponent<Collider>()); "
                   "crate.AddComponent<Light>(); Instantiate(ballPrefab, Vec3.up, Quat.identity).name = \"Ball\"; "
                   "Destroy(crate, 0.05f); }",
                   10),
              "");
    world.SetGravity(1);
    EXPECT_TRUE(Find::ByName("Ball"));
    EXPECT_FALSE(crate.ActiveSelf());
    const Ref<Material> own = crate.Get<Renderer>()->SharedMaterial();
    EXPECT_NE(own.Get(), &paint);

    world.Dispose();
    runtime->EndSession();
    Frame();
    EXPECT_EQ(lid.GetTransform().Parent(), &crate.GetTransform());
    EXPECT_EQ(crate.GetTransform().Position(), Vec3());
    EXPECT_TRUE(crate.ActiveSelf() && crate.Layer() == 0 && crate.Get<Body>()->Kinematic() &&
                crate.Get<Collider>()->Enabled());
    EXPECT_EQ(crate.Get<Renderer>()->SharedMaterial(), &paint);
    EXPECT_EQ(crate.GetAll<Component>().size(), 4);
    EXPECT_FALSE(own || Find::ByName("Ball"));
    EXPECT_EQ(Physics::Gravity(), gravity);
}

TEST_F(ScriptScene, CoroutinesAndDelayedCallsTakeTheirTime) {
    const std::string clock = "int frame; void Update() { frame++; } void Say() { Log.Add(frame); } ";
    const Case cases[] = {
        {"IEnumerator A() { Say(); yield return null; Say(); yield return new WaitForSeconds(0.1f); Say(); } void "
         "OnModeStart() { StartCoroutine(A()); }",
         "0 1 7 "},
        {"IEnumerator B() { yield return new WaitUntil(() => frame >= 3); } IEnumerator A() { yield return B(); Say(); "
         "yield return StartCoroutine(B()); Say(); } "
         "void OnModeStart() { StartCoroutine(A()); }",
         "3 5 "},
        {"Coroutine c; IEnumerator A() { while (true) { Say(); if (frame == 2) StopCoroutine(c); yield return null; } } "
         "void OnModeStart() { c = StartCoroutine(A()); }",
         "0 1 2 "},
        {"void Stop() { CancelInvoke(\"Say\"); } void OnModeStart() { InvokeRepeating(\"Say\", 0, 0.05f); Invoke(\"Stop\", "
         "0.125f); }",
         "1 4 7 "},
        {"void Again() { if (frame < 3) Invoke(\"Again\", 0); Say(); } void OnModeStart() { Again(); }", "0 1 2 3 "},
        {"IEnumerator A() { yield return null; throw new Exception(\"oops\"); } void OnModeStart() { StartCoroutine(A()); }",
         "m(1): oops\n"},
        {"IEnumerator A() { while (true) { Say(); yield return null; } } void Update() { if (++frame == 2) "
         "StopCoroutine(\"A\"); } void OnModeStart() { StartCoroutine(\"A\"); }",
         "0 1 "},
        {"IEnumerator B() { yield return null; yield return null; } async void OnModeStart() { await B(); Say(); await new "
         "WaitForSeconds(0.05f); Say(); await StartCoroutine(B()); Say(); }",
         "2 5 7 "},
        {"IEnumerator A(object o) { if (o is int m) { yield return new WaitForSeconds(0.05f); Log.Add(m + 1); } } void "
         "OnModeStart() { StartCoroutine(A(41)); StartCoroutine(A(\"no\")); }",
         "42 "},
        {"async void OnModeStart() { object o = 6; if (o is int m) { await new WaitForSeconds(0.05f); Log.Add(m + 1); } }",
         "7 "},
        {"async void OnModeStart() { await new WaitUntil(() => frame == 2); int[] none = new int[0]; none[1] = 0; }",
         "m(1): Index was outside the bounds of the array.\n"},
    };
    for (const auto& [source, expected] : cases) EXPECT_EQ(Play(clock + source, 12), expected) << source;
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "turned off for this run",
                        Play("IEnumerator B() { yield break; } IEnumerator A() { yield return null; while (true) yield "
                             "return B(); } void OnModeStart() { StartCoroutine(A()); }",
                             2));
}

TEST_F(ScriptScene, ATemplateThatFailsToLoadDoesNotHoldUpTheMode) {
    const Logged expected;
    mode.values["ballPrefab"] = "gone";
    EXPECT_EQ(Play("public SceneObject ballPrefab; void OnModeStart() { Log.Add(ballPrefab); }"), "null ");
}

TEST_F(ScriptScene, SavedEditsReachTheRunningSession) {
    mode.source = "public int laps = 1; void Tell() { Log.Add(laps); }";
    IModEntry mod{
        .id = "mod", .source = "int n; void Tell() { n++; } void OnModeEnd() { Log.Add(\"end\"); }", .path = "mod"};
    runtime->StartSession(&mode, {&mod}, {});
    runtime->Broadcast("Tell");
    ModLiveReload live(*runtime);
    std::string applied;
    const Subscription listening =
        live.applied.Add([&](const std::string& path, const auto& failure) { applied += path + (failure ? "! " : " "); });

    mod.source = "int n; void Tell( {";
    EXPECT_FALSE(live.ApplySaves({&mode, &mod}, true) || live.ApplySaves({&mode, &mod}, true));
    mod.source = "int n; void OnModeStart() { Log.Add(\"kept\" + n); }";
    EXPECT_FALSE(live.ApplySaves({&mode, &mod}, true));
    mode.values["laps"] = "5";
    live.ApplyValues(mode, true);
    runtime->Broadcast("Tell");
    EXPECT_EQ(TakeLog(), "1 end kept1 5 ");
    mode.source += " ";
    EXPECT_TRUE(live.ApplySaves({&mode, &mod}, true));
    EXPECT_EQ(applied, "mod! mod m m ");
}

TEST_F(ScriptScene, AZoneIsTheBoxOfItsPartsAndOpenAtTheTop) {
    crate.GetTransform().SetLocalScale({10, 1, 4});
    EXPECT_TRUE(ScriptZones::ContainsPoint(&crate, {5, 99, 0}));
    EXPECT_FALSE(ScriptZones::ContainsPoint(&crate, {0, -0.6f, 0}) || ScriptZones::ContainsPoint(&lid, {}) ||
                 ScriptZones::Overlaps(&crate, &truck));
    EXPECT_NEAR(ScriptZones::PointDistanceToEdge(&crate, {}), 2, 0.001);
    EXPECT_NEAR(ScriptZones::PointDistanceToEdge(&crate, {0, 0, 5}), -3, 0.001);
    EXPECT_NEAR(ScriptZones::RandomPoint(&crate).y, 0.5, 0.001);
}

TEST_F(ScriptScene, CopiesAreLimitedInNumberAndSize) {
    int made = 0;
    for (int i = 0; i < 40; i++) made += world.Spawn(&lid, {}, {}) != nullptr;
    EXPECT_EQ(made, LocalScriptWorldHost::MaxSpawned);
    world.Dispose();
    while (SceneObject* copy = world.Spawn(&lid, {}, {})) copy->GetTransform().SetParent(&lid.GetTransform(), Keep::World);
    EXPECT_LE(lid.GetAll<Transform>(Where::Below).size(), 1 + LocalScriptWorldHost::MaxParts);
    world.Dispose();
}

}  // namespace
}  // namespace game::Tests
