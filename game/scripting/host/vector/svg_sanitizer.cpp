#include "game/scripting/host/vector/svg_sanitizer.h"

#include <set>
#include <utility>

#include "engine/ui/contains.h"
#include "engine/ui/doc/xml.h"
#include "engine/ui/text.h"
#include "game/framework/util/small_letters.h"
#include "game/scripting/host/vector/svg_syntax.h"

namespace game {
namespace {

using engine::ui::doc::XmlReader;
using namespace SvgSyntax;

constexpr std::string_view kSvgNamespace = "http://www.w3.org/2000/svg";

// Lists are words between spaces.
constexpr std::string_view kPresentation =
    "fill fill-opacity fill-rule stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin stroke-miterlimit "
    "opacity";
constexpr std::string_view kAttributeOrder =  // attributes for presentation come after these
    "id viewBox d x y width height rx ry cx cy r fx fy x1 y1 x2 y2 points offset stop-color stop-opacity gradientUnits "
    "gradientTransform spreadMethod transform";
constexpr std::string_view kInGroups = "g defs linearGradient radialGradient path rect circle ellipse line polyline polygon";

struct ElementRule {
    std::string_view name, attributes, styles, children;
};
constexpr ElementRule kElementRules[] = {
    {"svg", "viewBox", kPresentation, kInGroups},
    {"g", "transform", kPresentation, kInGroups},
    {"defs", "", "", "linearGradient radialGradient"},
    {"path", "d transform", kPresentation, ""},
    {"rect", "x y width height rx ry transform", kPresentation, ""},
    {"circle", "cx cy r transform", kPresentation, ""},
    {"ellipse", "cx cy rx ry transform", kPresentation, ""},
    {"line", "x1 y1 x2 y2 transform", kPresentation, ""},
    {"polyline", "points transform", kPresentation, ""},
    {"polygon", "points transform", kPresentation, ""},
    {"linearGradient", "id x1 y1 x2 y2 gradientUnits gradientTransform spreadMethod", "", "stop"},
    {"radialGradient", "id cx cy r fx fy gradientUnits gradientTransform spreadMethod", "", "stop"},
    {"stop", "offset", "stop-color stop-opacity", ""}};

constexpr std::pair<std::string_view, std::string_view> kKeywordValues[] = {
    {"fill-rule", "nonzero evenodd"},
    {"stroke-linecap", "butt round square"},
    {"stroke-linejoin", "miter round bevel"},
    {"gradientUnits", "userSpaceOnUse objectBoundingBox"},
    {"spreadMethod", "pad reflect repeat"}};

std::vector<std::string_view> Pieces(std::string_view text, char between) {
    std::vector<std::string_view> pieces;
    for (std::size_t first = 0; first < text.size(); first += pieces.back().size() + 1)
        pieces.push_back(text.substr(first, text.find(between, first) - first));
    return pieces;
}
bool Lists(std::string_view list, std::string_view word) { return engine::ui::Contains(Pieces(list, ' '), word); }
const ElementRule& RuleOf(const SvgNode& node) { return *std::ranges::find(kElementRules, node.name, &ElementRule::name); }

bool IsHarmless(const SvgNode& node, std::string_view attribute) {
    return Lists("version baseProfile class", attribute) || attribute.starts_with("data-") ||
           (attribute == "id" && !node.IsGradient()) ||
           (node.name == "svg" && Lists("x y preserveAspectRatio enable-background", attribute));
}

bool IsPropertyName(std::string_view name) {
    return !name.empty() && name.size() <= 40 &&
           name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789-") == name.npos;
}

// Large enough not to vanish when it is rounded
bool HasArea(double width, double height) { return std::min(width, height) >= 0.0005; }

class SvgSanitizeRun {
public:
    SvgSanitizeRun(std::string_view text, std::string_view path, const SvgLimits& limits)
        : text_(text), path_(path), limits_(limits), xml_(text) {}

