#pragma once

#include <expected>

#include "engine/ui/doc/selector.h"
#include "game/scripting/host/problem.h"
#include "game/scripting/host/ui/elements.h"
#include "game/scripting/host/ui/markup.h"

namespace game {

// Everything that counts towards a script's limits.
struct UiUsage {
    int elements = 0, bindings = 0, points = 0;
};

// Connects an element to its script. Empty: it isn't connected.
struct UiBinding {
    doc::Ptr<doc::Element> element;
    std::string text{};   // contains tokens in braces, which are replaced
    std::string field{};  // the script's field that the element's value follows, and changes
    std::string onClick{}, onChange{};
    std::string sample{};    // stands for the text while no script runs
    bool isHandler = false;  // added by code, for an element that has a binding of its own
};

// What documents are made from: the path of a script, and the files in its folder.
struct UiFiles {
    UiFiles(const ModScript& script) : script(script.path), files(script.files) {}
    UiFiles(const std::string& script, const TextMap& files) : script(script), files(files) {}

    const std::string& script;
    const TextMap& files;
};

// The elements that are made of one document, with its sheets and images. Only files of the script are ever read.
class ViewContent {
public:
    // `file` is among the script's files; `others` is what its other views use. The first error refuses all.
    static std::expected<std::shared_ptr<ViewContent>, UiDiagnostic> Build(const UiFiles&, const std::string& file,
                                                                           const UiLimits&, UiUsage others);
    // Makes a view without a file: the script adds elements one by one, and can set a style sheet for them.
    static std::expected<std::shared_ptr<ViewContent>, UiDiagnostic> Make(const UiFiles&, const std::string& sheet);
    // Adds the elements of the markup to `parent`. Their bindings come last in the list. After an error, nothing is added.
    std::expected<doc::Ptr<doc::Element>, UiDiagnostic> Add(const UiFiles&, doc::Element& parent, std::string_view markup,
                                                            const UiLimits&, UiUsage others);
    void Remove(doc::Element&);  // removes the element with everything in it
    void StyleFigures() const;   // styles figures as the sheets say, by what the elements are and do now

    ViewContent() = default;
    ViewContent(const ViewContent&) = delete;
    ~ViewContent();

    doc::Ptr<doc::Element> root;
    std::vector<UiBinding> bindings;
    std::vector<doc::Ptr<doc::Element>> controls;  // all elements that would take the pointer
    std::vector<doc::Ptr<VectorElement>> drawings;
    std::vector<engine::Ref<doc::StyleSheet>> sheets;
    UiUsage usage;

    struct FigureRule {
        doc::Selector selector;
        std::string_view attribute;  // one of FigureStyles
        std::string value;
    };
    std::vector<FigureRule> figureRules;  // the strongest last
    bool droppedBindings = false;         // true: there were more bindings than the limit allows
    bool hasFile = true;
};

// A file of a script as its author knows it: "Level/Mods/Boost/hud.uxml".
std::string WorkspacePath(const UiFiles&, std::string_view file);

}  // namespace game
