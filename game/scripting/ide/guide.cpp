#include "game/scripting/ide/guide.h"

#include "engine/assets/assets.h"

namespace game {
namespace {

constexpr std::string_view kMarker = "<!-- vyr:guide ", kMarkerEnd = " -->\n";

std::string WithPlainLineEnds(std::string_view text) {
    std::string plain(text);
    for (std::size_t at = 0; (at = plain.find("\r\n", at)) != plain.npos;) plain.erase(at, 1);
    return plain;
}

std::string Filled(std::string text, const TextMap& values) {
    for (std::size_t at = 0; (at = text.find("<<", at)) != text.npos;) {
        const std::size_t end = text.find(">>", at);
        const std::string_view name = std::string_view(text).substr(at + 2, end == text.npos ? 0 : end - at - 2);
        if (name.empty() || name.find_first_not_of("abcdefghijklmnopqrstuvwxyz-") != name.npos) {
            at += 2;
            continue;
        }
        const auto value = values.find(name);
        if (value == values.end()) throw engine::ArgumentError("No value for guide slot " + std::string(name));
        text.replace(at, end + 2 - at, value->second);
        at += value->second.size();
    }
    return text;
}

}  // namespace

const TextMap& ScriptGuide::Sections() {
    static const TextMap sections = [] {
        TextMap all;
        for (const std::string_view id : {CustomUi, EngineApi, Limits, VmGotchas})
            all.emplace(id, engine::AsText(engine::Assets::Read("ScriptDocs/" + std::string(id) + ".md").value()));
        return all;
    }();
    return sections;
}

std::string ScriptGuide::Expand(std::string_view markdown, const TextMap& values) {
    std::string text = WithPlainLineEnds(markdown);
    for (std::size_t at = 0; (at = text.find(kMarker, at)) != text.npos;) {
        const std::size_t end = text.find(kMarkerEnd, at);
        if (end == text.npos || (at > 0 && text[at - 1] != '\n')) {
            at += kMarker.size();
            continue;
        }
        const std::string id = text.substr(at + kMarker.size(), end - at - kMarker.size());
        const auto section = Sections().find(id);
        if (section == Sections().end()) throw engine::ArgumentError("No guide section " + id);
        const std::string filled = Filled(WithPlainLineEnds(section->second), values);
        text.replace(at, end + kMarkerEnd.size() - at, filled);
        at += filled.size();
    }
    return text;
}

}  // namespace game