    SvgSanitizeResult Run() && {
        SvgSanitizeResult result;
        try {
            result.root = ReadFile();
            DropUnknownGradients(*result.root);
            result.document = SvgDocument::Build(*result.root, std::move(diagnostics_), limits_, path_);
        } catch (const UiDiagnostic& error) {
            diagnostics_.push_back(error);
            result.document.diagnostics = std::move(diagnostics_);
        }
        return result;
    }

private:
    // ---- Elements

    SvgNode ReadFile() {
        if (text_.empty()) Fail("empty", "the SVG file is empty");
        if (const int length = engine::ui::Units(text_); length > limits_.maxChars)
            Fail("too-big", fmt::format("the SVG is {} characters; at most {}", length, limits_.maxChars));
        if (!NextElement() || xml_.LocalName() != "svg" || !IsInSvgNamespace())
            Fail("root", "the root element must be <svg>");
        SvgNode root = ReadElement(1);
        NextElement();  // what follows must be well formed too
        return root;
    }

    bool NextElement() {  // false: the open element ends, or the file
        while (xml_.Next()) {
            line_ = xml_.Line();
            switch (xml_.Kind()) {
                case XmlReader::Start: return true;
                case XmlReader::End: return false;
                case XmlReader::Text: Warn("removed-text", "text was removed; show text with a Label instead"); break;
                case XmlReader::CharacterData: Warn("removed-cdata", "CDATA sections were removed"); break;
                case XmlReader::Comment: Warn("removed-comment", "comments were removed"); break;
                case XmlReader::Instruction: Warn("removed-pi", "processing instructions were removed"); break;
            }
        }
        line_ = std::max(xml_.Line(), 1);
        if (!xml_.Error().empty()) Fail("xml", xml_.Error());
        return false;
    }

    bool IsInSvgNamespace() const { return xml_.Space().empty() || xml_.Space() == kSvgNamespace; }

    SvgNode ReadElement(int depth) {
        SvgNode node{std::string(xml_.LocalName()), line_};
        if (depth > limits_.maxDepth)
            Fail("too-deep", fmt::format("elements are nested more than {} deep", limits_.maxDepth));
        if (++elementCount_ > limits_.maxElements)
            Fail("too-many-elements", fmt::format("more than {} elements", limits_.maxElements));
        if (node.IsGradient() && ++gradientCount_ > limits_.maxGradients)
            Fail("too-many-gradients", fmt::format("more than {} gradients", limits_.maxGradients));
        ReadAttributes(node);
        while (NextElement()) {
            if (IsInSvgNamespace() && Lists(RuleOf(node).children, xml_.LocalName())) {
                node.children.push_back(ReadElement(depth + 1));
                continue;
            }
            Warn("removed-element", fmt::format("<{}> was removed; it is not supported in a mod's SVG", xml_.Name()));
            xml_.Skip();
        }
        return node;
    }

    void ReadAttributes(SvgNode& node) {
        const ElementRule& rule = RuleOf(node);
        const bool isRoot = node.name == "svg";
        std::string_view style, width, height;
        for (const XmlReader::Attribute& attribute : xml_.Attributes()) {
            // Includes the prefix, so that no attribute of another namespace matches
            const std::string_view name = attribute.name;
            if (name == "xml:space" || (attribute.space.empty() && IsHarmless(node, name))) continue;
            if (name == "style") style = attribute.value;
            else if (isRoot && name == "width") width = attribute.value;
            else if (isRoot && name == "height") height = attribute.value;
            else if (!(Lists(rule.attributes, name) || Lists(rule.styles, name)) || !Keep(node, name, attribute.value))
                WarnOfAttribute(node, name);
        }
        for (const std::string_view declaration : Pieces(style, ';'))
            if (!Trim(declaration).empty()) ReadStyle(node, declaration);
        if (isRoot && !node.attributes.contains("viewBox")) node.attributes["viewBox"] = ViewBoxOfSize(width, height);
    }

