#include "game/qa/runs/search_api.h"

#include <fmt/format.h>

#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "game/qa/runs/awaited.h"
#include "game/qa/runs/test_action.h"

using namespace engine;

namespace game {
namespace {

using Text = const std::string&;

enum class Direction { Right, Below, Left, Above };
void Describe(Type<Direction>& t) {
    t.Name("VYRGames.SnagwireSdk.Direction");
    t.Value("Right", Direction::Right).Value("Below", Direction::Below);
    t.Value("Left", Direction::Left).Value("Above", Direction::Above);
}

// Something on the screen or in the scenes, as it is while a test asks.
struct FoundElement : std::enable_shared_from_this<FoundElement> {
    explicit FoundElement(Sight sight) : sight(std::move(sight)) {}
    static void Describe(Type<FoundElement>& t) {
        t.Name("VYRGames.SnagwireSdk.FoundElement");
        t.Property("name", [](FoundElement& self) { return self.sight.Name(); });
        t.Property("path", [](FoundElement& self) { return self.sight.Path(); });
        t.Property("text", [](FoundElement& self) {
            const std::vector<std::string> texts = self.sight.Texts();
            return texts.empty() ? std::string() : texts[0];
        });
        t.Property("value", [](FoundElement& self) { return self.sight.Setting(); });
        t.Property("isReachable", [](FoundElement& self) {
            return self.sight.IsOnScreen() && self.sight.IsControl() && !self.sight.IsCovered();
        });
        // Where it lies, as ClickAt takes it
        t.Property("place", [](FoundElement& self) {
            const Vec2 middle = self.sight.Middle();
            return Vec2(middle.x / float(Screen::Width()), middle.y / float(Screen::Height()));
        });
        // Of an object in the world: GetComponent("CarController").veloKmh
        t.Method("GetComponent", [](FoundElement& self, Text type) -> Component* {
             const SceneObject* const object = self.sight.GetObject();
             for (Component* const each : object ? object->GetAll<Component>() : List<Component*>())
                 if (RecordOf(*each).ShortName() == type || RecordOf(*each).Name() == type) return each;
             throw ArgumentError(self.sight.Path() + " has no " + type);
         }).Takes({"type"});
        t.Property("sceneObject", [](FoundElement& self) { return self.sight.GetObject(); });
    }
    Sight sight;
};

// What a script's object or found element is, for a search.
Sight SightOf(const Value& given) {
    if (const auto* const found = given.To<FoundElement>()) return found->sight;
    if (auto* const component = given.To<Component>()) return Sight(component->GetObject());
    if (auto* const object = given.To<SceneObject>()) return Sight(*object);
    throw ArgumentError("Say an object, or what Find has given");
}

struct ScriptSearch : std::enable_shared_from_this<ScriptSearch> {
    ScriptSearch() = default;
    explicit ScriptSearch(Text words) : search(SearchOf(words)) {}

    ScriptSearch* Add(const char* key, Text pattern, Search::Side side = Search::Side::None, bool isExact = false) {
        search.Add(key, pattern, side, isExact);
        return this;
    }
    static Search::Side SideOf(Direction direction) {
        using enum Search::Side;
        constexpr Search::Side kSides[] = {Right, Below, Left, Above};
        return kSides[int(direction) & 3];
    }

    static Task<Value> Exists(Search search, double seconds) {
        const std::optional<Sight> found = co_await game::Find(search, seconds);
        co_return Value(found.has_value());
    }
    static Task<Value> FindAll(Search search, double seconds) {
        std::vector<Value> all;
        for (const Sight& one : co_await game::FindAll(search, seconds)) all.push_back(AsFound(one));
        co_return Value(all);
    }

    // The same as in ActionExecutor. What each gives back puts the object right again.
    Value Trick(const char* method, const char* action, double seconds, Json::Map request = {}) const {
        for (const auto& [key, value] : search.Target()) request.Set(key, value);
        request.Set("action", action).Set("searchTime", seconds);
        return Awaited(Do({fmt::format("{}({})", method, search.ToString()), std::move(request), search})).AsValue();
    }
    static void DescribeTricks(Type<ScriptSearch>& t) {
        const ParameterDescription searchTime{"searchTime", kPatience}, children{"includeChildren", true};
        t.Method("Disable", [](ScriptSearch& self, double seconds) {
             return self.Trick("Disable", "disable", seconds);
         }).Takes({searchTime});
        t.Method("Enable", [](ScriptSearch& self, double seconds) {
             return self.Trick("Enable", "enable", seconds);
         }).Takes({searchTime});
        t.Method("Freeze", [](ScriptSearch& self, bool all, double seconds) {
             return self.Trick("Freeze", "freeze", seconds, {{"includeChildren", all}});
         }).Takes({children, searchTime});
        t.Method("NoClip", [](ScriptSearch& self, bool all, double seconds) {
             return self.Trick("NoClip", "noclip", seconds, {{"includeChildren", all}});
         }).Takes({children, searchTime});
        t.Method("Clip", [](ScriptSearch& self, bool all, double seconds) {
             return self.Trick("Clip", "clip", seconds, {{"includeChildren", all}});
         }).Takes({children, searchTime});
        t.Method("Teleport", [](ScriptSearch& self, Vec3 to, double seconds) {
             return self.Trick("Teleport", "teleport", seconds, {{"position", Json::List{to.x, to.y, to.z}}});
         }).Takes({"worldPosition", searchTime});
    }

