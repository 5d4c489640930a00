#include "game/scripting/host/ui/design/markup_text.h"

#include <algorithm>

#include "engine/ui/contains.h"
#include "game/framework/util/trim.h"

namespace game {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";
constexpr std::pair<char, std::string_view> kEscapes[]{{'&', "&amp;"},  {'<', "&lt;"},    {'>', "&gt;"},
                                                       {'"', "&quot;"}, {'\'', "&apos;"}, {'\n', "&#10;"}};

std::string Escaped(std::string_view plain) {
    std::string escaped;
    for (const char c : plain) {
        const auto found = std::ranges::find(kEscapes, c, [](const auto& each) { return each.first; });
        if (found == std::end(kEscapes)) escaped += c;
        else escaped += found->second;
    }
    return escaped;
}

std::string Plain(std::string_view escaped) {
    std::string plain;
    while (!escaped.empty()) {
        const auto found =
            std::ranges::find_if(kEscapes, [&](const auto& each) { return escaped.starts_with(each.second); });
        const bool isEscape = found != std::end(kEscapes);
        plain += isEscape ? found->first : escaped.front();
        escaped.remove_prefix(isEscape ? found->second.size() : 1);
    }
    return plain;
}

// "ui:Label" is a "Label".
std::string_view LocalName(std::string_view name) { return name.substr(name.find(':') + 1); }

// Where a tag ends; a ">" may stand in its texts.
std::size_t EndOfTag(std::string_view text, std::size_t at) {
    for (char quote = 0; at < text.size(); at++) {
        if (quote) quote = text[at] == quote ? 0 : quote;
        else if (text[at] == '"' || text[at] == '\'') quote = text[at];
        else if (text[at] == '>') return at + 1;
    }
    return text.size();
}

}  // namespace

void MarkupText::Read() {
    constexpr int kNone = -1;
    elements_.clear(), sheets_.clear();
    rootBegins_ = rootEnds_ = 0;
    std::vector<int> open;  // the elements around; kNone for others
    const std::string_view text = text_;
    for (std::size_t at = 0; (at = text.find('<', at)) != text.npos;) {
        const auto skip = [&](std::string_view begin, std::string_view end) {
            if (!text.substr(at).starts_with(begin)) return false;
            at = std::min(text.find(end, at), text.size() - end.size()) + end.size();
            return true;
        };
        if (skip("<!--", "-->") || skip("<![CDATA[", "]]>") || skip("<?", "?>") || skip("<!", ">")) continue;
        const std::size_t end = EndOfTag(text, at);
        if (text.substr(at).starts_with("</")) {
            if (open.size() == 1) rootEnds_ = at;
            if (!open.empty() && open.back() != kNone) elements_[std::size_t(open.back())].close = end;
            if (!open.empty()) open.pop_back();
            at = end;
            continue;
        }
        const std::size_t nameEnd = std::min(text.find_first_of(" \t\r\n/>", at + 1), text.size());
        const std::string_view name = LocalName(text.substr(at + 1, nameEnd - at - 1));
        const bool closed = end >= 2 && text[end - 2] == '/';
        const bool isElement = name != "UXML" && name != "Style";
        if (open.empty()) rootBegins_ = rootEnds_ = end;
        elements_.push_back({at, nameEnd, end, end});
        if (name == "Style") sheets_.push_back(Attribute(Count() - 1, "src"));
        if (!isElement) elements_.pop_back();
        if (!closed) open.push_back(isElement ? Count() - 1 : kNone);
        at = end;
    }
}

std::optional<MarkupText::Value> MarkupText::Find(int element, std::string_view name) const {
    const Tag& tag = elements_[std::size_t(element)];
    const std::string_view text = text_;
    for (std::size_t at = tag.nameEnd; (at = text.find_first_not_of(" \t\r\n/>", at)) < tag.end;) {
        const std::size_t equals = text.find('=', at), quote = text.find_first_of("\"'", equals);
        if (quote >= tag.end) break;
        const std::size_t last = text.find(text[quote], quote + 1);
        if (last >= tag.end) break;
        if (Trim(text.substr(at, equals - at)) == name) return Value{at, quote + 1, last};
        at = last + 1;
    }
    return std::nullopt;
}

