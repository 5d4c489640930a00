#include <ranges>

#include "engine/core/tour.h"
#include "engine/input/on_screen.h"
#include "engine/ui/start.h"
#include "engine/ui/surfaces.h"

// What tours see of the interface: tap "play_button", expect text "You win".
namespace engine::ui {
namespace {

constexpr double kPatience = 10;  // seconds

// The nearest surface that has it, unless something lies in front of it.
std::optional<Vec2> FindOnScreen(std::string_view name) {
    for (const Surfaces::Entry& entry : std::views::reverse(Surfaces::BackToFront()))
        if (const auto place = entry.surface->Find(name)) return place;
    return std::nullopt;
}

bool IsShown(std::string_view text) {
    return std::ranges::any_of(Surfaces::BackToFront(),
                               [&](const Surfaces::Entry& entry) { return entry.surface->Shows(text); });
}

Task<> ExpectText(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say one text, in quotes");
    for (const double latest = Time::Real() + kPatience; !IsShown(words[0]); co_await NextFrame())
        if (Time::Real() > latest) throw Error("Nobody can read this on the screen");
}

const TourStep expectText{"expect text", &ExpectText};

}  // namespace

void StartTours() { Input::findOnScreen = &FindOnScreen; }

}  // namespace engine::ui
