#include "game/qa/automation/script_line.h"

#include <fmt/format.h>

#include <cmath>

#include "game/framework/util/small_letters.h"
#include "game/qa/automation/search.h"

namespace game {
namespace {

// Up to three decimals: 1f, 0.15f
std::string Number(double value) {
    std::string text = fmt::format("{:.3f}", value);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return (text == "-0" ? "0" : text) + "f";
}

std::string Quoted(std::string_view text) {
    std::string word = "\"";
    for (const char c : text)
        if (c == '\n') word += "\\n";
        else if (c == '"' || c == '\\') word += {'\\', c};
        else word += c;
    return word + '"';
}

std::string TextOf(const Json& value) { return value.AsText() ? *value.AsText() : value.IsNull() ? "" : value.Serialize(); }

// What an action says, with what holds if it doesn't say it.
struct Asked {
    const Json::Map& action;

    std::string Number(const char* key, double otherwise) const {
        return game::Number(action[key].AsNumber().value_or(otherwise));
    }
    std::string Text(const char* key) const { return Quoted(TextOf(action[key])); }
    std::string Flag(const char* key, bool otherwise) const { return action.GetBool(key, otherwise) ? "true" : "false"; }
    std::string Target(const Json::Map& target) const {
        const std::optional<Search> search = Search::Of(target);
        return search ? search->Code() : "";
    }
    std::string Target() const { return Target(action); }
    std::string Inner() const {
        const Json::Map* const target = action["target"].AsMap();
        return target ? Target(*target) : "";
    }
    // The language has no named arguments, so the time for searching is given, too.
    std::string Index() const { return action.GetInt("index") ? fmt::format(", -1f, {}", action.GetInt("index")) : ""; }
    bool HasPlace() const { return action["at"].AsList() && action["at"].AsList()->size() == 2; }
    double Place(std::size_t axis) const { return (*action["at"].AsList())[axis].AsNumber().value_or(0); }
};

// The call for the action; empty: it has none.
std::string CallOf(const std::string& name, const Asked& asked) {
    const std::string target = asked.Target();
    const auto on = [&](const char* method, const std::string& more = "") {
        return target.empty() ? "" : fmt::format("{}({}{})", method, target, more);
    };
    if (asked.HasPlace())
        return name == "click" ? fmt::format("ClickAt(new Vec2({}, {}))", Number(asked.Place(0)), Number(asked.Place(1)))
                               : "";
    if (name == "click") return on("Click", asked.Index());
    if (name == "doubleclick") return on("DoubleClick", asked.Index());
    if (name == "tripleclick") return on("TripleClick", asked.Index());
    if (name == "hold") return on("Hold", ", " + asked.Number("seconds", 1) + asked.Index());
    if (name == "type")
        return on("Type", ", " + asked.Text("value") + ", " + asked.Flag("clear", true) + ", " + asked.Flag("enter", false));
    if (name == "textinput") return on("TextInput", ", " + asked.Text("value"));
    if (name == "typetext") return "TypeText(" + asked.Text(asked.action.Has("text") ? "text" : "value") + ")";
    if (name == "key") return "PressKey(" + asked.Text("key") + ")";
    if (name == "waitfor")
        return on("WaitFor",
                  (asked.action.Has("expected") ? ", " + asked.Text("expected") : "") + ", " + asked.Number("seconds", 10));
    if (name == "waitfornot") return on("WaitForNot", ", " + asked.Number("seconds", 10));
    if (name == "scrollto") return asked.Inner().empty() ? "" : on("ScrollTo", ", " + asked.Inner());
    if (name == "scrolltoandclick") return asked.Inner().empty() ? "" : on("ScrollToAndClick", ", " + asked.Inner());
    if (name == "dropdown") {
        const std::optional<double> option = asked.action["option"].AsNumber();
        return on("ClickDropdown", ", " + (option ? fmt::format("{:.0f}", *option) : asked.Text("option")));
    }
    if (name == "scenechange") return "SceneChange(" + asked.Number("seconds", 30) + ")";
    if (name == "fastforward") {
        const bool isNone = asked.action.Has("goal") && asked.action["goal"].IsNull();
        return fmt::format("FastForward({}, {}, {}, {})", asked.Number("scale", 4), isNone ? "null" : asked.Text("goal"),
                           asked.Flag("untilSceneChange", true), asked.Number("seconds", 120));
    }
    return "";
}

}  // namespace

std::string ScriptLineOf(const Json::Map& action) {
    const std::string name = InSmallLetters(action.GetString("action"));
    for (const char* looking : {"exists", "getvalue", "snapshot", "screenshot"})
        if (name == looking) return "";
    const std::string call = CallOf(name, {action});
    return call.empty() ? "// seat.act " + Json(action).Serialize() : "await ActionExecutor." + call + ";";
}

}  // namespace game
