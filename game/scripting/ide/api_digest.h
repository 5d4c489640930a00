#pragma once

#include <limits>

#include "game/scripting/ide/api_reference.h"
#include "game/scripting/ide/commands.h"

namespace game {

struct ScriptDigestExample {
    std::string label, source;
};

struct ScriptApiDigestInput {
    std::string title{"Script API"};
    std::vector<ScriptApiType> api{};
    std::string otherTypesPrefix{"Also available (nothing else is allowed): "};
    std::vector<IdeEventDescriptor> events{};
    std::string guide{};
    NameList guideSectionsLeftOut{};  // headings of "## " sections
    std::string examplesHeading{};
    std::vector<ScriptDigestExample> examples{};
    int maxExampleChars = 160;  // the greatest length of a member's example
    int maxChars = 64000;       // the greatest length of the whole text, in UTF-16 units; 0: no limit
};

// All that a language model needs to know to write a script, as one Markdown text that fits a budget.
struct ScriptApiDigest {
    static std::string Build(const ScriptApiDigestInput&);
    static std::string FilterGuide(std::string_view markdown, const NameList& sectionsLeftOut);
    // Asks for a corrected script. Errors are texts like "mode.cs(12,5): ...": the line is quoted with them.
    static std::string FixErrorsSection(std::string_view source, const std::vector<std::string>& errors, int maxErrors);
};

}  // namespace game
