// Effects over a stretch, and transitions on the cuts between shots.
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using Type = ReplayTransitionType;

constexpr float EffectLength = 1;
constexpr int StingerStart = int(Type::StingerSwoosh), kTransitions = int(Type::StingerChevrons) + 1;
constexpr int kEffects = int(ReplayEffectType::Freeze) + 1;
constexpr Type Flippable[] = {Type::CrossZoom, Type::WhipPan, Type::StingerSwoosh, Type::StingerChevrons};

void WireEffects(Desk& desk, Sheet& sheet) {
    for (const char* button : {"add-effect-btn", "tool-effect", "lane-add-fx"})
        desk.OnClick(button, [&sheet] {
            const Range span = Desk::PlaceAtPlayhead(EffectLength);
            sheet.AddItem([&](ReplayEdit& edit) { return Append(edit, ReplayEffectRegion{span.start, span.end}); });
        });
    sheet.WireSlider("effect-intensity", Sheet::Format::Percent, sheet.OfSelected(&ReplayEffectRegion::intensity));
    const auto pick = [&desk, &sheet](int type) {
        sheet.EditSelected<ReplayEffectRegion>([&](ReplayEffectRegion& effect) {
            effect.automatic = false;
            effect.type = ReplayEffectType(type);
            desk.Preview(effect.start);
        });
    };
    sheet.BuildGrid(
        desk.Get("effect-grid"), "replay-pick--effect",
        {kEffects, 3, [](int type) { return NameOf("replay_fx_", ReplayEffectType(type)); }, pick,
         [&desk] { return desk.Selected<ReplayEffectRegion>() ? int(desk.Selected<ReplayEffectRegion>()->type) : -1; }});
}

void AddTransition(Desk& desk, Sheet& sheet) {
    const std::vector<float> cuts = Cuts(Desk::Edit());
    if (cuts.empty())
        return DialogUtil::ShowInfoDialog(
            {"replay_no_cuts", "Add camera shots first. Transitions play on the cuts between shots."});
    const float cut = std::ranges::min(cuts, {}, [](float time) { return std::abs(time - Desk::Playhead()); });
    if (TransitionNear(Desk::Edit(), cut)) return sheet.OpenCut(cut);
    sheet.AddItem([&](ReplayEdit& edit) { return Append(edit, ReplayTransition{cut, Type::Fade}); });
    desk.Preview(cut);
}

void PickTransition(Desk& desk, Type type, float duration) {
    ReplayEdit& edit = Desk::Edit();
    EditItem item = EditItem::Of(edit, TransitionNear(edit, *desk.cutTime));
    if (type == Type::Cut) return RemoveItem(edit, item), desk.Select({});
    if (!item) item = Append(edit, ReplayTransition{.time = *desk.cutTime, .duration = duration});
    item.In<ReplayTransition>(edit)->type = type;
    item.In<ReplayTransition>(edit)->automatic = false;
    desk.Select(item);
    desk.Preview(*desk.cutTime);
}

void WireTransitions(Desk& desk, Sheet& sheet) {
    for (const char* button : {"add-transition-btn", "tool-transition"})
        desk.OnClick(button, [&] { AddTransition(desk, sheet); });
    const auto selected = [&desk] { return desk.Selected<ReplayTransition>(); };
    const auto type = [selected] { return selected() ? selected()->type : Type::Cut; };

    sheet.OnRefresh([&desk, selected, type] {
        if (!selected()) desk.Get<doc::Slider>("transition-duration").SetQuietly(ReplayTransition().duration);
        desk.Get("page-transition").Class("can-flip", IndexIn(Flippable, type()) >= 0);
    });
    doc::Slider& duration =
        sheet.WireSlider("transition-duration", Sheet::Format::Seconds, sheet.OfSelected(&ReplayTransition::duration));
    sheet.WireToggle("transition-reverse", sheet.OfSelected(&ReplayTransition::reverse),
                     [&desk, selected] { desk.Preview(selected()->time); });

    const auto tiles = [&](const char* grid, const char* modifier, int first, int end) {
        const auto pick = [&desk, &sheet, &duration, first](int i) {
            if (desk.cutTime) sheet.Change([&] { PickTransition(desk, Type(first + i), duration.Value()); });
        };
        sheet.BuildGrid(desk.Get(grid), modifier,
                        {end - first, 3, [first](int i) { return NameOf("replay_tr_", Type(first + i)); }, pick,
                         [type, first] { return int(type()) - first; }});
    };
    tiles("transition-grid", "replay-pick--transition", 0, StingerStart);
    tiles("stinger-grid", "replay-pick--stinger", StingerStart, kTransitions);
}

}  // namespace

void WirePicturePages(Desk& desk, Sheet& sheet) {
    WireEffects(desk, sheet);
    WireTransitions(desk, sheet);
}

}  // namespace game::ReplayEditing
