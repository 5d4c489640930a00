// Objects of the scene, and values of the program:
//     object disable NAME              or enable, freeze, unclip, clip; and: object teleport NAME 0 5 0
//     object freeze NAME alone         without what belongs to it; and with for=2, it must be there within two seconds
//     object restore NAME              takes back all of that; without a name, of all objects
//     get value Time.scale             a static member, and what lies in it, into the log
//     expect value Time.scale 0.5 for=5    it is so within five seconds; without a number or text, it has changed by then
#include <fmt/format.h>

#include <algorithm>
#include <functional>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/framework/qa/test_reset.h"
#include "game/qa/automation/outcome.h"
#include "game/qa/automation/search.h"
#include "game/qa/remote/static_path.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

// What was done to an object. It is put right once, by "object restore" or by the script that has this.
struct ObjectTrick : std::enable_shared_from_this<ObjectTrick> {
    explicit ObjectTrick(SceneObject& object) : object(&object) {}
    virtual ~ObjectTrick() = default;

    void Restore() {
        for (const std::function<void()>& undo : std::exchange(undos, {}))
            if (object) undo();
    }
    static void Describe(Type<ObjectTrick>& t) {
        t.Name("VYRGames.SnagwireSdk.ObjectTrick");
        t.Method("Restore", &ObjectTrick::Restore);
        t.Method("Dispose", &ObjectTrick::Restore);
        t.Property("Count", [](ObjectTrick& self) { return self.count; });
    }

    const Ref<SceneObject> object;
    std::vector<std::function<void()>> undos;
    int count = 0;  // how many bodies or colliders it changed
};

struct ActiveState : ObjectTrick {
    using ObjectTrick::ObjectTrick;
    static void Describe(Type<ActiveState>& t) { t.Name("VYRGames.SnagwireSdk.ActiveState").Base<ObjectTrick>(); }
};
struct FreezeState : ObjectTrick {
    using ObjectTrick::ObjectTrick;
    static void Describe(Type<FreezeState>& t) { t.Name("VYRGames.SnagwireSdk.FreezeState").Base<ObjectTrick>(); }
};
struct ColliderState : ObjectTrick {
    using ObjectTrick::ObjectTrick;
    static void Describe(Type<ColliderState>& t) { t.Name("VYRGames.SnagwireSdk.ColliderState").Base<ObjectTrick>(); }
};
struct PositionState : ObjectTrick {
    using ObjectTrick::ObjectTrick;
    static void Describe(Type<PositionState>& t) { t.Name("VYRGames.SnagwireSdk.PositionState").Base<ObjectTrick>(); }
};

std::vector<std::shared_ptr<ObjectTrick>> done;  // the newest comes last

template <class T> T& Begin(SceneObject& object) {
    const auto trick = std::make_shared<T>(object);
    done.push_back(trick);
    Outcome() = engine::ValueOf(trick);
    return *trick;
}

void Restore(const SceneObject* object) {  // nullptr: restores all objects
    std::vector<std::shared_ptr<ObjectTrick>> left;
    while (!done.empty()) {
        const std::shared_ptr<ObjectTrick> last = std::move(done.back());
        done.pop_back();
        if (object && last->object && last->object.Get() != object) left.push_back(last);
        else last->Restore();
    }
    done.assign(left.rbegin(), left.rend());
}
const SnagwireTestResetAttribute reset{"Tricks with objects", [] { Restore(nullptr); }};
const StartupHook ending{Startup::Earliest, [] { Lifecycle::Unloading.Add([] { done.clear(); }).Forget(); }};

// What is done to objects. Each function returns what the log shall say of it.
std::string SetActive(SceneObject& object, bool on) {
    Begin<ActiveState>(object).undos = {[&object, was = object.ActiveSelf()] { object.SetActive(was); }};
    object.SetActive(on);
    return "";
}
std::string Disable(SceneObject& object, Where) { return SetActive(object, false); }
std::string Enable(SceneObject& object, Where) { return SetActive(object, true); }

std::string Freeze(SceneObject& object, Where where) {
    FreezeState& trick = Begin<FreezeState>(object);
    for (Body* const body : object.GetAll<Body>(where, Inactive::Include)) {
        trick.count++;
        trick.undos.push_back([body = Ref(body), was = body->Kinematic(), velocity = body->Velocity(), spin = body->Spin()] {
            if (!body) return;
            body->SetKinematic(was);
            if (!was) body->SetVelocity(velocity), body->SetSpin(spin);
        });
        if (!body->Kinematic()) body->SetVelocity({});
        body->SetKinematic(true);
    }
    return fmt::format(" - affected {} rigidbodies", trick.count);
}

