#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/doc/element.h"

namespace game {

namespace doc = engine::ui::doc;

// The rows of one tab of the options: a caption, and what changes the setting. Each takes the focus as a whole, left and right
// step its value, and after any change all rows ask for their values again. Texts are English, and their own keys.
// A row is named like its caption, for tours.
class OptionList {
public:
    template <class T> using Get = std::function<T()>;
    template <class T> using Set = std::function<void(T)>;

    explicit OptionList(doc::Ptr<doc::Element> panel);  // also empties the panel
    OptionList(const OptionList&) = delete;

    // Steps end at the first and the last choice
    void AddSwitcher(std::string_view caption, std::vector<std::string> choices, Get<int>, Set<int>);
    void AddSwitcher(std::string_view caption, Get<std::vector<std::string>> choices, Get<int>,
                     Set<int>);  // these choices may change
    void AddToggle(std::string_view caption, Get<bool>, Set<bool>);
    void AddSlider(std::string_view caption, Get<float>, Set<float>);  // 0 to 1
    void AddButton(std::string_view text, std::function<void()>, Get<std::string> beside = {});
    void AddLine(std::initializer_list<std::string_view> cells, bool heading = false);  // adds text that can't be changed
    void ShowLastWhile(Get<bool>);

    void Step(int direction);  // steps the value of the row that has the focus
    void Refresh();

    static std::string Localize(std::string_view english);

private:
    struct Row {
        doc::Ptr<doc::Element> element;
        std::function<void()> show = {};
        std::function<void(int direction)> step = {};
        Get<bool> shown = {};
    };

    Row& AddRow(std::string_view caption);
    void AddStepper(std::string_view caption, Get<std::string> text, std::function<bool(int)> canStep, Set<int> step);
    void Change(const std::function<void()>&);

    doc::Ptr<doc::Element> panel_;
    std::vector<Row> rows_;
};

// Fills the list of options while its tab is selected.
class UIOptionTab {
public:
    virtual ~UIOptionTab() = default;
    virtual void Fill(OptionList&) = 0;  // called again after a change of the language, with another list
};

}  // namespace game
