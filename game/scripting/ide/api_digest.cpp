#include "game/scripting/ide/api_digest.h"

#include <fmt/format.h>

#include <charconv>

#include "game/scripting/diagnostic.h"

namespace game {
namespace {

std::size_t LengthOf(std::string_view text) { return ToUtf16(text).size(); }

std::string Joined(const std::vector<std::string>& parts, std::string_view between) {
    return fmt::format("{}", fmt::join(parts, between));
}

void AddOnce(std::vector<std::string>& to, std::string text) {
    if (!std::ranges::count(to, text)) to.push_back(std::move(text));
}

std::string WithMark(std::string text, const ScriptApiMember& member) {
    return member.readOnly ? text + " (read-only)" : text;
}

// A line break and the blanks around it become one blank.
std::string InOneLine(std::string_view text) {
    std::string line;
    for (std::size_t i = 0; i < text.size();) {
        const std::size_t end = std::min(text.find_first_not_of(" \t\r\n", i), text.size());
        const std::string_view blanks = text.substr(i, end - i);
        if (blanks.contains('\n')) line += ' ';
        else line += blanks;
        if (end < text.size()) line += text[end];
        i = end + 1;
    }
    return line;
}

std::string DescribeType(const ScriptApiType& type, int maxExampleChars) {
    std::string text = fmt::format("## {} — {}\n", type.name, type.description);
    std::vector<std::string> names;
    for (const ScriptApiMember& member : type.members) AddOnce(names, member.name);
    for (const std::string& name : names) {
        std::vector<std::string> signatures;
        std::string description, example;
        bool first = true;
        for (const ScriptApiMember& member : type.members) {
            if (member.name != name) continue;
            AddOnce(signatures, WithMark(type.name + "." + member.signature, member));
            if (description.empty()) description = member.description;
            if (std::exchange(first, false)) example = member.example;
        }
        text += Joined(signatures, " | ");
        if (!description.empty()) text += " — " + description;
        if (!example.empty() && int(LengthOf(example)) <= maxExampleChars) text += " e.g. " + InOneLine(example);
        text += '\n';
    }
    return text + '\n';
}

std::string LabelOf(const ScriptApiType& type) {
    if (!type.restricted) return type.name;
    std::vector<std::string> names;
    for (const ScriptApiMember& member : type.members) AddOnce(names, WithMark(member.name, member));
    return fmt::format("{} (only {})", type.name, Joined(names, ", "));
}

class Budget {
public:
    Budget(std::string& text, int most)
        : text_(text), left_(most > 0 ? int64_t(most) - int64_t(LengthOf(text)) : std::numeric_limits<int64_t>::max()) {}

    bool IsOverdrawn() const { return left_ < 0; }

    // What does not fit is left out, and what follows may fit again.
    void Add(std::string header, const std::vector<std::string>& pieces) {
        for (const std::string& piece : pieces) {
            const int64_t length = int64_t(LengthOf(header) + LengthOf(piece));
            if (length > left_) continue;
            text_ += std::exchange(header, "") + piece;
            left_ -= length;
        }
    }

private:
    std::string& text_;
    int64_t left_;
};

std::vector<std::string> SectionsOf(std::string_view guide) {
    std::vector<std::string> sections;
    for (const auto part : std::views::split(guide, '\n')) {
        const std::string_view line(part);
        if (sections.empty() || line.starts_with("## ")) sections.emplace_back();
        (sections.back() += line) += '\n';
    }
    if (!sections.empty()) sections.back().pop_back();
    return sections;
}

std::string_view Trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(" \t\r\n");
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r\n") + 1 - first);
}

std::string WithoutReturns(std::string_view text) {
    std::string plain(text);
    std::erase(plain, '\r');
    return plain;
}

// The line that a message names, such as 12 in "mode.cs(12,5): error"; 0: none.
int LineIn(std::string_view message) {
    for (std::size_t open = message.find('('); open != message.npos; open = message.find('(', open + 1)) {
        int line = 0, column = 0;
        const char* const end = message.data() + message.size();
        auto [at, error] = std::from_chars(message.data() + open + 1, end, line);
        if (error != std::errc()) continue;
        if (at != end && *at == ',') at = std::from_chars(at + 1, end, column).ptr;
        if (std::string_view(at, end).starts_with("):")) return line;
    }
    return 0;
}

}  // namespace

