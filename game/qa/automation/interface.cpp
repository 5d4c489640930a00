#include "game/qa/automation/interface.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "engine/input/screen.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/selectable.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/text_field.h"
#include "engine/ui/survey.h"
#include "game/framework/qa/snagwire_panel.h"
#include "game/qa/automation/sight.h"

using namespace engine;

namespace game {
namespace {

// Gives the place in shares of the screen, from its upper left.
Json RectOf(const Rect& place) {
    const float across = float(Screen::Width()), down = float(Screen::Height());
    const auto share = [](float value) { return std::round(value * 1e4f) / 1e4f; };
    return Json::Map{{"x", share(place.x / across)},
                     {"y", share(1 - (place.y + place.height) / down)},
                     {"w", share(place.width / across)},
                     {"h", share(place.height / down)}};
}

void AddState(Json::Map& node, const Sight& sight, float order) {
    const bool isSeen = sight.IsOnScreen(), isFree = sight.IsControl();
    if (const std::vector<std::string> texts = sight.Texts(); !texts.empty()) node.Set("text", texts[0]);
    node.Set("visible", isSeen).Set("interactable", isFree);
    if (isSeen && isFree) node.Set("reachable", !sight.IsCovered());
    node.Set("sortOrder", order);
    if (const Rect place = sight.Place(); place.width > 0 && place.height > 0) node.Set("rect", RectOf(place));
}

std::optional<SnagwirePanelInfo> PanelOf(const SceneObject& object, Where where) {
    for (const Component* const component : object.GetAll<Component>(where)) {
        const auto* const panel = dynamic_cast<const ISnagwirePanel*>(component);
        if (!panel) continue;
        SnagwirePanelInfo info;
        panel->DescribePanel(info);
        if (info.name.empty()) info.name = object.Name();
        return info;
    }
    return {};
}

void AddPanel(Json::Map& node, const SceneObject& object, Where where) {
    const std::optional<SnagwirePanelInfo> info = PanelOf(object, where);
    if (!info) return;
    Json::Map block{{"name", info->name}};
    if (info->modal) block.Set("modal", true);
    if (!info->back.empty()) block.Set("back", info->back);
    node.Set("panel", std::move(block));
}

std::string NameOf(const ui::doc::Document& document) {
    const std::optional<SnagwirePanelInfo> info = PanelOf(document.GetObject(), Where::Above);
    return info ? info->name : document.GetObject().Name();
}

// Many documents stay open and hide only their content, so one of the parts next to the root must be visible, too.
bool IsShown(const ui::doc::Element& element, int levels) {
    const ui::doc::ResolvedStyle& style = element.Resolved();
    constexpr float kFaint = 0.001f;
    if (style.Display() == ui::doc::Display::None || style.Opacity() <= kFaint) return false;
    return levels == 0 || element.Parts().empty() ||
           std::ranges::any_of(element.Parts(), [&](const auto& part) { return IsShown(*part, levels - 1); });
}

}  // namespace

void AddElementInfo(Json::Map& node, SceneObject& object) {
    ui::canvas::Canvas* const canvas =
        object.Get<ui::canvas::Selectable>() ? object.Get<ui::canvas::Canvas>(Where::Above) : nullptr;
    if (canvas) AddState(node.Set("elementInfo", true), Sight(object), canvas->Root().Where().order);
    if (const std::string alias = Sight(object).OtherName(); !alias.empty()) node.Set("alias", alias);
    AddPanel(node, object, Where::Here);
}

Json::List InterfaceOnScreen() {
    std::map<const ui::doc::Element*, const SceneObject*> roots;
    for (const ui::doc::Document* const document : ui::doc::Document::All())
        if (document->Root()) roots[document->Root().get()] = &document->GetObject();
    Json::List elements;
    for (const Sight& sight : Sight::All(true)) {
        if (const SnagwireElement* const told = sight.GetTold()) {
            Json::Map node{{"name", sight.Name()},  {"path", sight.Path()},          {"custom", true},
                           {"elementId", told->id}, {"type", sight.Types().front()}, {"role", RoleName(told->role)}};
            AddState(node, sight, told->sortOrder);
            elements.push_back(std::move(node));
        }
        const ui::doc::Element* const element = sight.Element();
        if (!element) continue;
        const auto root = roots.find(element);
        const bool isField = ui::IsPressable(*element) || dynamic_cast<const ui::doc::AnyField*>(element);
        if (root == roots.end() && !isField && sight.Texts().empty()) continue;
        const std::vector<std::string> classes = sight.Classes();
        Json::Map node{{"name", sight.Name()},
                       {"path", sight.Path()},
                       {"uitk", true},
                       {"type", sight.Types().front()},
                       {"classes", Json::List(classes.begin(), classes.end())}};
        if (const std::string value = sight.Setting(); !value.empty()) node.Set("value", value);
        AddState(node, sight, element->OnPanel() ? element->OnPanel()->Settings().order : 0);
        if (root != roots.end()) AddPanel(node, *root->second, Where::Above);
        elements.push_back(std::move(node));
    }
    // Signs that stand in the scene as meshes can be pressed as well, so they are listed, too.
    for (const ui::Pressable& one : ui::FindPressables())
        if (!ui::TopmostAt(one.place).element)
            elements.push_back(Json::Map{{"name", one.name},
                                         {"path", one.path},
                                         {"text", one.text},
                                         {"visible", true},
                                         {"interactable", true},
                                         {"reachable", true},
                                         {"rect", RectOf({one.place.x, one.place.y, 0, 0})}});
    return elements;
}

std::set<std::string> ScreensShown() {
    std::set<std::string> all;
    for (const ui::doc::Document* const document : ui::doc::Document::All())
        if (const auto root = document->Root(); root && IsShown(*root, 2)) all.insert(NameOf(*document));
    for (ui::canvas::Canvas* const canvas : Find::All<ui::canvas::Canvas>())
        if (&canvas->Root() == canvas && canvas->ActiveAndEnabled()) all.insert(canvas->GetObject().Name());
    return all;
}

std::string PanelAt(Vec2 place) {
    const ui::Topmost top = ui::TopmostAt(place);
    if (top.object) {
        const std::optional<SnagwirePanelInfo> info = PanelOf(*top.object, Where::Above);
        return info ? info->name : "";
    }
    for (const ui::doc::Document* const document : ui::doc::Document::All())
        if (const auto root = top.element ? document->Root() : nullptr; root && top.element->IsUnder(*root))
            return NameOf(*document);
    return "";
}

std::string DescribeInterface() {
    std::string text;
    for (const Json& each : InterfaceOnScreen()) {
        const Json::Map& node = *each.AsMap();
        if (!node.GetBool("visible")) continue;
        const std::string value = node.GetString("value"), path = node.GetString("path");
        text += fmt::format("[{}{}{}] {} {}\n", node.GetString("type"), value.empty() ? "" : ":" + value,
                            node["reachable"].IsNull() && !node.GetBool("interactable") ? ":disabled" : "",
                            Json(node.GetString("text")).Serialize(), path);
    }
    return text;
}

}  // namespace game
