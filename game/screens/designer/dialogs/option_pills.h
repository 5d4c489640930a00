#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "engine/net/parse/data.h"
#include "engine/ui/doc/controls.h"
#include "game/online/generation/generation_config.h"

namespace game {

// Options beside a prompt: rows of chips, with one chip selected in each. Some rows also accept words of the player's own.
class OptionPills {
public:
    using Group = AIGenericClient::PillGroup;
    using Option = AIGenericClient::PillOption;
    using Element = engine::ui::doc::Element;
    template <class T> using Ptr = engine::ui::doc::Ptr<T>;

    static constexpr const char* CustomPillSentinel = "__custom__";

    std::function<bool(const Group&)> allowsCustom;  // which rows accept the player's own words; without this, none do
    // isNew is false if the option was chosen already
    std::function<void(const std::string& group, const Option&, bool isNew)> picked;

    // May be called again with newer groups; what was picked stays
    void Show(Element& container, AIGenericClient::PillGroups);
    const AIGenericClient::PillGroups& Groups() const { return groups_; }
    void Pick(const std::string& group, const std::string& option);

    // The selection as it is sent: an option's key, or a map with "custom".
    const engine::Parse::Map& Selected() const { return selected_; }
    // Give the group's name in capitals; nullptr: there is no such group, or the player has written words of their own
    const Option* SelectedOption(std::string_view group) const;
    void Restore(const engine::Parse::Map& saved);  // selects what was sent with an earlier request. Doesn't call `picked`

    std::optional<engine::Vec3> AggregateRotation() const;  // the rotation that all chosen options give together
    std::optional<float> AggregateFov() const;

    static std::string DisplayLabel(const Group&);

private:
    struct Row {
        const Group* group = nullptr;
        std::string selectedKey;
        std::map<std::string, Ptr<engine::ui::doc::Button>> chips;
        Ptr<Element> chipRow, customRow;  // customRow is null if the group takes no words of the player's own
        Ptr<engine::ui::doc::TextField> customField;
    };

    void AddRow(Element& container, const Group&);
    void AddCustom(Element& groupRow, Row&);
    void Sync(Row&);
    static const Option* Find(const Group&, std::string_view key);

    AIGenericClient::PillGroups groups_;
    std::map<std::string, Row> rows_;
    engine::Parse::Map selected_;
    std::map<std::string, std::string> customTexts_;
    std::set<std::string> pickedGroups_;
    bool silent_ = false;
};

}  // namespace game
