// The colours of the whole replay, and the branding of its graphics.
#include "game/replay/effects/looks.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/overlay/stat_texts.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using enum Sheet::Format;

void WireGrade(Desk& desk, Sheet& sheet) {
    const Sheet::Ids presets = LookPresets;
    const auto slug = [presets](int i) { return std::string(presets[i].empty() ? "none" : presets[i]); };
    const Sheet::Buttons tiles =
        sheet.BuildGrid(desk.Get("look-presets"), "replay-pick--look",
                        {int(presets.size()), 4, [&](int i) { return Loc("replay_look_" + slug(i)); },
                         [&sheet, presets](int i) { sheet.Change([&] { Desk::Edit().look.preset = presets[i]; }); },
                         [presets] { return IndexIn(presets, Desk::Edit().look.preset); }});
    for (int i = 0; doc::Button * tile : tiles) tile->Class("look-" + slug(i++));

    const struct {
        const char* name;
        float ReplayLook::* field;
        Sheet::Format format;
    } sliders[] = {{"look-intensity", &ReplayLook::intensity, Percent},
                   {"look-exposure", &ReplayLook::exposure, Signed},
                   {"look-contrast", &ReplayLook::contrast, SignedPercent},
                   {"look-saturation", &ReplayLook::saturation, SignedPercent},
                   {"look-temperature", &ReplayLook::temperature, SignedPercent},
                   {"look-tint", &ReplayLook::tint, SignedPercent},
                   {"look-vignette", &ReplayLook::vignette, Percent},
                   {"look-grain", &ReplayLook::grain, Percent}};
    for (const auto& [name, field, format] : sliders)
        sheet.WireSlider(name, format, Sheet::OfEdit(&ReplayEdit::look, field));
}

void WireBranding(Desk& desk, Sheet& sheet) {
    const auto of = [](auto field) { return Sheet::OfEdit(&ReplayEdit::branding, field); };
    sheet.BuildThemeChips("brand-themes", false, of(&ReplayBranding::theme));
    sheet.BuildStyleChips("brand-styles", false, of(&ReplayBranding::style));
    WireLogoPick(desk, sheet, "brand-logo-pick", false, of(&ReplayBranding::logo));
    sheet.BuildChoiceChips("brand-shapes", overlays::LogoShapes, false, 4, "replay_logo_shape_",
                           of(&ReplayBranding::logoShape));
    sheet.BuildChoiceChips("brand-fits", overlays::LogoFits, false, 3, "replay_logo_fit_", of(&ReplayBranding::logoFit));
    sheet.BuildChoiceChips("brand-backings", overlays::LogoBackings, false, 3, "replay_logo_back_",
                           of(&ReplayBranding::logoBacking));
    sheet.WireSlider("brand-logo-scale", Percent, of(&ReplayBranding::logoScale));
    sheet.WireText("brand-ticker", of(&ReplayBranding::ticker));
    doc::TextField& series = sheet.WireText("brand-series", of(&ReplayBranding::seriesName));
    doc::TextField& handle = sheet.WireText("brand-handle", of(&ReplayBranding::handle));
    sheet.OnRefresh([&series, &handle] {
        const ReplayMeta& meta = Desk::Player().Recording().meta;
        series.placeholder = meta.seriesName.empty() ? overlays::VenueName(meta) : meta.seriesName;
        handle.placeholder = "@" + meta.playerName;
        std::erase(handle.placeholder, ' ');
    });
}

// Makes cards for the brandings of the player's other replays. The function that it returns fills them anew.
std::function<void()> WireRecentBrandings(Desk& desk, Sheet& sheet) {
    constexpr int MaxRecentBrandings = 8;
    const auto recent = std::make_shared<std::vector<ReplayBranding>>();
    const auto inUse = [recent] {
        return int(std::ranges::find_if(*recent, [](const ReplayBranding& b) { return b.Equals(Desk::Edit().branding); }) -
                   recent->begin());
    };
    const Sheet::Buttons cards =
        sheet.BuildChips(desk.Get("brand-recent"),
                         {MaxRecentBrandings, 4, [](int) { return ""; },
                          [&sheet, recent](int i) { sheet.Change([&] { Desk::Edit().branding = recent->at(i); }); }, inUse});
    for (doc::Button* card : cards)
        for (const char* part : {"replay-chip__logo", "replay-chip__swatch"})
            card->Insert(0, std::make_shared<doc::Element>()), card->Children().front()->Class(part);
    return [&desk, &sheet, recent, cards] {
        *recent = ReplayLibrary::RecentBrandings(MaxRecentBrandings);
        desk.Get("page-look").Class("has-recent", !recent->empty());
        for (std::size_t i = 0; i < cards.size(); i++) {
            cards[i]->Class("is-unused", i >= recent->size());
            if (i >= recent->size()) continue;
            const ReplayBranding& branding = (*recent)[i];
            const std::string_view theme = overlays::Themes[std::max(0, IndexIn(overlays::Themes, branding.theme))];
            const std::string_view style = overlays::Styles[std::max(0, IndexIn(overlays::Styles, branding.style))];
            for (std::string_view each : overlays::Themes) cards[i]->Class("theme-" + std::string(each), each == theme);
            doc::Element& logo = *cards[i]->Find({}, "replay-chip__logo");
            logo.Class("hidden", branding.logo.empty());
            ShowLogo(sheet, logo, branding.logo);
            cards[i]->Find<doc::Label>()->Set(Loc("replay_style_" + std::string(style)));
        }
    };
}

}  // namespace

void WireLookPage(Desk& desk, Sheet& sheet) {
    const auto openLook = [&desk, &sheet, buildRecent = WireRecentBrandings(desk, sheet)](bool brand) {
        if (brand) buildRecent();
        desk.Get("page-look").Class("show-brand", brand);
        desk.Get("look-tab-grade").Class("is-active", !brand);
        desk.Get("look-tab-brand").Class("is-active", brand);
        sheet.replacing = false;
        sheet.OpenSheet("look", Loc("replay_look"));
        desk.Get<doc::ScrollView>("sheet-scroll").ScrollTo({});  // also where the other tab was scrolled down
    };
    for (const char* button : {"look-btn", "look-tab-grade"}) desk.OnClick(button, std::bind(openLook, false));
    for (const char* button : {"tool-brand", "look-tab-brand"}) desk.OnClick(button, std::bind(openLook, true));
    WireGrade(desk, sheet);
    WireBranding(desk, sheet);
}

}  // namespace game::ReplayEditing
