// The page that adds graphics, and the one that styles and animates them.
#include <fmt/format.h>

#include "game/framework/ui/pad_hints.h"
#include "game/framework/util/words.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using Kind = ReplayOverlayKind;

constexpr float OverlayLength = 2.5f, GraphicLength = 5, OutPreview = 1, OverlayEntrance = 0.6f;
constexpr Vec2 InsetPosition{0.8f, 0.25f};
constexpr std::string_view TextChannels[] = {"Driver", "Truck", "Level", "Open", "Scorebug", "Ticker", "Handle"};
constexpr std::string_view SubtextChannels[] = {"Driver", "Truck", "Level", "Open", "Scorebug"};

void ShowOverlayTab(Desk& desk, bool animation) {
    desk.Get("page-overlay").Class("show-anim", animation);
    desk.Get("overlay-tab-style").Class("is-active", !animation);
    desk.Get("overlay-tab-anim").Class("is-active", animation);
}

// ---- Adding

void WireAddPage(Desk& desk, Sheet& sheet) {
    const auto open = [&sheet](bool swap) {
        sheet.replacing = swap;
        sheet.OpenSheet("add", Loc(swap ? "replay_change_type" : "replay_add"));
    };
    for (const char* button : {"add-btn", "lane-add-text"}) desk.OnClick(button, std::bind(open, false));
    desk.OnClick("overlay-change-btn", std::bind(open, true));

    const auto add = [&desk, &sheet](ReplayOverlay overlay) { AddOverlay(desk, sheet, std::move(overlay)); };
    for (const char* button : {"add-text-btn", "tool-text"})
        desk.OnClick(button, [&desk, add] {
            add({.kind = Kind::Text, .templateName = "title", .text = Loc("replay_text_default")});
            // Players begin to write, and some letters would be shortcuts.
            if (!UsesPad()) desk.Get("overlay-text").Focus();
        });
    desk.OnClick("add-stat-btn", [add] { add({.kind = Kind::Stat, .templateName = "stat_badge", .stat = "Score"}); });
    desk.OnClick("add-logo-btn", [add] { add({.kind = Kind::Logo}); });
    for (const char* button : {"add-image-btn", "tool-image"})
        desk.OnClick(button, [&sheet, add] {
            ImportPicture(sheet, [add](const std::string& media) { add({.kind = Kind::Image, .media = media}); });
        });

    const auto grid = [&](const char* name, Kind kind, Sheet::Ids ids, std::string ReplayOverlay::* field) {
        const auto made = [=](int i) {
            ReplayOverlay overlay{.kind = kind};
            overlay.*field = ids[i];
            const bool isAlone = Desk::Watching() && Desk::Player().Recording().trucks.size() == 1;
            if (kind == Kind::Camera && isAlone) overlay.truck = 0;  // this truck is alone, so there is no rival to show
            return overlay;
        };
        sheet.BuildGrid(
            desk.Get(fmt::format("add-{}-grid", name)), fmt::format("replay-pick--{}", name),
            {int(ids.size()), 4, [&](int i) { return OverlayLabel(made(i), {}); }, [add, made](int i) { add(made(i)); }});
    };
    grid("live", Kind::Live, overlays::LiveChannels, &ReplayOverlay::stat);
    grid("board", Kind::Board, overlays::BoardTypes, &ReplayOverlay::stat);
    grid("camera", Kind::Camera, overlays::CameraViews, &ReplayOverlay::templateName);
}

// ---- The graphic's content

void ShowKind(doc::Element& page, const ReplayOverlay& overlay) {
    const Kind kind = overlay.kind;
    for (Kind each : {Kind::Text, Kind::Image, Kind::Stat, Kind::Logo, Kind::Camera})
        page.Class("kind-" + SlugOf(each), kind == each);
    const auto liveAmong = [&](Sheet::Ids channels) { return kind == Kind::Live && IndexIn(channels, overlay.stat) >= 0; };
    page.Class("has-line1", kind == Kind::Text || kind == Kind::Board || liveAmong(TextChannels));
    page.Class("has-line2", kind == Kind::Board || liveAmong(SubtextChannels));
    page.Class("has-truck", kind >= Kind::Live);
    page.Class("has-logo-pick", kind == Kind::Live || kind == Kind::Board);
}