int SetClips(SceneObject& object, Where where, bool on) {
    ColliderState& trick = Begin<ColliderState>(object);
    for (Collider* const collider : object.GetAll<Collider>(where, Inactive::Include)) {
        trick.count++;
        trick.undos.push_back([collider = Ref(collider), was = collider->Enabled()] {
            if (collider) collider->SetEnabled(was);
        });
        collider->SetEnabled(on);
    }
    return trick.count;
}
std::string Clip(SceneObject& object, Where where) {
    return fmt::format(" - enabled {} colliders", SetClips(object, where, true));
}
std::string Unclip(SceneObject& object, Where where) {
    return fmt::format(" - disabled {} colliders", SetClips(object, where, false));
}

constexpr struct {
    std::string_view name, logged;
    std::string (*play)(SceneObject&, Where);
} kTricks[] = {{"disable", "Disable", &Disable},
               {"enable", "Enable", &Enable},
               {"freeze", "Freeze", &Freeze},
               {"unclip", "NoClip", &Unclip},
               {"clip", "Clip", &Clip}};

// Finds an object by its name or path, or as search.h describes it. It may be out of sight. Inactive ones are found by their
// name; by a description only if `isInactive` is true.
Task<SceneObject*> FindObject(std::string name, bool isInactive, double patience = 10) {
    std::optional<Search> search = Search::Read(name);
    if (!search) {
        if (SceneObject* const active = Find::ByName(name)) co_return active;
        for (Transform* const place : Find::All<Transform>(Inactive::Include))
            if (place->GetObject().Name() == name) co_return &place->GetObject();
        throw Error("There is no object of this name");
    }
    search->includeOffScreen = true;
    search->includeInactive = isInactive;
    const std::optional<Sight> found = co_await game::Find(*search, patience);
    if (!found) throw Error(fmt::format("'{}' was not found within {}s", search->ToString(), patience));
    if (!found->GetObject()) throw Error(found->Name() + " is drawn by a document, and no object");
    co_return found->GetObject();
}

Task<> Trick(Words words) {
    double patience = 10;
    if (words.size() > 2)
        std::erase_if(words, [&](const std::string& word) {
            return word.starts_with("for=") && (patience = std::stod(word.substr(4)), true);
        });
    if (words.size() == 5 && words[0] == "teleport") {
        const Vec3 to(std::stof(words[2]), std::stof(words[3]), std::stof(words[4]));
        SceneObject& object = *co_await FindObject(words[1], false, patience);
        Begin<PositionState>(object).undos = {
            [&object, was = object.GetTransform().Position()] { object.GetTransform().SetPosition(was); }};
        object.GetTransform().SetPosition(to);
        Log::Info(fmt::format("[UIAutomation] Teleport '{}' to ({}, {}, {})", object.Name(), to.x, to.y, to.z));
        co_return;
    }
    if (!words.empty() && words[0] == "restore") {
        const SceneObject* const object = words.size() > 1 ? co_await FindObject(words[1], true) : nullptr;
        Restore(object);
        co_return Log::Info("[UIAutomation] Restore " + (object ? "'" + object->Name() + "'" : "all"));
    }
    const bool isAlone = words.size() == 3 && words[2] == "alone";
    const auto trick = std::ranges::find(kTricks, words.empty() ? "" : words[0], [](const auto& each) { return each.name; });
    if ((words.size() != 2 && !isAlone) || trick == std::end(kTricks))
        throw ArgumentError("Say disable, enable, freeze, unclip, clip, teleport or restore, and the name of an object");
    SceneObject& object = *co_await FindObject(words[1], words[0] == "enable", patience);
    const std::string outcome = trick->play(object, isAlone ? Where::Here : Where::Below);
    Log::Info(fmt::format("[UIAutomation] {} '{}'{}", trick->logged, object.Name(), outcome));
}

Task<> GetValue(Words words) {
    if (words.size() != 1 || !words[0].contains('.')) throw ArgumentError("Say a type and a member: Type.member");
    Log::Info(fmt::format("[GetValue] {} = {}", words[0], JsonOf(ValueAt(words[0])).Serialize()));
    co_return;
}

Task<> ExpectValue(Words words) {
    double seconds = 10;
    if (!words.empty() && words.back().starts_with("for=")) {
        seconds = std::stod(words.back().substr(4));
        words.pop_back();
    }
    if (words.empty() || words.size() > 2 || !words[0].contains('.'))
        throw ArgumentError("Say a type and a member, and what to expect: Type.member 3");
    const auto now = [&] {
        const Json value = StaticValue(words[0]);
        return value.AsText() ? *value.AsText() : value.Serialize();
    };
    const std::string before = now();
    const auto isSo = [&](const std::string& value) { return words.size() == 2 ? value == words[1] : value != before; };
    for (const double latest = Time::Real() + seconds; !isSo(now()); co_await NextFrame())
        if (Time::Real() > latest) throw Error(words[0] + " is " + now());
}

const TourStep object{"object", &Trick}, getValue{"get value", &GetValue}, expectValue{"expect value", &ExpectValue};

}  // namespace
}  // namespace game
