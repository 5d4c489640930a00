// What the pages of the sheet are built from.
#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"
#include "game/replay/overlay/vocabulary.h"
#include "game/replay/viewer/labels.h"
#include "game/replay/viewer/sheets/sheet.h"

using namespace engine;

namespace game::ReplayEditing {

std::string Sheet::Formatted(float value, Format format) {
    const int percent = RoundToInt(value * 100), tenths = RoundToInt(value * 10);
    switch (format) {
        case Format::Percent: return fmt::format("{}%", percent);
        case Format::SignedPercent: return percent ? fmt::format("{:+}%", percent) : "0%";
        case Format::Seconds: return fmt::format("{:.1f}s", value);
        default: return tenths ? fmt::format("{:+.1f}", value) : "0.0";
    }
}

doc::Slider& Sheet::WireSlider(const std::string& name, Format format, Place<float> place) {
    auto& slider = desk_.Get<doc::Slider>(name);
    auto& shown = desk_.Get<doc::Label>(name + "-value");
    desk_.On<doc::Changed<float>>(slider, [this, place, format, &shown](doc::Changed<float>& change) {
        BeginSheetEdit();
        if (float* value = place()) *value = change.now;
        shown.Set(Formatted(change.now, format));
    });
    OnRefresh([place, format, &slider, &shown] {
        if (const float* value = place()) slider.SetQuietly(*value);
        shown.Set(Formatted(slider.Value(), format));
    });
    return slider;
}

void Sheet::WireToggle(std::string_view name, Place<bool> place, Action changed) {
    auto& toggle = desk_.Get<doc::Toggle>(name);
    desk_.On<doc::Changed<bool>>(toggle, [this, place, changed](doc::Changed<bool>& change) {
        if (!place()) return;
        Change([&] {
            *place() = change.now;
            if (changed) changed();
        });
    });
    OnRefresh([place, &toggle] { toggle.SetQuietly(place() && *place()); });
}

doc::TextField& Sheet::WireText(std::string_view name, Place<std::string> place) {
    auto& field = desk_.Get<doc::TextField>(name);
    desk_.On<doc::Changed<std::string>>(field, [this, place](doc::Changed<std::string>& change) {
        if (!place()) return;
        BeginSheetEdit();
        *place() = change.now;
    });
    OnRefresh([place, &field] {
        if (const std::string* text = place(); text && *text != field.Value()) field.SetQuietly(*text);
    });
    return field;
}

// ---- Rows of buttons

Sheet::Buttons Sheet::BuildRows(doc::Element& container, const std::string& kind, Choices choices,
                                const std::function<doc::Button&(doc::Element&)>& add) {
    Buttons buttons;
    doc::Element* row = nullptr;
    for (int i = 0; i < choices.count || i % choices.columns; i++) {
        if (i % choices.columns == 0) (row = container.AddNew().get())->Class(kind + "-row");
        doc::Button& button = add(*row);
        if (i >= choices.count) {  // only fills the row, so that the others are as wide as in a full one
            button.Class(kind + "--empty");
            button.Enable(false);
            continue;
        }
        button.Find<doc::Label>({}, kind + "__label")->Set(choices.label(i));
        desk_.OnClick(button, [pick = choices.pick, i] { pick(i); });
        buttons.push_back(&button);
    }
    if (choices.active) OnRefresh([buttons, active = choices.active] { Activate(buttons, active()); });
    return buttons;
}

Sheet::Buttons Sheet::BuildGrid(doc::Element& container, std::string_view modifier, Choices choices) {
    const Ref<doc::Markup> tile = Assets::Load<doc::Markup>("UI/ReplayPickTile");
    return BuildRows(container, "replay-pick", std::move(choices), [&](doc::Element& row) -> doc::Button& {
        doc::Button& button = *tile->CloneInto(row)->Find<doc::Button>();
        button.Class(modifier);
        return button;
    });
}

Sheet::Buttons Sheet::BuildChips(doc::Element& container, Choices choices) {
    return BuildRows(container, "replay-chip", std::move(choices), [](doc::Element& row) -> doc::Button& {
        doc::Button& chip = *row.AddNew<doc::Button>();
        chip.Class("flat"), chip.Class("replay-chip");
        chip.AddNew<doc::Label>()->Class("replay-chip__label");
        return chip;
    });
}

void Sheet::Activate(const Buttons& buttons, int index) {
    static const doc::Word kActive = "is-active";
    for (int i = 0; doc::Button * button : buttons) button->Class(kActive, i++ == index);
}

Sheet::Buttons Sheet::BuildChoiceChips(std::string_view container, Ids values, bool inherit, int columns, std::string key,
                                       Place<std::string> place) {
    std::vector<std::string> ids(values.begin(), values.end());
    if (inherit) ids.insert(ids.begin(), "");
    Buttons chips =
        BuildChips(desk_.Get(container),
                   {int(ids.size()), columns, [&](int i) { return Loc(ids[i].empty() ? "replay_inherit" : key + ids[i]); },
                    [this, ids, place](int i) { place() ? Change([&] { *place() = ids[i]; }) : void(); },
                    [ids, place] { return !place()           ? -1
                                          : place()->empty() ? 0
                                                             : IndexIn(ids, *place()); }});
    if (inherit) chips.front()->Class("replay-chip--inherit"), chips.erase(chips.begin());
    return chips;
}

void Sheet::BuildThemeChips(std::string_view container, bool inherit, Place<std::string> place) {
    const Ids themes = overlays::Themes;
    for (int i = 0;
         doc::Button * chip : BuildChoiceChips(container, themes, inherit, 3, "replay_theme_", std::move(place))) {
        chip->Class(fmt::format("theme-{}", themes[i++]));
        const auto swatch = std::make_shared<doc::Element>();
        swatch->Class("replay-chip__swatch");
        chip->Insert(0, swatch);
    }
}

void Sheet::BuildStyleChips(std::string_view container, bool inherit, Place<std::string> place) {
    const Ids styles = overlays::Styles;
    for (int i = 0;
         doc::Button * chip : BuildChoiceChips(container, styles, inherit, 3, "replay_style_", std::move(place))) {
        chip->Class(fmt::format("style-{}", styles[i++]));
        const auto sample = std::make_shared<doc::Label>("Aa");
        sample->Class("replay-chip__sample");
        chip->Insert(0, sample);
    }
}

}  // namespace game::ReplayEditing
