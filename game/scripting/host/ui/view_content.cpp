#include "game/scripting/host/ui/view_content.h"

#include "engine/ui/doc/controls.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/surface.h"

namespace game {
namespace {

constexpr std::size_t kLongestMarkup = 4000;  // the longest markup that a script can add at once
// the most bytes that are read for one view, since it is built within a frame
constexpr std::size_t kMostBytesRead = 400'000;

// Builds the elements of a view. Throws the first error.
class ContentBuilder {
public:
    ContentBuilder(const UiFiles& script, const std::string& file, const UiLimits& limits, UiUsage others,
                   ViewContent& content)
        : files_(script),
          file_(file),
          folder_(file.substr(0, file.rfind('/') + 1)),
          limits_(limits),
          others_(others),
          content_(content) {}

    void Run() {
        const UxmlDocument document = UiMarkup::ParseUxml(Read(file_, 1), WorkspacePath(files_, file_), limits_);
        Require(document.diagnostics);
        content_.root = MakeOverlay("");
        content_.root->Class("script-page");
        for (const std::string& source : document.styleSources) AddSheet(folder_ + source);
        for (const doc::MarkupNode& node : document.roots) content_.root->Add(Make(node));
    }

    void RunEmpty(const std::string& sheet) {
        content_.root = MakeOverlay("");
        content_.root->Class("script-page");
        content_.hasFile = false;
        if (!sheet.empty()) AddSheetText(file_, sheet);
    }

    doc::Ptr<doc::Element> RunBelow(doc::Element& parent, std::string_view markup) {
        if (markup.size() > kLongestMarkup) Fail(1, "too-big", fmt::format("more than {} bytes", kLongestMarkup));
        int depth = 0;
        for (const doc::Element* above = &parent; above && above != content_.root.get(); above = above->Parent()) depth++;
        UiLimits below = limits_;
        below.maxDepth -= depth;
        if (below.maxDepth < 1) Fail(1, "depth", "the elements lie too deep in each other");
        const UxmlDocument document =
            UiMarkup::ParseUxml(fmt::format("<UXML>{}</UXML>", markup), WorkspacePath(files_, file_), below);
        Require(document.diagnostics);
        if (document.roots.empty() || !document.styleSources.empty()) Fail(1, "empty", "there is no element to add");
        std::vector<doc::Ptr<doc::Element>> made;
        for (const doc::MarkupNode& node : document.roots) made.push_back(Make(node));
        for (const auto& element : made) parent.Add(element);
        return made.front();
    }

private:
    [[noreturn]] void Fail(int line, const char* code, std::string message) const {
        throw UiDiagnostic{WorkspacePath(files_, file_), line, 1, std::move(message), false, code};
    }
    static void Require(const UiDiagnostics& diagnostics) {
        if (const UiDiagnostic* error = FirstError(diagnostics)) throw *error;
    }

    const std::string& Read(const std::string& file, int line) {
        const auto found = files_.files.find(file);
        if (found == files_.files.end()) Fail(line, "missing", fmt::format("there is no file '{:.80}'", file));
        if ((bytesRead_ += found->second.size()) > kMostBytesRead)
            Fail(line, "too-big", fmt::format("the document and its files are more than {} bytes", kMostBytesRead));
        return found->second;
    }

    void AddSheet(const std::string& file) { AddSheetText(file, Read(file, 1)); }
    void AddSheetText(const std::string& file, const std::string& text) {
        const UssSheet parsed = UiMarkup::ParseUss(text, WorkspacePath(files_, file));
        Require(parsed.diagnostics);
        content_.root->AddSheet(*content_.sheets.emplace_back(&doc::StyleSheet::Create(file, parsed.sheet)));
        for (const doc::Rule& rule : parsed.sheet.rules) AddFigureRules(rule);
    }
    void AddFigureRules(const doc::Rule& rule) {
        for (const doc::Rule::Entry& entry : rule.entries)
            for (const std::string_view attribute : FigureStyles)
                if (entry.property.starts_with("--") && entry.property.substr(2) == attribute)
                    for (const std::string& selector : rule.selectors)
                        AddFigureRule({*doc::ReadSelector(selector), attribute, entry.value});
    }
    void AddFigureRule(ViewContent::FigureRule rule) {
        std::vector<ViewContent::FigureRule>& all = content_.figureRules;
        const auto weight = [](const ViewContent::FigureRule& each) { return each.selector.weight; };
        all.insert(std::ranges::upper_bound(all, rule.selector.weight, {}, weight), std::move(rule));
    }

    std::shared_ptr<const SvgDocument> Image(const std::string& file, int line) {
        auto& image = images_[file];
        if (!image)
            image = std::make_shared<SvgDocument>(
                SvgDocument::Parse(Read(file, line), WorkspacePath(files_, file), limits_.svg));
        Require(image->diagnostics);
        if (others_.points + (content_.usage.points += image->pointCount) > limits_.svg.maxPointsPerScript)
            Fail(line, "too-many-points",
                 fmt::format("the images of a script have at most {} points", limits_.svg.maxPointsPerScript));
        return image;
    }