void MarkupText::Replace(std::size_t from, std::size_t to, std::string_view with) {
    text_.replace(from, to - from, with);
    Read();
}

std::string MarkupText::Attribute(int element, std::string_view name) const {
    const std::optional<Value> found = Find(element, name);
    return found ? Plain(std::string_view(text_).substr(found->begin, found->end - found->begin)) : "";
}

void MarkupText::SetAttribute(int element, std::string_view name, std::string_view value) {
    const std::optional<Value> found = Find(element, name);
    const std::size_t last = text_.find_last_not_of(" \t\r\n/>", elements_[std::size_t(element)].end - 1) + 1;
    if (found && !value.empty()) return Replace(found->begin, found->end, Escaped(value));
    if (found) return Replace(text_.find_last_not_of(kBlanks, found->at - 1) + 1, found->end + 1, "");
    if (!value.empty()) Replace(last, last, " " + std::string(name) + "=\"" + Escaped(value) + '"');
}

void MarkupText::SetStyle(int element, const StyleChanges& changes) {
    StyleChanges all;
    const std::string style = Attribute(element, "style");
    for (std::string_view rest = style; !rest.empty();) {
        const std::string_view one = rest.substr(0, rest.find(';'));
        rest.remove_prefix(std::min(one.size() + 1, rest.size()));
        if (const std::size_t colon = one.find(':'); colon != one.npos)
            all.emplace_back(Trim(one.substr(0, colon)), Trim(one.substr(colon + 1)));
    }
    for (const auto& [property, value] : changes) {
        const auto found = std::ranges::find(all, property, [](const auto& each) { return each.first; });
        if (found == all.end()) all.emplace_back(property, value);
        else found->second = value;
    }
    std::string text;
    for (const auto& [property, value] : all)
        if (!value.empty()) text += (text.empty() ? "" : " ") + property + ": " + value + ";";
    SetAttribute(element, "style", text);
}

void MarkupText::Remove(int element) {
    const Tag& tag = elements_[std::size_t(element)];
    // If the element has its line to itself, the whole line goes
    const std::size_t line = text_.find_last_not_of(" \t", tag.begin - 1);
    const std::size_t after = text_.find_first_not_of(" \t\r", tag.close);
    const bool isAlone = text_[line] == '\n' && after != text_.npos && text_[after] == '\n';
    Replace(isAlone ? line + 1 : tag.begin, isAlone ? after + 1 : tag.close, "");
}

// Makes sure that there is a root with room for content: a new file has none yet, and "<UXML />" holds nothing.
void MarkupText::OpenRoot() {
    if (!rootBegins_) return Replace(text_.size(), text_.size(), "<UXML>\n</UXML>\n");
    if (text_[rootBegins_ - 2] != '/') return;
    const std::size_t name = text_.rfind('<', rootBegins_ - 1) + 1,
                      last = text_.find_last_not_of(kBlanks, rootBegins_ - 3) + 1;
    const std::string root = text_.substr(name, text_.find_first_of(" \t\r\n/", name) - name);
    Replace(last, rootBegins_, ">\n</" + root + ">");
}

void MarkupText::Add(std::string_view markup) {
    OpenRoot();
    const std::size_t last = text_.find_last_not_of(" \t", rootEnds_ - 1) + 1;
    std::string added = text_[last - 1] == '\n' ? "" : "\n";
    for (std::string_view rest = markup; !rest.empty();) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        if (!line.empty()) added += "  " + std::string(line) + "\n";
    }
    Replace(last, last, added);
}

void MarkupText::UseSheet(std::string_view file) {
    if (engine::ui::Contains(sheets_, file)) return;
    OpenRoot();
    const std::string_view root = std::string_view(text_).substr(text_.rfind('<', rootBegins_ - 1) + 1);
    const std::string prefix(root.substr(0, root.find("UXML")));  // "ui:", or nothing
    Replace(rootBegins_, rootBegins_, "\n  <" + prefix + "Style src=\"" + std::string(file) + "\" />");
}

}  // namespace game
