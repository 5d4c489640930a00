// Lists, sliders and choices, in documents and on canvases. Each is named, or described as search.h has it:
//     scroll to "Big Kicker"           brings an element into view; a list that makes its rows as they are needed is searched
//     scroll to "Big Kicker" levels    only in the list of that name
//     slide music 0.5                  presses a slider where the middle of its range is
//     scroll to "Big Kicker" levels pages=3      and there no further than that
//     slide music 0.5 from=0.1         drags it there from another place, perhaps for=0.5 seconds, after a hold=0.1
//     slide scrollbar levels 1         the same for a scrollbar
//     pick quality High                opens a dropdown, and takes what is called so
//     pick quality #2                  or the third
// A list with a name, a slider and a choice may appear a little later: they are awaited for 10 seconds, or with within=30 for 30.
#include <fmt/format.h>

#include <climits>
#include <expected>

#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/input/on_screen.h"
#include "engine/input/screen.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/scrolling.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/qa/automation/outcome.h"
#include "game/qa/automation/search.h"
#include "game/qa/runs/search_api.h"

using namespace engine;

namespace game {
namespace {

namespace doc = ui::doc;
namespace canvas = ui::canvas;

using Words = std::vector<std::string>;

// Also finds things that are scrolled out of view.
std::vector<Sight> FindAll(const std::string& word) {
    std::optional<Search> search = Search::Read(word);
    const bool isPlain = !search;
    if (isPlain) search = Search::Read("name=" + word);
    search->includeOffScreen = true;
    std::vector<Sight> found = search->FindAll();
    if (!isPlain || !found.empty()) return found;
    search = Search::Read("text=" + word);
    search->includeOffScreen = true;
    return search->FindAll();
}

// The element that fits the description, or a part of it, if that is of this kind.
template <class T> std::shared_ptr<T> ElementIn(const std::vector<Sight>& all) {
    for (const Sight& one : all)
        if (doc::Element* const element = one.Element())
            if (const auto found = element->FindAll<T>(); !found.empty()) return found.front();
    return {};
}
template <class T> T* PartIn(const std::vector<Sight>& all) {
    for (const Sight& one : all)
        if (const SceneObject* const object = one.GetObject())
            if (T* const found = object->Get<T>(Where::Below)) return found;
    return nullptr;
}

// How long to look for what may still appear; the last word says it, as within=30.
double TakePatience(Words& words) {
    constexpr double kUsually = 10;  // seconds
    constexpr std::string_view kBeginning = "within=";
    if (words.empty() || !words.back().starts_with(kBeginning)) return kUsually;
    const double patience = std::stod(words.back().substr(kBeginning.size()));
    words.pop_back();
    return patience;
}

// ---- Lists

// Scrolls to the item, in this list or in any.
bool Reveal(const std::string& item, const doc::ScrollView* only = nullptr) {
    for (const Sight& one : FindAll(item)) {
        doc::Element* const element = one.Element();
        if (!element || (only && !element->IsUnder(*only))) continue;
        for (doc::Element* above = element->Parent(); above; above = above->Parent())
            if (auto* const view = dynamic_cast<doc::ScrollView*>(above)) view->Reveal(*element);
        return true;
    }
    return false;
}

// Scrolls through the whole list, from its top to its end. If the item isn't found, the list goes back to where it was.
Task<bool> SearchIn(doc::Ptr<doc::ScrollView> view, std::string item, int pages = INT_MAX) {
    if (Reveal(item, view.get())) co_return true;
    const Vec2 before = view->Offset();
    const bool isAcross = view->GetMode() == doc::ScrollMode::Across;
    const doc::Scroller& scroller = isAcross ? view->Across() : view->Down();
    const Rect room = view->Viewport().Layout();
    const float page = std::max((isAcross ? room.width : room.height) * 0.8f, 20.f);
    for (float at = 0; pages-- > 0; at += page) {
        view->ScrollTo(isAcross ? Vec2(at, before.y) : Vec2(before.x, at));
        co_await Frames(2);
        if (Reveal(item, view.get())) co_return true;
        if (at >= scroller.High()) break;
    }
    view->ScrollTo(before);
    co_return false;
}

Task<bool> SearchIn(Ref<canvas::ScrollView> view, std::string item, int pages = INT_MAX) {
    const Vec2 before = view->Position();
    for (int page = 0; page <= std::min(pages, 20) && view; page++) {
        const float share = float(page) / 20;
        view->SetPosition({view->horizontal ? share : before.x, view->vertical ? 1 - share : before.y});
        co_await Frames(2);
        const std::vector<Sight> found = view ? FindAll(item) : std::vector<Sight>();
        if (std::ranges::any_of(found,
                                [&](const Sight& one) { return one.IsUnder(Sight(view->GetObject())) && one.IsWhole(); }))
            co_return true;
    }
    if (view) view->SetPosition(before);
    co_return false;
}

Task<bool> SearchOnly(std::string list, std::string item, int pages, double patience) {
    for (const double latest = Time::Real() + patience;; co_await NextFrame()) {
        const std::vector<Sight> named = FindAll(list);
        if (const auto view = ElementIn<doc::ScrollView>(named)) co_return co_await SearchIn(view, item, pages);
        if (auto* const view = PartIn<canvas::ScrollView>(named)) co_return co_await SearchIn(Ref(view), item, pages);
        if (Time::Real() >= latest) throw Error(fmt::format("ScrollView not found within {}s", patience));
    }
}

Task<bool> SearchEverywhere(std::string item) {
    if (Reveal(item) || Input::findOnScreen(item)) co_return true;
    std::vector<doc::Ptr<doc::ScrollView>> views;
    for (const doc::Document* const document : doc::Document::All())
        if (const auto root = document->Root())
            for (const auto& view : root->FindAll<doc::ScrollView>()) views.push_back(view);
    for (std::size_t i = 0; i < views.size(); i++)
        if (co_await SearchIn(views[i], item)) co_return true;
    std::vector<Ref<canvas::ScrollView>> others;
    for (canvas::ScrollView* const view : Find::All<canvas::ScrollView>()) others.push_back(view);
    for (std::size_t i = 0; i < others.size(); i++)
        if (others[i] && co_await SearchIn(others[i], item)) co_return true;
    co_return false;
}

Task<> ScrollTo(Words words) {
    const double patience = TakePatience(words);
    int pages = INT_MAX;
    if (words.size() > 2 && words.back().starts_with("pages=")) pages = std::stoi(words.back().substr(6)), words.pop_back();
    if (words.empty() || words.size() > 2) throw ArgumentError("Say what to bring into view, and perhaps in which list");
    if (words.size() == 2) {
        if (!co_await SearchOnly(words[1], words[0], pages, patience)) throw Error("The list doesn't have it");
    } else if (!co_await SearchEverywhere(words[0])) throw Error("No list has it");
    co_await Frames(2);
    if (const std::vector<Sight> found = FindAll(words[0]); !found.empty()) Outcome() = AsFound(found[0]);
}

// ---- Sliders

float ShareOf(const std::string& word) {
    const float share = std::stof(word);
    if (!(share >= 0 && share <= 1)) throw ArgumentError("A slider goes from 0 to 1");
    return share;
}

// The pixel for a share of the slider's range. The handle stays within the track, so it moves by less than the track's
// length.
Vec2 PixelOn(const doc::Ptr<doc::Element>& slider, bool isVertical, float share) {
    const doc::Ptr<doc::Element> track = slider->Find("", "ui-slider__track"),
                                 handle = slider->Find("", "ui-slider__handle");
    if (!track || !handle) return Sight(slider).Middle();
    const Rect whole = Sight(track).Place(), held = Sight(handle).Place();
    const Vec2 room(whole.width - held.width, whole.height - held.height);
    const Vec2 shares = isVertical ? Vec2(0.5f, share) : Vec2(share, 0.5f);
    return {whole.x + held.width / 2 + room.x * shares.x, whole.y + held.height / 2 + room.y * shares.y};
}

Vec2 PixelOn(canvas::Selectable& slider, canvas::Along along, float share) {
    using enum canvas::Along;
    const Rect place = Sight(slider.GetObject()).Place();
    const float way = along == RightToLeft || along == TopToBottom ? 1 - share : share;
    const bool isAcross = along == LeftToRight || along == RightToLeft;
    return {place.x + place.width * (isAcross ? way : 0.5f), place.y + place.height * (isAcross ? 0.5f : way)};
}

// Where a player would press to set it to this share of its range. None: there is no such slider.
std::optional<Vec2> PixelFor(const std::string& name, float share) {
    const std::vector<Sight> named = FindAll(name);
    if (const auto slider = ElementIn<doc::Slider>(named)) return PixelOn(slider, slider->Vertical(), share);
    if (const auto steps = ElementIn<doc::IntegerSlider>(named)) return PixelOn(steps, steps->Vertical(), share);
    if (auto* const plain = PartIn<canvas::Slider>(named)) return PixelOn(*plain, plain->along, share);
    if (auto* const bar = PartIn<canvas::Scrollbar>(named)) return PixelOn(*bar, bar->along, share);
    return {};
}

Task<> PointerAt(const char* step, Vec2 at) {
    return TourStep::Find(step)->run({fmt::format("{:.2f}", at.x), fmt::format("{:.2f}", at.y)});
}

// Slides as players do, by a press or a drag; the slider itself turns that into its value.
Task<> Slide(Words words, const char* control) {
    const double patience = TakePatience(words);
    const bool isDrag = words.size() > 2 && words[2].starts_with("from=");
    if (words.size() != 2 && !isDrag) throw ArgumentError("Say the slider, and where to: from 0 to 1");
    const float to = ShareOf(words[1]), from = isDrag ? ShareOf(words[2].substr(5)) : to;
    for (const double latest = Time::Real() + patience; !PixelFor(words[0], to); co_await NextFrame())
        if (Time::Real() >= latest) throw Error(fmt::format("{} not found within {}s", control, patience));
    Reveal(words[0]);
    co_await Frames(2);
    const std::optional<Vec2> begin = PixelFor(words[0], from), end = PixelFor(words[0], to);
    if (!begin || !end) throw Error(fmt::format("{} is gone", control));
    if (!isDrag) co_return co_await PointerAt("tap", *end);
    const auto place = [](Vec2 at) {
        return fmt::format("at={},{}", at.x / float(Screen::Width()), at.y / float(Screen::Height()));
    };
    Words drag{place(*begin), place(*end)};
    drag.insert(drag.end(), words.begin() + 3, words.end());
    co_await TourStep::Find("haul")->run(std::move(drag));
}
Task<> SlideSlider(Words words) { return Slide(std::move(words), "Slider"); }
Task<> SlideScrollbar(Words words) { return Slide(std::move(words), "Scrollbar"); }

// ---- Choices

// The texts to choose from. None: it is no dropdown.
std::optional<std::vector<std::string>> ChoicesOf(const Sight& one) {
    if (const auto* const field = dynamic_cast<const doc::Dropdown*>(one.Element())) return field->Choices();
    const auto* const plain = one.GetObject() ? one.GetObject()->Get<canvas::Dropdown>() : nullptr;
    if (!plain) return {};
    std::vector<std::string> all;
    for (const canvas::Dropdown::Option& each : plain->Options()) all.push_back(each.text);
    return all;
}

struct Choice {
    Sight dropdown;
    std::string text;
};

// The first list that has this option. Options count from 0. Else it says what is missing.
std::expected<Choice, std::string> FindChoice(const std::string& name, const std::string& option) {
    const int index = option.starts_with('#') ? std::stoi(option.substr(1)) : -1;
    std::string missing = index < 0 ? fmt::format("Dropdown or option '{}'", option) : "Dropdown";
    for (const Sight& one : FindAll(name)) {
        const auto texts = ChoicesOf(one);
        if (!texts) continue;
        const auto text =
            index < 0 ? std::ranges::find(*texts, option) : texts->begin() + std::min(index, int(texts->size()));
        if (text != texts->end()) return Choice{one, *text};
        if (index >= 0) missing = fmt::format("Option {} of {}", index, texts->size());
    }
    return std::unexpected(std::move(missing));
}

Task<> Tap(const Sight& one) { return PointerAt("tap", one.Middle()); }

// The same text may also stand elsewhere, and on the closed dropdown. So the option is the one that appears when it opens.
Task<> Pick(Words words) {
    const double patience = TakePatience(words);
    if (words.size() != 2) throw ArgumentError("Say the dropdown, and what to choose there: a text, or #2 for the third");
    auto choice = FindChoice(words[0], words[1]);
    for (const double latest = Time::Real() + patience; !choice; choice = FindChoice(words[0], words[1])) {
        if (Time::Real() >= latest) throw Error(fmt::format("{} not found within {}s", choice.error(), patience));
        co_await NextFrame();
    }
    std::optional<Search> item = Search::Read("text=" + choice->text);
    item->includeOffScreen = true;  // the option may be out of view, since a long list scrolls
    const std::vector<Sight> before = item->FindAll();
    co_await Tap(choice->dropdown);
    constexpr double kOpening = 2;
    for (const double latest = Time::Real() + kOpening; Time::Real() < latest; co_await NextFrame())
        for (const Sight& one : item->FindAll()) {
            if (std::ranges::find(before, one) != before.end()) continue;
            for (doc::Element* above = one.Element(); above; above = above->Parent())
                if (auto* const view = dynamic_cast<doc::ScrollView*>(above)) view->Reveal(*one.Element());
            co_await Frames(2);
            co_return co_await Tap(one);
        }
    throw Error(fmt::format("'{}' is not in the open list", choice->text));
}

const TourStep scrollTo{"scroll to", &ScrollTo}, slide{"slide", &SlideSlider}, bar{"slide scrollbar", &SlideScrollbar},
    pick{"pick", &Pick};

}  // namespace
}  // namespace game
