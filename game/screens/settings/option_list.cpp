#include "game/screens/settings/option_list.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/ui/doc/fields.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/shell/sound_manager.h"

namespace game {

// Texts that the translators know under another key.
static constexpr std::pair<std::string_view, std::string_view> localizationKeys[] = {
    {"Low", "options_low"}, {"Medium", "options_medium"}, {"High", "options_high"},
    {"Off", "options_off"}, {"AO", "options_ao"},         {"RHRYTHM GUITARS", "RHYTHM GUITARS"},
};

std::string OptionList::Localize(std::string_view english) {
    if (english.empty()) return "";
    for (const auto& [text, key] : localizationKeys)
        if (text == english) english = key;
    return Language::GetTranslation(LanguageKey::FromData(english));
}

template <class T, class... A> static T* AddTo(doc::Element& parent, std::string_view classes, A... arguments) {
    const auto element = parent.AddNew<T>(arguments...);
    for (const auto word : std::views::split(classes, ' ')) element->Class(std::string_view(word));
    return element.get();
}

OptionList::OptionList(doc::Ptr<doc::Element> emptied) : panel_(std::move(emptied)) { panel_->Clear(); }

// ---- Rows

OptionList::Row& OptionList::AddRow(std::string_view caption) {
    auto* element = AddTo<doc::Element>(*panel_, "option row");
    element->SetName(caption);
    element->focusable = true;
    AddTo<doc::Label>(*element, "display grow", Localize(caption));
    return rows_.emplace_back(element->shared_from_this());
}

void OptionList::AddSwitcher(std::string_view caption, std::vector<std::string> choices, Get<int> get, Set<int> set) {
    AddSwitcher(caption, [choices = std::move(choices)] { return choices; }, std::move(get), std::move(set));
}

void OptionList::AddSwitcher(std::string_view caption, Get<std::vector<std::string>> choices, Get<int> get, Set<int> set) {
    const auto count = [choices] { return int(choices().size()); };
    AddStepper(
        caption, [=] { return choices().at(std::size_t(get())); },
        [=](int by) { return get() + by >= 0 && get() + by < count(); },
        [=](int by) { set((get() + by + count()) % count()); });
}

void OptionList::AddToggle(std::string_view caption, Get<bool> get, Set<bool> set) {
    AddSwitcher(caption, {"OFF", "ON"}, [get] { return int(get()); }, [set](int on) { set(on); });
}

// Return, or a click on the value, goes to the next one, and from the last to the first.
void OptionList::AddStepper(std::string_view caption, Get<std::string> text, std::function<bool(int)> canStep,
                            Set<int> step) {
    Row& row = AddRow(caption);
    const auto arrow = [&](int by) {
        auto* button = AddTo<doc::Element>(*row.element, by < 0 ? "stepper i-left" : "stepper i-right");
        button->SetName(std::string(caption) + (by < 0 ? " previous" : " next"));
        button->Tap([by, stepRow = row.step] { stepRow(by); });
        return button;
    };
    row.step = [=, this](int by) {
        if (canStep(by)) Change([&] { step(by); });
    };
    auto* const previous = arrow(-1);
    auto* const value = AddTo<doc::Label>(*row.element, "display value");
    auto* const next = arrow(1);
    const auto round = [=, this] { Change([&] { step(1); }); };
    row.element->Tap(round);
    row.element->On<doc::Submit>([round](doc::Submit&) { round(); });
    row.show = [=] {
        value->Set(Localize(text()));
        previous->Class("end", !canStep(-1));
        next->Class("end", !canStep(1));
    };
}

void OptionList::AddSlider(std::string_view caption, Get<float> get, Set<float> set) {
    constexpr float kSteps = 20;
    Row& row = AddRow(caption);
    auto* const slider = row.element->AddNew<doc::Slider>().get();
    slider->focusable = false;  // the whole row takes the focus instead
    auto* const share = AddTo<doc::Label>(*row.element, "display share");
    slider->SetName(std::string(caption) + " slider");
    slider->SetRange(0, 1);
    slider->On<doc::Changed<float>>([=, this](doc::Changed<float>& change) {
        set(change.now);
        Refresh();
    });
    row.step = [=, this](int by) { Change([&] { set(engine::Clamp01(std::round(get() * kSteps + float(by)) / kSteps)); }); };
    row.show = [=] {
        slider->SetQuietly(get());
        share->Set(FormatNumber(get(), "P0"));
    };
}

void OptionList::AddButton(std::string_view text, std::function<void()> call, Get<std::string> beside) {
    Row& row = AddRow(text);
    row.element->Class("action");
    auto* const value = AddTo<doc::Label>(*row.element, "display value");
    const auto press = [call, this] { Change(call); };
    row.element->Tap(press);
    row.element->On<doc::Submit>([press](doc::Submit&) { press(); });
    if (beside) row.show = [=] { value->Set(beside()); };
}

void OptionList::AddLine(std::initializer_list<std::string_view> cells, bool heading) {
    auto* const line = AddTo<doc::Element>(*panel_, heading ? "line row head" : "line row");
    for (const std::string_view cell : cells) AddTo<doc::Label>(*line, heading ? "caption cell" : "cell", Localize(cell));
    rows_.emplace_back(line->shared_from_this());
}

void OptionList::ShowLastWhile(Get<bool> condition) { rows_.back().shown = std::move(condition); }

// ---- Changes

void OptionList::Change(const std::function<void()>& change) {
    SoundManager::Play("TAP");
    change();
    Refresh();
}

void OptionList::Step(int direction) {
    for (const Row& row : rows_)
        if (row.element->Focused() && row.step) return row.step(direction);
}

void OptionList::Refresh() {
    for (const Row& row : rows_) {
        if (row.show) row.show();
        if (!row.shown) continue;
        row.element->Class("hidden", !row.shown());
        if (!row.shown()) row.element->Blur();
    }
}

}  // namespace game
