#include "game/scripting/host/ui/markup.h"

#include <fmt/ranges.h>

#include <charconv>

#include "engine/ui/contains.h"
#include "engine/ui/doc/style_text.h"
#include "engine/ui/text.h"
#include "game/framework/util/small_letters.h"
#include "game/scripting/host/ui/elements.h"
#include "game/scripting/host/vector/svg_sanitizer.h"
#include "game/scripting/host/vector/svg_syntax.h"

namespace game::UiMarkup {
namespace {

constexpr int kLongestFile = 32768;
constexpr int kMostChoices = 64;                                                 // the most choices of a DropdownField
constexpr std::size_t kMostSheets = 4, kMostSelectors = 256, kMostClasses = 16;  // the work of styling is their product

using Names = std::vector<std::string_view>;

struct ElementKind {
    std::string_view tag;
    Names attributes{};  // attributes beyond the common ones. A ModElement knows its own by itself
    bool isOwn = false, holdsChildren = false;
};
const Names kCommonAttributes{"style", "binding-path", "on-click", "on-change", "data-sample"};
const ElementKind kElementKinds[] = {{.tag = "VisualElement", .holdsChildren = true},
                                     {"Label", {"text"}},
                                     {"Button", {"text"}},
                                     {"ProgressBar", {"title", "low-value", "high-value", "value"}},
                                     {"Toggle", {"label", "value"}},
                                     {"Slider", {"label", "low-value", "high-value", "value"}},
                                     {"SliderInt", {"label", "low-value", "high-value", "value"}},
                                     {"TextField", {"label", "value", "placeholder-text"}},
                                     {"IntegerField", {"label", "value"}},
                                     {"FloatField", {"label", "value"}},
                                     {"DropdownField", {"label", "choices", "index", "value"}},
                                     {"RadioButton", {"label", "value"}},
                                     {"ScrollView", {"mode"}, false, true},
                                     {"Foldout", {"text", "value"}, false, true},
                                     {"GroupBox", {"text"}, false, true},
                                     {.tag = "Box", .holdsChildren = true},
                                     {"Svg", {"src"}, true},
                                     {"Icon", {}, true},
                                     {"Shape", {}, true},
                                     {"Stack", {}, true, true}};

const ElementKind* KindOf(std::string_view tag) {
    const auto found = std::ranges::find(kElementKinds, tag, &ElementKind::tag);
    return found == std::end(kElementKinds) ? nullptr : found;
}

doc::Subset SubsetOf(const UiLimits& limits) {
    static const doc::Subset::Names properties = [] {
        doc::Subset::Names all{
            "flex", "transition", "text-outline", "margin", "padding", "border-width", "border-color", "border-radius",
#define PROPERTY(code, kind, name, ...) name,
#include "engine/ui/doc/properties.def"
        };
        std::erase_if(all, [](const std::string& name) {
            return name == "font-definition" || (name.starts_with("background-") && name != "background-color");
        });
        for (const std::string_view attribute : FigureStyles) all.insert("--" + std::string(attribute));
        return all;
    }();
    doc::Subset subset{.tags = {}, .properties = properties, .elements = limits.maxElements, .depth = limits.maxDepth};
    for (const ElementKind& kind : kElementKinds) subset.tags.emplace(kind.tag);
    return subset;
}

bool HasHugeNumber(std::string_view style) {
    constexpr std::string_view kBetween = " \t\r\n\f,():;+";
    for (std::size_t at = 0; (at = style.find_first_not_of(kBetween, at)) != style.npos;
         at = style.find_first_of(kBetween, at)) {
        double number = 0;
        std::from_chars(style.data() + at, style.data() + style.size(), number);
        if (std::abs(number) > LargestStyleNumber) return true;
    }
    return false;
}

struct FileChecker {
    std::string_view path;
    UiDiagnostics& found;

    void Error(int line, const char* code, std::string message) const {
        found.push_back({std::string(path), line, 1, std::move(message), false, code});
    }
    void Take(const std::vector<doc::Problem>& problems) const {
        for (const doc::Problem& p : problems) found.push_back({p.path, p.line, p.column, p.message, p.warning, p.code});
    }
    bool IsShortEnough(std::string_view text) const {
        const int length = engine::ui::Units(text);
        if (length > kLongestFile)
            Error(1, "too-big", fmt::format("the file is {} characters; at most {}", length, kLongestFile));
        return length <= kLongestFile;
    }
    void CheckNumbers(int line, std::string_view style) const {
        if (HasHugeNumber(style)) Error(line, "value", fmt::format("numbers in styles are at most {}", LargestStyleNumber));
    }

    static bool Fits(const ElementKind& kind, std::string_view name, std::string_view value) {
        if (name == "src") return IsLocalFile(NormalizeLocal(value), ".svg");
        if (name == "mode") return value == "Vertical" || value == "Horizontal" || value == "VerticalAndHorizontal";
        if (name == "index") return SvgSyntax::ParseNumber(value, kMostChoices).has_value();
        if (name == "choices") return std::ranges::count(value, ',') < kMostChoices;
        if (!name.ends_with("value") || kind.tag == "TextField" || kind.tag == "DropdownField") return true;
        if (kind.tag == "Toggle" || kind.tag == "RadioButton" || kind.tag == "Foldout")
            return value == "true" || value == "false";
        if ((kind.tag == "SliderInt" || kind.tag == "IntegerField") && value.find_first_of(".eE") != value.npos)
            return false;
        return SvgSyntax::ParseNumber(value, SvgLimits().maxNumber).has_value();
    }

