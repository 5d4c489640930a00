// The page of an instant replay. One is added with two presses of its tool: see toolbar.cpp.
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using Type = ReplayTransitionType;

constexpr float RepeatSpeeds[] = {0.25f, 0.35f, 0.5f, 0.75f};
constexpr Type RepeatTransitions[] = {Type::Cut,           Type::Flash,          Type::DipWhite,       Type::StingerLogo,
                                      Type::StingerSwoosh, Type::StingerStripes, Type::StingerChevrons};

int Shown(std::span<const float> speeds, float speed) {
    return int(std::ranges::min_element(speeds, {}, [&](float offered) { return std::abs(offered - speed); }) -
               speeds.begin());
}
template <class E> int Shown(std::span<const E> values, E value) { return IndexIn(values, value); }

template <class V, std::size_t N, class Label> void Chips(Desk& desk, Sheet& sheet, const char* container, int columns,
                                                          V ReplayRepeat::* field, const V (&offered)[N], Label label) {
    const std::span<const V> values = offered;
    const auto pick = [&sheet, field, values](int i) {
        sheet.EditSelected<ReplayRepeat>([&](ReplayRepeat& repeat) { repeat.*field = values[i], repeat.automatic = false; });
    };
    const auto active = [place = sheet.OfSelected(field), values] { return place() ? Shown(values, *place()) : -1; };
    sheet.BuildChips(desk.Get(container), {int(N), columns, [&](int i) { return label(values[i]); }, pick, active});
}

}  // namespace

void WireRepeatPage(Desk& desk, Sheet& sheet) {
    const auto transitionName = [](Type type) { return NameOf("replay_tr_", type); };
    sheet.WireToggle("repeat-on", sheet.OfSelected(&ReplayRepeat::enabled),
                     [&desk] { desk.Selected<ReplayRepeat>()->automatic = false; });
    Chips(desk, sheet, "repeat-speeds", 4, &ReplayRepeat::speed, RepeatSpeeds, SpeedText);
    Chips(desk, sheet, "repeat-shots", 4, &ReplayRepeat::shot, RepeatShots, ShotName);
    Chips(desk, sheet, "repeat-in", 4, &ReplayRepeat::in, RepeatTransitions, transitionName);
    Chips(desk, sheet, "repeat-out", 4, &ReplayRepeat::out, RepeatTransitions, transitionName);
    desk.OnClick("repeat-play-btn", [&desk] {
        const auto* const repeat = desk.Selected<ReplayRepeat>();
        if (!repeat || !repeat->Plays()) return;
        desk.scrubTarget.reset();
        Desk::Player().PlayRepeat(desk.selected.index, 0);
        Desk::Player().playing = true;
    });
}

}  // namespace game::ReplayEditing
