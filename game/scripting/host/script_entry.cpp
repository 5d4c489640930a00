#include "game/scripting/host/script_entry.h"

#include "game/framework/localization/language.h"

namespace KRB::Scripting {

static std::string MissingWord() {
    return VYRFramework::Language::GetTranslation(VYRFramework::LanguageKey("Missing", "Missing"));
}

const Modding::ModEntrySchema& ScriptEntry::Schema(const ScriptEntryContext& context) const {
    schema_.Refresh(context.Loader, Source, Path);
    return schema_;
}

std::optional<std::string> ScriptEntry::ModeRefId() const {
    return ModeRef.empty() ? std::nullopt : std::optional(ModeRef.substr(0, ModeRef.find(':')));
}

std::optional<std::string> ScriptEntry::Problem(const ScriptEntryContext& context) const {
    return Schema(context).Problem(Values, context.ObjectExists, MissingWord());
}

std::optional<std::string> ScriptEntry::RunProblem(const ScriptEntryContext& context) const {
    return Schema(context).RunProblem(Path, Values, context.ObjectExists, MissingWord());
}

bool ScriptEntry::IsFilled(const Modding::ScriptPropertyInfo& property, const ScriptEntryContext& context) const {
    return Modding::ModEntrySchema::IsFilled(property, Values, context.ObjectExists);
}

}  // namespace KRB::Scripting
