#pragma once

#include <expected>

#include "game/scripting/host/problem.h"
#include "game/scripting/host/ui/elements.h"
#include "game/scripting/host/ui/markup.h"

namespace VYRGames::Scripting::Ui {

// What counts towards the limits of a script.
struct UiUsage {
    int Elements = 0, Bindings = 0, Points = 0;
};

// What ties an element to its script. Empty: nothing does.
struct UiBinding {
    doc::Ptr<doc::Element> Element;
    std::string Text{};   // with tokens in braces
    std::string Field{};  // that its value follows, and changes
    std::string OnClick{}, OnChange{};
};

// The elements that are made of one document, with its sheets and images. Only files of the script are ever read.
class ViewContent {
public:
    // `file` is among the script's files; `others` is what its other views use. The first error refuses all.
    static std::expected<std::shared_ptr<ViewContent>, UiDiagnostic> Build(const Modding::ModScript&,
                                                                           const std::string& file, const UiLimits&,
                                                                           UiUsage others);
    ViewContent() = default;
    ViewContent(const ViewContent&) = delete;
    ~ViewContent();

    doc::Ptr<doc::Element> Root;
    std::vector<UiBinding> Bindings;
    std::vector<doc::Ptr<doc::Element>> Controls;  // all that would take the pointer
    std::vector<doc::Ptr<VectorElement>> Drawings;
    std::vector<engine::Ref<doc::StyleSheet>> Sheets;
    UiUsage Usage;
    bool DroppedBindings = false;  // there were more than the limit allows
};

// A file of a script as its author knows it: "Level/Mods/Boost/hud.uxml".
std::string WorkspacePath(const Modding::ModScript&, std::string_view file);

}  // namespace VYRGames::Scripting::Ui