// Wires all buttons whose names consist of this prefix and the value that they stand for.
void WireNamed(Desk& desk, Sheet& sheet, const char* cls, std::string_view prefix, std::string ReplayOverlay::* field) {
    for (const auto& button : desk.root.FindAll<doc::Button>({}, cls)) {
        const std::string id = button->Name().substr(prefix.size());
        desk.OnClick(*button,
                     [&sheet, field, id] { sheet.EditSelected<ReplayOverlay>([&](ReplayOverlay& it) { it.*field = id; }); });
        sheet.OnRefresh(
            [&chip = *button, place = sheet.OfSelected(field), id] { chip.Class("is-active", place() && *place() == id); });
    }
}

// Makes the chips for the trucks anew when their names have changed, since each recording has other trucks.
void WireTruckChips(Desk& desk, Sheet& sheet) {
    sheet.OnRefresh([&desk, &sheet, shown = std::vector<std::string>(), chips = Sheet::Buttons()] mutable {
        const auto* const overlay = desk.Selected<ReplayOverlay>();
        if (!overlay) return;
        std::vector names{Loc(overlay->kind == Kind::Camera ? "replay_truck_rival" : "replay_truck_on_camera")};
        for (const ReplayTruck& truck : Desk::Player().Recording().trucks)
            names.push_back(EscapeRichText(truck.playerName.empty() ? truck.name : truck.playerName));
        if (std::exchange(shown, names) != names) {
            desk.Get("overlay-trucks").Clear();
            const auto pick = [&sheet](int i) {
                sheet.EditSelected<ReplayOverlay>([&](ReplayOverlay& it) { it.truck = i - 1; });
            };
            chips =
                sheet.BuildChips(desk.Get("overlay-trucks"), {int(names.size()), 3, [&](int i) { return names[i]; }, pick});
        }
        Sheet::Activate(chips, std::min(overlay->truck, int(names.size())) + 1);
    });
}

// ---- The graphic's look

void WireSwatches(Desk& desk, Sheet& sheet) {
    for (const auto& button : desk.root.FindAll<doc::Button>({}, "replay-swatch")) {
        const Colour colour = Colour::FromHex(button->Name().substr(sizeof "swatch")).value_or(Colour::White());
        button->Inline().BackgroundColour(colour);
        desk.OnClick(*button,
                     [&sheet, colour] { sheet.EditSelected<ReplayOverlay>([&](ReplayOverlay& it) { it.color = colour; }); });
        sheet.OnRefresh([&swatch = *button, place = sheet.OfSelected(&ReplayOverlay::color), colour] {
            swatch.Class("is-active", place() && Colour32(*place()) == Colour32(colour));
        });
    }
}

void WireStyle(Desk& desk, Sheet& sheet) {
    const auto of = [&](std::string ReplayOverlay::* field) { return sheet.OfSelected(field); };
    for (int i = 0; doc::Button * sample : sheet.BuildChoiceChips("overlay-templates", overlays::Templates, false, 3,
                                                                  "replay_tpl_", of(&ReplayOverlay::templateName)))
        sample->Class("replay-tpl"), sample->Class(fmt::format("replay-tpl--{}", overlays::Templates[i++]));
    sheet.BuildThemeChips("overlay-themes", true, of(&ReplayOverlay::theme));
    sheet.BuildStyleChips("overlay-styles", true, of(&ReplayOverlay::style));
    WireLogoPick(desk, sheet, "logo-pick", true, of(&ReplayOverlay::logo));
    sheet.BuildChoiceChips("overlay-shapes", overlays::LogoShapes, true, 4, "replay_logo_shape_",
                           of(&ReplayOverlay::logoShape));
    sheet.BuildChoiceChips("overlay-fits", overlays::LogoFits, true, 4, "replay_logo_fit_", of(&ReplayOverlay::logoFit));
    WireSwatches(desk, sheet);
}

constexpr const char* kAnimationTabs[] = {"in", "out", "loop"};