    void Check(const doc::MarkupNode& node) const {
        const ElementKind& kind = *KindOf(node.tag);
        const auto sample =
            kind.isOwn ? std::dynamic_pointer_cast<ModElement>(doc::Build({node.tag, {}, {}, {}, {}})) : nullptr;
        for (const auto& [name, value] : node.attributes) {
            if (name == "style") CheckNumbers(node.line, value);
            if (engine::ui::Contains(kCommonAttributes, name)) continue;
            if (engine::ui::Contains(kind.attributes, name) ? Fits(kind, name, value) : sample && sample->Set(name, value))
                continue;
            const std::string known = node.tag == "Shape" && name == "kind"
                                          ? fmt::format("; it has {}", fmt::join(ShapeGeometry::Kinds, ", "))
                                          : "";
            Error(node.line, "attribute", fmt::format("<{}> cannot have {}=\"{:.40}\"{}", node.tag, name, value, known));
        }
        if (node.classes.size() > kMostClasses)
            Error(node.line, "classes", fmt::format("more than {} classes", kMostClasses));
        if (!kind.holdsChildren && !node.children.empty())
            Error(node.line, "children", fmt::format("<{}> cannot hold other elements", node.tag));
        for (const doc::MarkupNode& child : node.children) Check(child);
    }
};

}  // namespace

std::vector<std::string_view> Elements() {
    Names tags;
    for (const ElementKind& kind : kElementKinds) tags.push_back(kind.tag);
    return tags;
}

std::string_view NamespaceOf(std::string_view element) {
    const ElementKind* kind = KindOf(element);
    return kind && kind->isOwn ? "VYRGames.Scripting.Ui" : UiNamespace;
}

std::string_view TextAttribute(std::string_view element) {
    return element == "Label" || element == "Button" || element == "Foldout" || element == "GroupBox" ? "text"
           : element == "ProgressBar"                                                                 ? "title"
                                                                                                      : "label";
}

std::string_view Attr(const doc::MarkupNode& node, std::string_view name) {
    for (const auto& [attribute, value] : node.attributes)
        if (attribute == name) return value;
    return {};
}

UxmlDocument ParseUxml(std::string_view text, std::string_view path, const UiLimits& limits) {
    UxmlDocument document;
    const FileChecker checker{path, document.diagnostics};
    if (!checker.IsShortEnough(text)) return document;
    const doc::Subset subset = SubsetOf(limits);
    doc::ParsedMarkup parsed = doc::ParseMarkup(text, path, &subset);
    checker.Take(parsed.problems);
    for (const doc::MarkupNode& root : parsed.roots) checker.Check(root);
    document.roots = std::move(parsed.roots);
    for (const std::string& source : parsed.sheets) {
        if (IsLocalFile(NormalizeLocal(source), ".uss")) document.styleSources.push_back(NormalizeLocal(source));
        else checker.Error(1, "style", "a <Style> can only name a style sheet of the mod");
    }
    if (document.styleSources.size() > kMostSheets)
        checker.Error(1, "style", fmt::format("more than {} style sheets", kMostSheets));
    return document;
}

UssSheet ParseUss(std::string_view text, std::string_view path) {
    UssSheet result;
    const FileChecker checker{path, result.diagnostics};
    if (!checker.IsShortEnough(text)) return result;
    const doc::Subset subset = SubsetOf({});
    result.sheet = doc::ParseSheet(text, path, &subset);
    checker.Take(result.sheet.problems);
    std::size_t selectors = 0;
    for (const doc::Rule& rule : result.sheet.rules) {
        selectors += rule.selectors.size();
        for (const doc::Rule::Entry& entry : rule.entries) checker.CheckNumbers(entry.line, entry.value);
    }
    if (selectors > kMostSelectors) checker.Error(1, "selectors", fmt::format("more than {} selectors", kMostSelectors));
    return result;
}

bool SetStyle(doc::Element& element, std::string_view property, std::string_view value) {
    static const doc::Subset kSubset = SubsetOf({});
    property = doc::PlainName(property);
    if (!kSubset.properties.contains(property) || HasHugeNumber(value)) return false;
    doc::StyleSet style = SetOf(element.Inline());
    if (!doc::ReadDeclaration(style, property, value, doc::Pictures::Leave)) return false;
    SetAll(element.Inline(), std::move(style));
    return true;
}

bool IsLocalFile(std::string_view path, std::string_view extension) {
    return InSmallLetters(path).ends_with(extension) && !path.starts_with('/') && !path.contains(':') &&
           !path.contains("..");
}

bool IsUiFile(std::string_view path) {
    const std::string lower = InSmallLetters(path);
    return lower.ends_with(".uxml") || lower.ends_with(".uss") || lower.ends_with(".svg");
}

UiDiagnostics Diagnostics(std::string_view path, std::string_view text) {
    const std::string lower = InSmallLetters(path);
    if (lower.ends_with(".svg")) return SvgSanitizer::Check(text, path);
    return lower.ends_with(".uss") ? CheckUss(text, path) : ParseUxml(text, path).diagnostics;
}

std::string NormalizeLocal(std::string_view path) {
    std::string plain(path);
    std::ranges::replace(plain, '\\', '/');
    std::string_view rest = plain;
    while (rest.starts_with("./")) rest.remove_prefix(2);
    return std::string(rest);
}

}  // namespace game::UiMarkup
