#include "game/scripting/host/problem.h"

#include "game/framework/localization/composite_format.h"

namespace game {

std::string ModProblem::Format(const std::string& phrase, const CultureInfo& culture) const {
    return args.empty() ? phrase : CompositeFormat(phrase, args, culture);
}

void ModReporter::Report(const ModProblem& problem) {
    std::string text = problem.Text();
    if (text == lastText_) return;
    lastText_ = std::move(text);
    if (show_) show_(problem);
}

void ModReporter::Limit(const ModScript* script, std::string kind, std::string phrase, ScriptArguments arguments) {
    if (limitKeys_.insert((script ? script->entryId : "") + "|" + kind).second)
        Report({std::move(kind), std::move(phrase), std::move(arguments), script ? script->path : ""});
}

void ModReporter::Reset() {
    lastText_.reset();
    limitKeys_.clear();
}

}  // namespace game