std::string ScriptApiDigest::Build(const ScriptApiDigestInput& input) {
    std::string text = "# " + input.title + "\n\n";
    std::vector<std::string> others;
    for (const ScriptApiType& type : input.api) {
        if (type.description.empty()) others.push_back(LabelOf(type));
        else text += DescribeType(type, input.maxExampleChars);
    }
    if (!others.empty()) text += input.otherTypesPrefix + Joined(others, "; ") + ".\n";

    text += "\n# Callbacks (declare only the ones you need)\n\n";
    for (const IdeEventDescriptor& event : input.events)
        text += fmt::format("void {}({}) — {}\n", event.name, event.parameters, event.description);

    Budget budget(text, input.maxChars);
    if (budget.IsOverdrawn()) {
        const std::string cut = ToUtf8(ToUtf16(text).substr(0, std::size_t(input.maxChars)));
        const std::size_t lineEnd = cut.rfind('\n');
        return lineEnd == cut.npos ? cut : cut.substr(0, lineEnd + 1);
    }
    if (!input.guide.empty()) budget.Add("\n# Guide\n\n", SectionsOf(FilterGuide(input.guide, input.guideSectionsLeftOut)));
    std::vector<std::string> examples;
    for (const ScriptDigestExample& each : input.examples)
        examples.push_back(fmt::format("\n## {}\n{}\n", each.label, Trimmed(each.source)));
    budget.Add("\n# Example " + input.examplesHeading + "\n", examples);
    return text;
}

std::string ScriptApiDigest::FilterGuide(std::string_view markdown, const NameList& sectionsLeftOut) {
    std::string kept;
    bool keeps = true;
    const std::string plain = WithoutReturns(markdown);
    for (const auto part : std::views::split(plain, '\n')) {
        const std::string_view line(part);
        if (line.starts_with("## ")) keeps = !std::ranges::count(sectionsLeftOut, Trimmed(line.substr(3)));
        if (keeps) (kept += line) += '\n';
    }
    return kept;
}

std::string ScriptApiDigest::FixErrorsSection(std::string_view source, const std::vector<std::string>& errors,
                                              int maxErrors) {
    constexpr std::size_t kQuoted = 160;
    std::string plain = WithoutReturns(source);
    std::vector<std::string> lines;
    for (const auto part : std::views::split(plain, '\n')) lines.emplace_back(std::string_view(part));
    plain.resize(plain.find_last_not_of('\n') + 1);
    std::string text =
        "# Fix these compile errors\n\nThe script below does not compile. Reply with the whole corrected "
        "script.\n\n```csharp\n" +
        plain + "\n```\n\nErrors:\n";
    int count = 0;
    for (const std::string& error : errors) {
        if (error.empty() || ++count > maxErrors) continue;
        std::string message = WithoutReturns(error);
        std::ranges::replace(message, '\n', ' ');
        text += "- " + message + "\n";
        const int line = LineIn(message);
        if (line < 1 || line > int(lines.size()) || Trimmed(lines[std::size_t(line - 1)]).empty()) continue;
        const std::u16string quoted = ToUtf16(Trimmed(lines[std::size_t(line - 1)]));
        text += fmt::format("  at: `{}{}`\n", ToUtf8(quoted.substr(0, kQuoted)), quoted.size() > kQuoted ? "…" : "");
    }
    if (count > maxErrors) text += fmt::format("- … and {} more\n", count - maxErrors);
    return text;
}

}  // namespace game
