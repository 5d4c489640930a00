// Lists and sliders, in documents and on canvases:
//     scroll to "Big Kicker"           brings an element into view; a list that makes its rows as they are needed is searched
//     scroll to "Big Kicker" levels    only in the list of that name
//     slide music 0.5                  a slider to the middle of its range
#include <cmath>

#include "engine/core/tour.h"
#include "engine/input/on_screen.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/scrolling.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"

using namespace engine;

namespace game {
namespace {

namespace doc = ui::doc;

using Words = std::vector<std::string>;

// By its name, or by the text on it. Null: there is none.
doc::Ptr<doc::Element> FindIn(doc::Element& root, const std::string& name) {
    if (auto named = root.Find(name)) return named;
    for (const auto& text : root.FindAll<doc::Text>())
        if (text->Get() == name) return text;
    return {};
}

doc::Ptr<doc::Element> FindElement(const std::string& name) {
    for (const doc::Document* const document : doc::Document::All())
        if (const auto root = document->Root())
            if (auto found = FindIn(*root, name)) return found;
    return {};
}

bool Reveal(const doc::Ptr<doc::Element>& item) {
    for (doc::Element* above = item ? item->Parent() : nullptr; above; above = above->Parent())
        if (auto* const view = dynamic_cast<doc::ScrollView*>(above)) view->Reveal(*item);
    return item != nullptr;
}

// From its top to its end. What is not there leaves the list where it was.
Task<bool> Search(doc::Ptr<doc::ScrollView> view, std::string name) {
    const Vec2 before = view->Offset();
    const bool isAcross = view->GetMode() == doc::ScrollMode::Across;
    const doc::Scroller& scroller = isAcross ? view->Across() : view->Down();
    const Rect room = view->Viewport().Layout();
    const float page = std::max((isAcross ? room.width : room.height) * 0.8f, 20.f);
    for (float at = 0;; at += page) {
        view->ScrollTo(isAcross ? Vec2(at, before.y) : Vec2(before.x, at));
        co_await Frames(2);
        if (Reveal(FindIn(*view, name))) co_return true;
        if (at >= scroller.High()) break;
    }
    view->ScrollTo(before);
    co_return false;
}

Task<bool> Search(Ref<ui::canvas::ScrollView> view, std::string name) {
    const Vec2 before = view->Position();
    for (int page = 0; page <= 20 && view; page++) {
        const float share = float(page) / 20;
        view->SetPosition({view->horizontal ? share : before.x, view->vertical ? 1 - share : before.y});
        co_await Frames(2);
        if (Input::findOnScreen(name)) co_return true;
    }
    if (view) view->SetPosition(before);
    co_return false;
}

// The list itself may have the name, or what it lies in.
Task<bool> SearchOnly(std::string list, std::string name) {
    if (const auto named = FindElement(list)) {
        auto view = std::dynamic_pointer_cast<doc::ScrollView>(named);
        if (const auto inside = named->FindAll<doc::ScrollView>(); !view && !inside.empty()) view = inside.front();
        if (view) co_return Reveal(FindIn(*view, name)) || co_await Search(view, name);
    }
    SceneObject* const object = Find::ByName(list);
    ui::canvas::ScrollView* const view = object ? object->Get<ui::canvas::ScrollView>(Where::Below) : nullptr;
    if (!view) throw ArgumentError("There is no list named " + list);
    co_return co_await Search(Ref(view), name);
}

Task<> ScrollTo(Words words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say what to bring into view, and perhaps in which list");
    if (words.size() == 2) {
        if (!co_await SearchOnly(words[1], words[0])) throw Error("The list doesn't have it");
        co_return co_await Frames(2);
    }
    bool found = Reveal(FindElement(words[0])) || Input::findOnScreen(words[0]);
    std::vector<doc::Ptr<doc::ScrollView>> views;
    for (const doc::Document* const document : doc::Document::All())
        if (const auto root = document->Root(); root && !found)
            for (const auto& view : root->FindAll<doc::ScrollView>()) views.push_back(view);
    for (std::size_t i = 0; i < views.size() && !found; i++) found = co_await Search(views[i], words[0]);
    if (!found) {
        std::vector<Ref<ui::canvas::ScrollView>> others;
        for (ui::canvas::ScrollView* const view : Find::All<ui::canvas::ScrollView>()) others.push_back(view);
        for (std::size_t i = 0; i < others.size() && !found; i++)
            if (others[i]) found = co_await Search(others[i], words[0]);
    }
    if (!found) throw Error("No list has it");
    co_await Frames(2);
}

Task<> Slide(Words words) {
    if (words.size() != 2) throw ArgumentError("Say the slider, and where to: from 0 to 1");
    const float share = std::stof(words[1]);
    if (!(share >= 0 && share <= 1)) throw ArgumentError("A slider goes from 0 to 1");
    const auto found = FindElement(words[0]);
    SceneObject* const object = found ? nullptr : Find::ByName(words[0]);
    if (auto* const slider = dynamic_cast<doc::Slider*>(found.get()))
        slider->Set(Lerp(slider->Low(), slider->High(), share));
    else if (auto* const steps = dynamic_cast<doc::IntegerSlider*>(found.get()))
        steps->Set(steps->Low() + int(std::lround(share * float(steps->High() - steps->Low()))));
    else if (auto* const plain = object ? object->Get<ui::canvas::Slider>() : nullptr)
        plain->Set(Lerp(plain->Low(), plain->High(), share));
    else if (auto* const bar = object ? object->Get<ui::canvas::Scrollbar>() : nullptr) bar->Set(share);
    else throw Error(found || object ? "It is no slider" : "There is no slider of this name");
    co_await NextFrame();
}

const TourStep scrollTo{"scroll to", &ScrollTo}, slide{"slide", &Slide};

}  // namespace
}  // namespace game