    void ReadStyle(SvgNode& node, std::string_view declaration) {
        constexpr std::string_view kImportant = "!important";
        const std::size_t colon = declaration.find(':');
        const std::string name = InSmallLetters(Trim(declaration.substr(0, colon)));
        if (colon == declaration.npos || !IsPropertyName(name))
            return Warn("removed-style", fmt::format("a style declaration on <{}> was removed", node.name));
        std::string_view value = Trim(declaration.substr(colon + 1));
        if (InSmallLetters(value).ends_with(kImportant)) value.remove_suffix(kImportant.size());
        if (!Lists(RuleOf(node).styles, name) || !Keep(node, name, value))
            Warn("removed-style", fmt::format("the style property '{}' on <{}> was removed", name, node.name));
    }

    void DropUnknownGradients(SvgNode& node) {
        line_ = node.line;
        for (const char* paint : {"fill", "stroke"}) {
            const std::string_view id = ReferencedId(node.Attr(paint));
            if (id.empty() || ids_.contains(id)) continue;
            node.attributes.erase(paint);
            WarnOfAttribute(node, paint);
        }
        for (SvgNode& child : node.children) DropUnknownGradients(child);
    }

    // ---- Values. Wrong geometry refuses the file; a wrong look is only dropped.

    bool Keep(SvgNode& node, std::string_view name, std::string_view value) {
        std::optional<std::string> kept = Geometry(node, name, value);
        if (!kept) kept = Look(name, Trim(value));
        const bool isNoTransform = kept && kept->empty() && name.ends_with("ransform");
        if (kept && !isNoTransform) node.attributes[std::string(name)] = *kept;
        return kept.has_value();
    }

    std::optional<std::string> Geometry(const SvgNode& node, std::string_view name, std::string_view value) {
        const auto invalid = [&] { return fmt::format("<{}> has an invalid {}", node.name, name); };
        if (name == "d") return PathData(node, value);
        if (name == "viewBox") return ViewBox(value);
        if (name == "points") {
            const auto numbers = ParseNumberList(value, limits_.maxNumber);
            if (!numbers || numbers->size() % 2) Fail("bad-points", fmt::format("<{}> has invalid points", node.name));
            return FormatNumberList(*numbers);
        }
        if (name == "transform" || name == "gradientTransform") {
            const auto steps = ParseTransform(value, limits_.maxNumber);
            if (!steps) Fail("bad-transform", invalid());
            return FormatTransform(*steps);
        }
        const bool isSize = Lists("width height r rx ry", name);
        if (!isSize && !Lists("x y cx cy fx fy x1 y1 x2 y2", name)) return {};
        const auto length = ParseLength(value, node.IsGradient(), limits_.maxNumber);
        if (!length || (isSize && length->value < 0)) Fail("bad-number", invalid());
        return FormatNumber(length->value) + (length->percent ? "%" : "");
    }

    std::string PathData(const SvgNode& node, std::string_view value) {
        const auto segments = ParsePath(value, limits_.maxNumber);
        if (!segments) Fail("bad-path", fmt::format("<{}> has invalid path data", node.name));
        if ((pathCommandCount_ += int(segments->size())) > limits_.maxPathCommands)
            Fail("too-many-commands", fmt::format("more than {} path commands", limits_.maxPathCommands));
        return FormatPath(*segments);
    }

    std::string ViewBox(std::string_view value) const {
        const auto box = ParseNumberList(value, limits_.maxNumber);
        if (!box || box->size() != 4 || !HasArea((*box)[2], (*box)[3]))
            Fail("bad-viewbox", "the <svg> viewBox needs four numbers and a positive width and height");
        return FormatNumberList(*box);
    }

    std::string ViewBoxOfSize(std::string_view width, std::string_view height) const {
        const auto across = ParseLength(width, false, limits_.maxNumber),
                   down = ParseLength(height, false, limits_.maxNumber);
        if (!across || !down || !HasArea(across->value, down->value))
            Fail("no-viewbox", "the <svg> needs a viewBox (or a width and height in px)");
        return "0 0 " + FormatNumber(across->value) + " " + FormatNumber(down->value);
    }

