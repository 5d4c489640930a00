#include <ranges>

#include "engine/core/tour.h"
#include "engine/input/on_screen.h"
#include "engine/ui/start.h"
#include "engine/ui/surfaces.h"
#include "engine/ui/survey.h"
#include "engine/ui/wordings.h"

// What tours see of the interface: tap "play_button", expect text "You win".
namespace engine::ui {
namespace {

constexpr double kPatience = 10;  // seconds

// The English text itself, and the ways in which the game says it now.
std::vector<std::string> AllWordings(std::string_view text, bool isWhole) {
    std::vector<std::string> all{std::string(text)};
    if (wordings) std::ranges::move(wordings(text, isWhole), std::back_inserter(all));
    return all;
}

// Whether a press at this place reaches the surface. A dialog, for example, also takes all presses beside it.
bool LiesFree(Vec2 place, const Surface& on) {
    std::vector<PointerHit> hits;
    for (const Surfaces::Entry& entry : std::views::reverse(Surfaces::BackToFront())) {
        if (entry.surface == &on) return true;
        entry.surface->Hits(place, hits);
        if (!hits.empty()) return false;
    }
    return true;
}

// Where the text or element is, on the nearest surface that has it, unless something covers it.
std::optional<Vec2> FindOnScreen(std::string_view name) {
    for (const std::string& wording : AllWordings(name, true))
        for (const Surfaces::Entry& entry : std::views::reverse(Surfaces::BackToFront()))
            if (const auto place = entry.surface->Find(wording); place && LiesFree(*place, *entry.surface)) return place;
    return std::nullopt;
}

// expect text "You win" 60: within so many seconds
Task<> ExpectText(std::vector<std::string> words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say one text, in quotes, and how long to wait");
    const double patience = words.size() == 2 ? std::stod(words[1]) : kPatience;
    for (const double latest = Time::Real() + patience; !IsShown(words[0]); co_await NextFrame())
        if (Time::Real() > latest) throw Error("Nobody can read this on the screen");
}

const TourStep expectText{"expect text", &ExpectText};

}  // namespace

bool IsShown(std::string_view text) {
    const std::vector<std::string> all = AllWordings(text, false);
    return std::ranges::any_of(Surfaces::BackToFront(), [&](const Surfaces::Entry& entry) {
        return std::ranges::any_of(all, [&](const std::string& wording) { return entry.surface->Shows(wording); });
    });
}

void StartTours() { Input::findOnScreen = &FindOnScreen; }

}  // namespace engine::ui