    static void Describe(Type<ScriptSearch>& t) {
        t.Name("VYRGames.SnagwireSdk.Search");
        t.Constructor<>();
        t.Constructor<Text>().Takes({"words"});
        t.Method("Text", [](ScriptSearch& self, Text pattern, bool ignoreCase) {
             return self.Add("text", pattern, Search::Side::None, !ignoreCase);
         }).Takes({"pattern", {"ignoreCase", true}});
        t.Method("Name", [](ScriptSearch& self, Text pattern, bool ignoreCase) {
             return self.Add("name", pattern, Search::Side::None, !ignoreCase);
         }).Takes({"pattern", {"ignoreCase", true}});
        t.Property("Not", [](ScriptSearch& self) { return self.search.Not(), &self; });  // new Search().Not.Text("SOLD")
        t.Method("Type", [](ScriptSearch& self, Text name) { return self.Add("type", name); }).Takes({"typeName"});
        t.Method("Path", [](ScriptSearch& self, Text pattern) { return self.Add("path", pattern); }).Takes({"pattern"});
        t.Method("Tag", [](ScriptSearch& self, Text tag) { return self.Add("tag", tag); }).Takes({"tag"});
        t.Method("Class", [](ScriptSearch& self, Text pattern) { return self.Add("class", pattern); }).Takes({"pattern"});
        t.Method("Any", [](ScriptSearch& self, Text pattern) { return self.Add("any", pattern); }).Takes({"pattern"});
        t.Method("Near", [](ScriptSearch& self, Text text) { return self.Add("near", text); }).Takes({"text"});
        t.Method("Near", [](ScriptSearch& self, Text text, Direction side) {
             return self.Add("near", text, SideOf(side));
         }).Takes({"text", "direction"});
        t.Method("Adjacent", [](ScriptSearch& self, Text text, Direction side) {
             return self.Add("adjacent", text, SideOf(side));
         }).Takes({"text", {"direction", Direction::Right}});
        t.Method("IncludeInactive", [](ScriptSearch& self) { return self.search.includeInactive = true, &self; });
        t.Method("IncludeOffScreen", [](ScriptSearch& self) { return self.search.includeOffScreen = true, &self; });
        t.Method("Find", [](ScriptSearch& self, double seconds, int index) {
             return Awaited(FindFor(self.search, seconds, index)).AsValue();
         }).Takes({{"timeout", kPatience}, {"index", 0}});
        t.Method("Exists", [](ScriptSearch& self, double seconds) {
             return Awaited(Exists(self.search, seconds)).AsValue();
         }).Takes({{"timeout", kPatience}});
        t.Method("FindAll", [](ScriptSearch& self, double seconds) {
             return Awaited(FindAll(self.search, seconds)).AsValue();
         }).Takes({{"timeout", kPatience}});
        t.Method("Matches", [](ScriptSearch& self, Value object) {
             return !object.IsNone() && self.search.Fits(SightOf(object));
         }).Takes({"object"});
        DescribeTricks(t);
        t.Method("ToString", [](ScriptSearch& self) { return self.search.ToString(); });
    }
    Search search;
};

}  // namespace

Search SearchOf(const Value& given) {
    if (const auto* const search = given.To<ScriptSearch>()) return search->search;
    const std::string text = given.Text();
    if (text.empty()) throw ArgumentError("Say what to look for: a Search, or a text");
    if (const std::optional<Search> described = Search::Read(text)) return *described;
    return Search().Add("text", text);
}

Value AsFound(const Sight& sight) { return engine::ValueOf(std::make_shared<FoundElement>(sight)); }

Task<Value> FindFor(Search search, double seconds, int index) {
    search.index = index;
    const std::optional<Sight> found = co_await Find(search, seconds);
    co_return found ? AsFound(*found) : Value();
}

std::optional<std::string> DescribeFound(const Value& value) {
    if (const auto* const search = value.To<ScriptSearch>()) return search->search.ToString();
    const auto* const found = value.To<FoundElement>();
    if (!found) return {};
    const std::vector<std::string> texts = found->sight.Texts();
    return (texts.empty() ? "" : "\"" + texts[0] + "\" at ") + found->sight.Path();
}

}  // namespace game
