#include "game/qa/runs/script_text.h"

#include <algorithm>
#include <regex>

namespace game {
namespace {

// The line without what stands in quotes, and without a remark at its end.
std::string WithoutLiterals(std::string_view line) {
    std::string plain;
    char quote = 0;
    for (std::size_t i = 0; i < line.size(); i++) {
        const char c = line[i];
        if (quote) {
            if (c == '\\') i++;
            else if (c == quote) quote = 0;
        } else if (line.substr(i).starts_with("//")) {
            break;
        } else {
            plain += c;
            if (c == '"' || c == '\'') quote = c;
        }
    }
    const std::size_t first = plain.find_first_not_of(" \t\r");
    return first == plain.npos ? "" : plain.substr(first, plain.find_last_not_of(" \t\r") + 1 - first);
}

bool OpensStatement(const std::string& line, const std::string& before) {
    static const std::regex continues(R"(^(else\b|catch\b|finally\b))");
    return !std::regex_search(line, continues) && (before.empty() || std::string_view(";{}").contains(before.back()));
}

bool IsNeededLater(const std::string& line) {
    static const std::regex needed(R"(^(using\s|ScriptTest\.|VYRGames\.SnagwireSdk\.ScriptTest\.|)"
                                   R"((var|const|[A-Za-z_][\w.]*(<[^;=()]*>)?(\[\])?\??)\s+[A-Za-z_]\w*\s*(=|;)))");
    return std::regex_search(line, needed);
}

std::vector<std::string> LinesOf(std::string_view text) {
    std::vector<std::string> lines;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find('\n', from), text.size());
        lines.emplace_back(text.substr(from, end - from));
        from = end + 1;
    }
    return lines;
}

}  // namespace

std::string ScriptFromLine(std::string_view script, int line) {
    if (line < 2 || script.empty()) return std::string(script);
    std::vector<std::string> lines = LinesOf(script);
    const std::size_t start = std::min(std::size_t(line) - 1, lines.size());
    std::string before;  // the last line with code
    int depth = 0;
    bool goes = false;  // whether the statement goes to which the line belongs
    const auto count = [&](const std::string& code) {
        for (const char c : code) depth = std::max(depth + (c == '{') - (c == '}'), 0);
    };
    const auto empty = [](std::string& text) { text = text.ends_with('\r') ? "\r" : ""; };
    for (std::size_t i = 0; i < start; i++) {
        if (const std::string code = WithoutLiterals(lines[i]); !code.empty()) {
            if (depth == 0 && OpensStatement(code, before)) goes = !IsNeededLater(code);
            before = code;
            count(code);
        }
        if (goes) empty(lines[i]);
    }
    // A block that was emptied in part goes as a whole.
    for (std::size_t i = start; goes && depth > 0 && i < lines.size(); i++) {
        count(WithoutLiterals(lines[i]));
        empty(lines[i]);
    }
    std::string text;
    for (std::size_t i = 0; i < lines.size(); i++) text += (i ? "\n" : "") + lines[i];
    return text;
}

std::vector<int> LinesWithoutAwait(std::string_view script) {
    static const std::regex begun(
        R"((^|[;{})]|\belse)\s*(ActionExecutor\.(?!GetValue)\w+|ScriptTest\.(Pause|ExpectGoal|Shared|Barrier|Play))\s*\()");
    std::vector<int> found;
    std::string before;
    int number = 0;
    for (const std::string& line : LinesOf(script)) {
        number++;
        const std::string code = WithoutLiterals(line);
        if (code.empty()) continue;
        std::smatch match;
        if (std::regex_search(code, match, begun) && (match[1].length() > 0 || OpensStatement(code, before)))
            found.push_back(number);
        before = code;
    }
    return found;
}

std::string WithItsEnd(std::string script) {
    const std::size_t last = script.find_last_not_of(" \t\r\n");
    if (last != script.npos && script[last] != ';' && script[last] != '}') script.insert(last + 1, ";");
    return script;
}

}  // namespace game
