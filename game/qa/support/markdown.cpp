#include "game/qa/support/markdown.h"

#include <algorithm>
#include <cctype>
#include <optional>

#include "engine/app/desktop.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/util/trim.h"

using namespace engine;

namespace game {
namespace {

bool IsBlank(char c) { return std::isspace(static_cast<unsigned char>(c)); }
bool IsDigit(char c) { return std::isdigit(static_cast<unsigned char>(c)); }

std::string_view WithoutIndent(std::string_view line) {
    line.remove_prefix(std::size_t(std::ranges::find_if_not(line, IsBlank) - line.begin()));
    return line;
}

// An item of a list: what follows "- " or "12. ". Empty if the line is none.
struct Item {
    bool numbered;
    std::string_view text;
};
std::optional<Item> ReadItem(std::string_view line) {
    line = WithoutIndent(line);
    const auto digits = std::size_t(std::ranges::find_if_not(line, IsDigit) - line.begin());
    const bool numbered = digits > 0 && line.substr(digits).starts_with('.');
    if (!numbered && !line.starts_with('-') && !line.starts_with('*')) return {};
    line.remove_prefix(numbered ? digits + 1 : 1);
    if (line.empty() || !IsBlank(line[0])) return {};
    return Item{numbered, WithoutIndent(line)};
}

bool IsWebAddress(std::string_view address) {
    const auto begins = [&](std::string_view with) {
        return address.size() >= with.size() && std::ranges::equal(address.substr(0, with.size()), with, {}, [](char c) {
                   return char(std::tolower(static_cast<unsigned char>(c)));
               });
    };
    return begins("https://") || begins("http://");
}

// Text between two equal marks, the first of which is at `at`, and where the text after them begins.
struct Span {
    std::string_view text;
    std::size_t next;
};
std::optional<Span> Between(std::string_view source, std::size_t at, std::string_view sign) {
    const std::size_t begin = at + sign.size(), end = source.find(sign, begin);
    if (!source.substr(at).starts_with(sign) || end == source.npos) return {};
    return Span{source.substr(begin, end - begin), end + sign.size()};
}

}  // namespace

std::vector<SnagwireMarkdownRenderer::InlineToken> SnagwireMarkdownRenderer::TokenizeInline(std::string_view source) {
    std::vector<InlineToken> tokens;
    std::string plain;
    const auto flush = [&] {
        for (std::size_t from = 0, end = 0; end != plain.npos; from = end + 1) {
            end = plain.find('\n', from);
            if (const std::string line = plain.substr(from, end - from); !line.empty())
                tokens.push_back({InlineKind::Text, line});
            if (end != plain.npos) tokens.push_back({InlineKind::Br});
        }
        plain.clear();
    };
    const auto take = [&](InlineKind kind, std::string_view value, std::string_view href = {}) {
        flush();
        tokens.push_back({kind, std::string(value), std::string(href)});
    };
    for (std::size_t at = 0; at < source.size();) {
        if (const auto bold = Between(source, at, "**")) {
            take(InlineKind::Bold, bold->text), at = bold->next;
        } else if (const auto italic = Between(source, at, "*"); italic && !italic->text.empty()) {
            take(InlineKind::Italic, italic->text), at = italic->next;
        } else if (const auto code = Between(source, at, "`")) {
            take(InlineKind::Code, code->text), at = code->next;
        } else {
            if (const std::size_t close = source[at] == '[' ? source.find(']', at) : source.npos;
                close != source.npos && source.substr(close + 1).starts_with('('))
                if (const std::size_t end = source.find(')', close); end != source.npos)
                    if (const auto address = Trim(source.substr(close + 2, end - close - 2)); IsWebAddress(address)) {
                        take(InlineKind::Link, source.substr(at + 1, close - at - 1), address);
                        at = end + 1;
                        continue;
                    }
            plain += source[at++];
        }
    }
    flush();
    return tokens;
}

std::vector<SnagwireMarkdownRenderer::Block> SnagwireMarkdownRenderer::Blocks(std::string_view source) {
    std::vector<Block> blocks;
    const auto add = [&](std::string_view text, std::string begin, bool item) {
        Block block{std::move(begin), {}, item};
        for (const InlineToken& token : TokenizeInline(text)) {
            block.text += token.kind == InlineKind::Br ? "\n" : token.value;
            if (block.href.empty()) block.href = token.href;
        }
        blocks.push_back(std::move(block));
    };
    std::string paragraph;
    const auto flush = [&] {
        if (const std::string_view text = Trim(paragraph); !text.empty()) add(text, "", false);
        paragraph.clear();
    };
    std::optional<Item> before;  // the item of the last line, if that was one
    int count = 0;
    while (!source.empty()) {
        const std::size_t end = std::min(source.find('\n'), source.size());
        std::string_view line = source.substr(0, end);
        source.remove_prefix(std::min(end + 1, source.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);
        const std::optional<Item> item = ReadItem(line);
        if (item) {
            flush();
            count = before && before->numbered == item->numbered ? count + 1 : 1;
            add(item->text, item->numbered ? std::to_string(count) + ". " : "• ", true);
        } else if (Trim(line).empty()) {
            flush();
        } else {
            if (!paragraph.empty()) paragraph += '\n';
            paragraph += line;
        }
        before = item;
    }
    flush();
    return blocks;
}

void SnagwireMarkdownRenderer::RenderTo(doc::Element& container, std::string_view source) {
    for (const Block& block : Blocks(source)) {
        const auto label = container.AddNew<doc::Label>(block.text);
        label->SetMarkup(false);
        label->Class("words"), label->Class("item", block.item), label->Class("link", !block.href.empty());
        if (!block.href.empty()) label->Tap([href = block.href] { Desktop::OpenAddress(href); });
    }
}

std::string SnagwireMarkdownRenderer::StripForPreview(std::string_view source) {
    std::string text;
    while (!source.empty()) {
        const std::size_t end = std::min(source.find('\n'), source.size());
        const std::string_view line = source.substr(0, end);
        const std::optional<Item> item = ReadItem(line);
        if (item && !item->numbered) text += "• ";
        for (const InlineToken& token : TokenizeInline(item ? item->text : line)) text += token.value;
        if (end < source.size()) text += '\n';
        source.remove_prefix(std::min(end + 1, source.size()));
    }
    return text;
}

}  // namespace game
