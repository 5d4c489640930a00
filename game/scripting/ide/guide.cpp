#include "game/scripting/ide/guide.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/error.h"

namespace game {
namespace {

std::string WithoutReturns(std::string_view text) {
    std::string plain(text);
    std::erase(plain, '\r');
    return plain;
}

const std::string& TextOf(const TextMap& all, std::string_view name, std::string_view what) {
    const auto found = all.find(name);
    if (found == all.end()) throw engine::ArgumentError(fmt::format("No {} {}", what, name));
    return found->second;
}

std::string Filled(std::string text, const TextMap& values) {
    for (std::size_t open = 0, close; (open = text.find("<<", open)) != text.npos;) {
        if ((close = text.find(">>", open)) == text.npos) break;
        const std::string& value = TextOf(values, text.substr(open + 2, close - open - 2), "value for guide slot");
        text.replace(open, close + 2 - open, value);
        open += value.size();
    }
    return text;
}

}  // namespace

const TextMap& ScriptGuide::Sections() {
    static const TextMap sections = [] {
        TextMap all;
        for (const char* id : {CustomUi, EngineApi, Limits, VmGotchas})
            if (const auto bytes = engine::Assets::Read(fmt::format("ScriptDocs/Guide/{}.md", id)))
                all[id] = WithoutReturns(engine::AsText(*bytes));
        return all;
    }();
    return sections;
}

std::string ScriptGuide::Expand(std::string_view markdown, const TextMap& values) {
    constexpr std::string_view kBefore = "<!-- vyr:guide ", kAfter = " -->\n";
    const std::string plain = WithoutReturns(markdown);
    std::string guide;
    for (std::string_view rest = plain; !rest.empty();) {
        std::string_view line = rest.substr(0, std::min(rest.find('\n'), rest.size() - 1) + 1);
        rest.remove_prefix(line.size());
        if (line.starts_with(kBefore) && line.ends_with(kAfter)) {
            line = line.substr(kBefore.size(), line.size() - kBefore.size() - kAfter.size());
            guide += Filled(TextOf(Sections(), line, "guide section"), values);
        } else guide += line;
    }
    return guide;
}

}  // namespace game