    std::optional<std::string> Look(std::string_view name, std::string_view value) {
        const auto keptIf = [&](bool fine) { return fine ? std::optional(std::string(value)) : std::nullopt; };
        if (name == "id") return keptIf(IsValidId(value) && ids_.emplace(value).second);
        if (name == "fill" || name == "stroke") return CanonicalPaint(value);
        if (name == "stop-color") return CanonicalColor(value);
        for (const auto& [attribute, keywords] : kKeywordValues)
            if (attribute == name) return keptIf(Lists(keywords, value));

        const bool isWidth = name == "stroke-width", isLimit = name == "stroke-miterlimit";
        const auto length = ParseLength(value, !isWidth && !isLimit, limits_.maxNumber);
        if (!length || (!isWidth && value.ends_with("px"))) return {};
        if (!isWidth && !isLimit) return FormatNumber(std::clamp(length->value / (length->percent ? 100 : 1), 0., 1.));
        return length->value >= (isLimit ? 1 : 0) ? std::optional(FormatNumber(length->value)) : std::nullopt;
    }

    // ---- Reports

    [[noreturn]] void Fail(const char* code, std::string message) const {
        throw UiDiagnostic{path_, line_, 1, std::move(message), false, code};
    }
    void Warn(const char* code, std::string message) {
        if (warned_.insert(message).second) diagnostics_.push_back({path_, line_, 1, std::move(message), true, code});
    }
    void WarnOfAttribute(const SvgNode& node, std::string_view name) {
        Warn("removed-attribute", fmt::format("the attribute '{}' on <{}> was removed", name, node.name));
    }

    std::string_view text_;
    std::string path_;
    const SvgLimits& limits_;
    XmlReader xml_;
    UiDiagnostics diagnostics_;
    std::set<std::string, std::less<>> warned_, ids_;
    int line_ = 1, elementCount_ = 0, gradientCount_ = 0, pathCommandCount_ = 0;
};

// No canonical value holds a sign that XML would need escaped.
void WriteCanonical(const SvgNode& node, std::string& text) {
    text += "<" + node.name;
    if (node.name == "svg") text += fmt::format(" xmlns=\"{}\"", kSvgNamespace);
    for (const std::string_view names : {kAttributeOrder, kPresentation})
        for (const std::string_view name : Pieces(names, ' '))
            if (node.attributes.contains(name)) text += fmt::format(" {}=\"{}\"", name, node.Attr(name));
    text += node.children.empty() ? "/>\n" : ">\n";
    for (const SvgNode& child : node.children) WriteCanonical(child, text);
    if (!node.children.empty()) text += "</" + node.name + ">\n";
}

}  // namespace

SvgSanitizeResult SvgSanitizer::Run(std::string_view text, std::string_view path, const SvgLimits& limits) {
    return SvgSanitizeRun(text, path, limits).Run();
}

std::optional<std::string> SvgSanitizer::Canonicalize(std::string_view text, UiDiagnostics* report, std::string_view path,
                                                      const SvgLimits& limits) {
    const SvgSanitizeResult result = Run(text, path, limits);
    if (report) report->insert(report->end(), result.document.diagnostics.begin(), result.document.diagnostics.end());
    if (result.Failed()) return {};
    std::string canonical;
    WriteCanonical(*result.root, canonical);
    return canonical;
}

UiDiagnostics SvgSanitizer::Check(std::string_view text, std::string_view path, const SvgLimits& limits) {
    UiDiagnostics found;
    const std::optional<std::string> canonical = Canonicalize(text, &found, path, limits);
    if (!canonical) return {*FirstError(found)};
    if (*canonical == text) return {};
    for (UiDiagnostic& diagnostic : found) diagnostic.warning = false;
    if (found.empty())
        found.push_back({std::string(path), 1, 1,
                         "the SVG is not in its saved form; add it through the designer, which cleans it", false,
                         "not-canonical"});
    return found;
}

SvgDocument SvgDocument::Parse(std::string_view text, std::string_view path, const SvgLimits& limits) {
    return SvgSanitizer::Run(text, path, limits).document;
}

}  // namespace game