    doc::Ptr<doc::Element> Make(const doc::MarkupNode& node) {
        if (others_.elements + ++content_.usage.elements > limits_.maxElements)
            Fail(node.line, "elements", fmt::format("a script shows at most {} elements", limits_.maxElements));
        const doc::Ptr<doc::Element> element =
            doc::Build({node.tag, node.name, node.classes, node.attributes, {}, node.line});
        if (auto* own = dynamic_cast<ModElement*>(element.get()))
            for (const auto& [name, value] : node.attributes) own->Set(name, value);
        if (auto drawing = std::dynamic_pointer_cast<VectorElement>(element))
            content_.drawings.push_back(std::move(drawing));
        if (const std::string_view source = UiMarkup::Attr(node, "src"); !source.empty())
            dynamic_cast<Svg&>(*element).SetDocument(Image(folder_ + UiMarkup::NormalizeLocal(source), node.line));
        if (auto* field = dynamic_cast<doc::TextField*>(element.get())) field->edit.limit = limits_.textLength;
        else element->focusable = false;  // so that keys keep steering the truck
        Bind(node, element);

        for (const doc::MarkupNode& child : node.children) element->Add(Make(child));
        if (auto* stack = dynamic_cast<Stack*>(element.get())) stack->SpaceChildren();
        return element;
    }

    void Bind(const doc::MarkupNode& node, const doc::Ptr<doc::Element>& element) {
        const auto counted = [&](std::string_view wanted) {
            const bool fits = others_.bindings + content_.usage.bindings < limits_.maxBindings;
            if (!wanted.empty()) fits ? void(content_.usage.bindings++) : void(content_.droppedBindings = true);
            return std::string(fits ? wanted : "");
        };
        const std::string_view text = UiMarkup::Attr(node, UiMarkup::TextAttribute(node.tag));
        if (!text.empty()) SetText(*element, text, limits_.textLength);
        const std::string shown = TextOf(*element);  // cut, so that it holds only so many tokens
        const UiBinding& binding = content_.bindings.emplace_back(
            UiBinding{element, counted(BindingPath::HasTokens(shown) ? shown : ""),
                      counted(UiMarkup::Attr(node, "binding-path")), counted(UiMarkup::Attr(node, "on-click")),
                      counted(UiMarkup::Attr(node, "on-change")), std::string(UiMarkup::Attr(node, "data-sample"))});

        const bool isField = dynamic_cast<doc::AnyField*>(element.get()) && node.tag != "ProgressBar";
        if (isField || node.tag == "Button" || node.tag == "ScrollView" || !binding.onClick.empty())
            content_.controls.push_back(element);
    }

    const UiFiles files_;
    const std::string file_, folder_;
    const UiLimits& limits_;
    const UiUsage others_;
    ViewContent& content_;
    std::map<std::string, std::shared_ptr<const SvgDocument>> images_;
    std::size_t bytesRead_ = 0;
};

}  // namespace

std::expected<std::shared_ptr<ViewContent>, UiDiagnostic> ViewContent::Build(const UiFiles& script, const std::string& file,
                                                                             const UiLimits& limits, UiUsage others) {
    const auto content = std::make_shared<ViewContent>();
    try {
        ContentBuilder(script, file, limits, others, *content).Run();
    } catch (const UiDiagnostic& error) {
        return std::unexpected(error);
    }
    return content;
}

std::expected<std::shared_ptr<ViewContent>, UiDiagnostic> ViewContent::Make(const UiFiles& script,
                                                                            const std::string& sheet) {
    const auto content = std::make_shared<ViewContent>();
    try {
        ContentBuilder(script, "UI.Create", {}, {}, *content).RunEmpty(sheet);
    } catch (const UiDiagnostic& error) {
        return std::unexpected(error);
    }
    return content;
}

std::expected<doc::Ptr<doc::Element>, UiDiagnostic> ViewContent::Add(const UiFiles& script, doc::Element& parent,
                                                                     std::string_view markup, const UiLimits& limits,
                                                                     UiUsage others) {
    const UiUsage before = usage;
    const std::size_t bound = bindings.size(), controlled = controls.size(), drawn = drawings.size();
    try {
        return ContentBuilder(script, "UI.Add", limits, others, *this).RunBelow(parent, markup);
    } catch (const UiDiagnostic& error) {
        usage = before;
        bindings.resize(bound), controls.resize(controlled), drawings.resize(drawn);
        return std::unexpected(error);
    }
}

void ViewContent::Remove(doc::Element& element) {
    const auto isWithin = [&](const doc::Element* each) {
        while (each && each != &element) each = each->Parent();
        return each != nullptr;
    };
    std::erase_if(bindings, [&](const UiBinding& binding) {
        if (!isWithin(binding.element.get())) return false;
        for (const std::string* used : {&binding.text, &binding.field, &binding.onClick, &binding.onChange})
            usage.bindings -= !used->empty();
        binding.isHandler ? usage.bindings-- : usage.elements--;
        return true;
    });
    std::erase_if(controls, [&](const auto& control) { return isWithin(control.get()); });
    std::erase_if(drawings, [&](const auto& drawing) { return isWithin(drawing.get()); });
    element.Remove();
}

void ViewContent::StyleFigures() const {
    if (figureRules.empty()) return;
    for (const auto& drawing : drawings)
        for (const std::string_view attribute : FigureStyles) {
            const auto strongest = std::find_if(figureRules.rbegin(), figureRules.rend(), [&](const FigureRule& rule) {
                return rule.attribute == attribute && rule.selector.Fits(*drawing);
            });
            drawing->Restyle(attribute, strongest == figureRules.rend() ? "" : strongest->value);
        }
}

ViewContent::~ViewContent() {
    if (root) root->Remove();
    for (const auto& sheet : sheets) engine::Destroy(sheet.Get());
}

std::string WorkspacePath(const UiFiles& script, std::string_view file) {
    const std::string_view path = script.script;
    return fmt::format("{}/{}", path.substr(0, path.size() - (path.ends_with(".cs") ? 3 : 0)), file);
}

}  // namespace game
