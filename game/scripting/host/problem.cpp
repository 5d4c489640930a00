#include "game/scripting/host/problem.h"

#include "game/framework/localization/composite_format.h"

namespace VYRGames::Scripting::Modding {

std::string ModProblem::Format(const std::string& phrase, const VYRFramework::CultureInfo& culture) const {
    return Args.empty() ? phrase : VYRFramework::CompositeFormat(phrase, Args, culture);
}

void ModReporter::Report(const ModProblem& problem) {
    std::string text = problem.Text();
    if (text == lastText_) return;
    lastText_ = std::move(text);
    if (show_) show_(problem);
}

void ModReporter::Limit(const ModScript* script, std::string kind, std::string phrase, ScriptArguments arguments) {
    if (limitKeys_.insert((script ? script->EntryId : "") + "|" + kind).second)
        Report({std::move(kind), std::move(phrase), std::move(arguments), script ? script->Path : ""});
}

void ModReporter::Reset() {
    lastText_.reset();
    limitKeys_.clear();
}

}  // namespace VYRGames::Scripting::Modding