template <class E>
void WireAnimation(Desk& desk, Sheet& sheet, std::string_view tab, E ReplayOverlay::* field, E last, const char* prefix) {
    const auto pick = [&desk, &sheet, field, out = tab == "out"](int i) {
        sheet.EditSelected<ReplayOverlay>([&](ReplayOverlay& overlay) {
            overlay.*field = E(i);
            desk.Preview(out ? overlay.end - OutPreview : overlay.start);
        });
    };
    sheet.BuildGrid(desk.Get(fmt::format("anim-{}-grid", tab)), "replay-pick--anim",
                    {int(last) + 1, 3, [&](int i) { return NameOf(prefix, E(i)); }, pick,
                     [place = sheet.OfSelected(field)] { return place() ? int(*place()) : -1; }});
    desk.OnClick(fmt::format("anim-tab-{}", tab), [&desk, tab] {
        for (std::string_view each : kAnimationTabs) {
            desk.Get(fmt::format("anim-tab-{}", each)).Class("is-active", each == tab);
            desk.Get(fmt::format("anim-{}-grid", each)).Class("hidden", each != tab);
        }
    });
}

}  // namespace

void AddOverlay(Desk& desk, Sheet& sheet, ReplayOverlay wanted) {
    if (wanted.kind == Kind::Camera) wanted.scale = overlays::InsetScale;
    if (sheet.replacing && desk.Selected<ReplayOverlay>()) {
        sheet.EditSelected<ReplayOverlay>([&](ReplayOverlay& old) {
            if ((old.kind == Kind::Camera) != (wanted.kind == Kind::Camera)) old.scale = wanted.scale;
            old.kind = wanted.kind, old.templateName = wanted.templateName, old.text = wanted.text, old.stat = wanted.stat;
            old.media = wanted.media, old.subtext = "";
            old.automatic = false;
        });
        return sheet.Inspect();
    }
    const Range span = Desk::PlaceAtPlayhead(wanted.kind >= Kind::Live ? GraphicLength : OverlayLength);
    wanted.start = span.start, wanted.end = span.end;
    if (wanted.kind == Kind::Camera) wanted.position = InsetPosition;
    wanted.layer = NextLayer(Desk::Edit());
    ShowOverlayTab(desk, false);
    sheet.AddItem([&](ReplayEdit& edit) { return Append(edit, wanted); });
    // Shows a moment when the graphic has come in: before that, there would be nothing to see.
    if (!Desk::Player().playing) desk.scrubTarget = std::min(span.start + OverlayEntrance, (span.start + span.end) / 2);
}

void WireOverlayPages(Desk& desk, Sheet& sheet) {
    WireAddPage(desk, sheet);
    sheet.OnRefresh([&desk] {
        if (const auto* overlay = desk.Selected<ReplayOverlay>()) ShowKind(desk.Get("page-overlay"), *overlay);
    });
    sheet.WireText("overlay-text", sheet.OfSelected(&ReplayOverlay::text));
    auto& text = desk.Get<doc::TextField>("overlay-text");
    desk.On<doc::FocusIn>(text, [&text](doc::FocusIn&) {  // typing replaces the text that a new graphic begins with
        if (text.Value() == Loc("replay_text_default")) text.After(0, [&text] { text.edit.SelectAll(); });
    });
    sheet.WireText("overlay-subtext", sheet.OfSelected(&ReplayOverlay::subtext));
    WireNamed(desk, sheet, "replay-view-chip", "view-", &ReplayOverlay::templateName);
    WireNamed(desk, sheet, "replay-stat-chip", "stat-", &ReplayOverlay::stat);
    WireTruckChips(desk, sheet);
    WireStyle(desk, sheet);

    desk.OnClick("overlay-tab-style", [&desk] { ShowOverlayTab(desk, false); });
    desk.OnClick("overlay-tab-anim", [&desk] { ShowOverlayTab(desk, true); });
    WireAnimation(desk, sheet, "in", &ReplayOverlay::in, ReplayOverlayAnim::LetterSlam, "replay_anim_");
    WireAnimation(desk, sheet, "out", &ReplayOverlay::out, ReplayOverlayAnim::LetterSlam, "replay_anim_");
    WireAnimation(desk, sheet, "loop", &ReplayOverlay::loop, ReplayOverlayLoop::Glow, "replay_loop_");
}

}  // namespace game::ReplayEditing
