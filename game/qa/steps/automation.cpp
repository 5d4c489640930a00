// What a test does beyond a player's hands; remote actions use it too:
//     explore 60 [7] [but EXIT]        presses whatever can be pressed for 60 s, by the dice of seed 7
//     explore until stuck              until three times nothing could be pressed
//     scroll to "Big Kicker"           brings an element into the view of its list
//     slide music 0.5                  a slider to the middle of its range
//     expect no text "LOADING" 10      it goes away within so many seconds
//     expect scene change 30
//     fast forward 4 ["A goal"]        four times as fast, until the goal is reached or the scene changes
//     get value Time.scale             a static member, and what lies in it, into the log
//     object disable NAME              or enable, freeze, unclip, clip; and: object teleport NAME 0 5 0
#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/on_screen.h"
#include "engine/physics/body.h"
#include "engine/physics/collider.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/path.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/survey.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/qa/goals.h"
#include "game/qa/remote/value_json.h"

using namespace engine;

namespace game {
namespace {

namespace doc = ui::doc;

using Words = std::vector<std::string>;

Task<> Step(const char* name, Words words) { return TourStep::Find(name)->run(std::move(words)); }

// ---- By chance

Task<> Explore(Words words) {
    const auto but = std::ranges::find(words, "but");
    const Words spared(but == words.end() ? but : but + 1, words.end());
    words.erase(but, words.end());
    const bool untilStuck = words == Words{"until", "stuck"};
    if (!untilStuck && (words.empty() || words.size() > 2)) throw ArgumentError("Say how many seconds, or: until stuck");
    constexpr double kLongest = 600;
    const double until = Time::Real() + (untilStuck ? kLongest : std::min(std::stod(words[0]), kLongest));
    Random dice(!untilStuck && words.size() == 2 ? std::stoi(words[1]) : 1);

    int pressed = 0;
    for (int stuck = 0; Time::Real() < until && !(untilStuck && stuck == 3);) {
        std::vector<ui::Pressable> all = ui::FindPressables();
        std::erase_if(all, [&](const ui::Pressable& one) { return std::ranges::find(spared, one.name) != spared.end(); });
        if (all.empty()) {
            stuck++;
            co_await Step("keys", {"Escape"});
        } else {
            stuck = 0;
            const ui::Pressable& next = all[std::size_t(dice.Range(0, int(all.size())))];
            Log::Info(fmt::format("[explore] {}: {}", ++pressed, next.name));
            co_await Step("click", {std::to_string(next.place.x), std::to_string(next.place.y)});
        }
        co_await RealSeconds(0.5);
    }
    Log::Info(fmt::format("[explore] pressed {} times", pressed));
}

// ---- Elements of documents

// By its name, or by the text on it.
doc::Ptr<doc::Element> FindElement(const std::string& name) {
    for (const doc::Document* const document : doc::Document::All()) {
        const auto root = document->Root();
        if (!root) continue;
        if (auto named = root->Find(name)) return named;
        for (const auto& text : root->FindAll<doc::Text>())
            if (text->Get() == name) return text;
    }
    throw Error("There is no element of this name");
}

Task<> ScrollTo(Words words) {
    if (words.size() != 1) throw ArgumentError("Say what to bring into view");
    const auto item = FindElement(words[0]);
    for (doc::Element* above = item->Parent(); above; above = above->Parent())
        if (auto* const view = dynamic_cast<doc::ScrollView*>(above)) view->Reveal(*item);
    co_await Frames(2);
}

Task<> Slide(Words words) {
    if (words.size() != 2) throw ArgumentError("Say the slider, and where to: from 0 to 1");
    const float share = Clamp01(std::stof(words[1]));
    const auto found = FindElement(words[0]);
    if (auto* const slider = dynamic_cast<doc::Slider*>(found.get()))
        slider->Set(Lerp(slider->Low(), slider->High(), share));
    else if (auto* const steps = dynamic_cast<doc::IntegerSlider*>(found.get()))
        steps->Set(steps->Low() + int(std::lround(share * float(steps->High() - steps->Low()))));
    else throw Error("It is no slider");
    co_await NextFrame();
}

// ---- Until something is so

Task<> Wait(bool (*isSo)(const std::string&), std::string what, double seconds, const char* otherwise) {
    for (const double latest = Time::Real() + seconds; !isSo(what); co_await NextFrame())
        if (Time::Real() > latest) throw Error(otherwise);
}

Task<> ExpectNoText(Words words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say one text, in quotes, and how long to wait");
    co_await Wait([](const std::string& text) { return !Input::findOnScreen(text); }, words[0],
                  words.size() == 2 ? std::stod(words[1]) : 10, "It is still there");
}

Task<> ExpectSceneChange(Words words) {
    const Scene before = Scenes::Active();
    const double latest = Time::Real() + (words.empty() ? 30 : std::stod(words[0]));
    for (; Scenes::Active() == before; co_await NextFrame())
        if (Time::Real() > latest) throw Error("The scene is still the same");
}

Task<> FastForward(Words words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say how many times as fast, and a goal if you like");
    const auto reached = std::make_shared<bool>();
    const Subscription listening = GoalReporter::Reached.Add(
        [reached, goal = words.size() == 2 ? words[1] : ""](const std::string& id, bool) { *reached |= id == goal; });
    const Scene before = Scenes::Active();
    const double latest = Time::Real() + 120;
    const auto faster = Timescale::Set(std::clamp(std::stof(words[0]), 0.1f, 100.0f));
    while (!*reached && Scenes::Active() == before && Time::Real() < latest) co_await NextFrame();
    if (!*reached && Scenes::Active() == before) throw Error("Nothing of it came within 120 s");
}

Task<> GetValue(Words words) {
    if (words.size() != 1 || !words[0].contains('.')) throw ArgumentError("Say a type and a member: Type.member");
    const std::size_t dot = words[0].find('.');
    const TypeRecord& type = TypeNamed(words[0].substr(0, dot));
    const std::optional<MemberPath> way = MemberPath::Of(type, words[0].substr(dot + 1));
    if (!way) throw ArgumentError("There is no such member");
    Log::Info(fmt::format("[GetValue] {} = {}", words[0], JsonOf(way->Get({})).Serialize()));
    co_return;
}

// ---- Objects of the scene

void Freeze(SceneObject& object) {
    for (Body* const body : object.GetAll<Body>(Where::Below, Inactive::Include)) {
        if (!body->Kinematic()) body->SetVelocity({});
        body->SetKinematic(true);
    }
}

void SetClips(SceneObject& object, bool on) {
    for (Collider* const collider : object.GetAll<Collider>(Where::Below, Inactive::Include)) collider->SetEnabled(on);
}

constexpr std::pair<std::string_view, void (*)(SceneObject&)> kTricks[] = {
    {"disable", [](SceneObject& object) { object.SetActive(false); }},
    {"enable", [](SceneObject& object) { object.SetActive(true); }},
    {"freeze", &Freeze},
    {"unclip", [](SceneObject& object) { SetClips(object, false); }},
    {"clip", [](SceneObject& object) { SetClips(object, true); }},
};

SceneObject& FindObject(const std::string& name) {
    if (SceneObject* const active = Find::ByName(name)) return *active;
    for (Transform* const place : Find::All<Transform>(Inactive::Include))
        if (place->GetObject().Name() == name) return place->GetObject();
    throw Error("There is no object of this name");
}

Task<> Trick(Words words) {
    if (words.size() == 5 && words[0] == "teleport") {
        FindObject(words[1]).GetTransform().SetPosition({std::stof(words[2]), std::stof(words[3]), std::stof(words[4])});
        co_return;
    }
    const auto trick =
        std::ranges::find(kTricks, words.empty() ? "" : words[0], [](const auto& each) { return each.first; });
    if (words.size() != 2 || trick == std::end(kTricks))
        throw ArgumentError("Say disable, enable, freeze, unclip, clip or teleport, and the name of an object");
    trick->second(FindObject(words[1]));
}

const TourStep explore{"explore", &Explore}, scrollTo{"scroll to", &ScrollTo}, slide{"slide", &Slide},
    noText{"expect no text", &ExpectNoText}, sceneChange{"expect scene change", &ExpectSceneChange},
    fastForward{"fast forward", &FastForward}, getValue{"get value", &GetValue}, object{"object", &Trick};

}  // namespace
}  // namespace game
