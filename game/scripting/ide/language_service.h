#pragma once

#include "game/scripting/host/loader.h"
#include "game/scripting/ide/api_reference.h"
#include "game/scripting/ide/commands.h"

namespace game {

std::span<const std::string_view> ScriptKeywords();  // the keywords that are of use in a mode or mod

// Answers what an editor asks about one script of a mode or mod, whose whole text comes with each question. Lines and columns count from 1,
// in UTF-16 units. Answers are values for the editor's JSON. Any thread may call.
class LanguageService {
public:
    // `events`: the methods that the game calls, so that it can warn of others that only look like them.
    explicit LanguageService(ModScriptLoader, std::vector<IdeEventDescriptor> events = {});

    // {"severity": "error", "line", "column", "endColumn", "message", "code"} for each problem. By its path, a text is
    // a script, a document, a sheet or an image.
    Json::List DiagnosticsOf(std::string_view path, std::string_view text) const;

    // {"label", "kind", "detail", "insertText"}: members behind a dot; else variables, types, keywords and snippets.
    Json::List Complete(std::string_view text, int line, int column) const;
    // {"contents": Markdown}, or null.
    Json Hover(std::string_view text, int line, int column) const;
    // {"signatures": [{"label", "parameters": [{"label"}]}], "activeSignature", "activeParameter"}, or null.
    Json SignatureHelp(std::string_view text, int line, int column) const;

    Json::List ApiReference(const ApiTypes&, const TextMap& descriptions, const TextMap& examples) const;

private:
    ModScriptLoader loader_;
    std::vector<IdeEventDescriptor> events_;
};

}  // namespace game
