#include <algorithm>
#include <cmath>
#include <limits>

#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/trim.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/describe/describe.h"
#include "game/scripting/describe/notes.h"
#include "game/scripting/describe/router.h"
#include "game/scripting/host/calc.h"
#include "game/scripting/host/stored_number.h"
#include "game/scripting/ide/mods/workspace_paths.h"

// What an answer of the assistant does to the level, and how it is taken back.
namespace game {
namespace {

const LanguageKey kNotApplied{"ai_describe_err_apply", "That change couldn't go into your level."},
    kFailed{"ai_describe_err_failed", "Something went wrong. Try again."}, kUpdated{"ai_describe_updated", "Updated ✓"},
    kChanged{"ai_describe_changed", "Changed."}, kOn{"ai_describe_state_on", "On"}, kOff{"ai_describe_state_off", "Off"};

// "bounce_wallsFast.cs": "bounce walls Fast".
std::string NameFrom(std::string_view scriptPath) {
    scriptPath.remove_prefix(scriptPath.find_last_of("/\\") + 1);
    std::string name;
    for (const char c : scriptPath.substr(0, scriptPath.rfind('.'))) {
        const bool isCapital = c >= 'A' && c <= 'Z';
        const char before = name.empty() ? ' ' : name.back();
        if (isCapital && ((before >= 'a' && before <= 'z') || (before >= '0' && before <= '9'))) name += ' ';
        name += c == '_' ? ' ' : c;
    }
    const std::string_view trimmed = Trim(name);
    return trimmed.empty() ? "AI" : std::string(trimmed);
}

bool IsScript(const AiEdit& edit) { return AiText::EndsWith(edit.path, ".cs"); }

// The text as it is kept in a level: Arabic is prepared for the screen only when it is shown.
std::string Words(const LanguageKey& text) {
    std::string own;
    return Language::TryGetRawTranslation(Language::ISOCode(), text.Key(), own) ? own : std::string(text.English());
}

std::string Shown(const ScriptPropertyInfo& property, const std::string& stored) {
    if (property.kind == ScriptPropertyKind::Bool) return Words(stored == "1" ? kOn : kOff);
    const bool isSolid = property.kind == ScriptPropertyKind::Color && stored.size() == 9 && AiText::EndsWith(stored, "ff");
    return isSolid ? stored.substr(0, 7) : stored;
}

std::string SummaryOr(const std::string& summary, std::string otherwise) {
    const std::string_view text = Trim(summary);
    return text.empty() ? otherwise : std::string(text);
}

}  // namespace

void AiDescribe::Apply(const Job& job, const AiResult& result) {
    if (job.op == AiRouter::Create) return AddEntry(job, result);
    // The entry is asked for anew, since the player may have changed it meanwhile.
    const std::optional<AiEntryInfo> entry = host_.Entry(job.entryId);
    if (!entry) return;
    if (job.op == AiRouter::Adjust) ApplyValues(job, *entry, result);
    else ApplyFiles(job, *entry, result);
}

void AiDescribe::ApplyFiles(const Job& job, const AiEntryInfo& entry, const AiResult& result) {
    AiSnapshot after = AiSnapshot::Of(entry);
    bool fits = false;
    // compares the path that was sent, since the script may have another name by now
    for (const AiEdit& edit : result.edits) {
        if (AiText::Lowered(edit.path) == AiText::Lowered(job.path)) after.source = edit.code, fits = true;
        else if (const std::string file = ModWorkspacePaths::EntryFile(job.path, edit.path); !file.empty())
            after.files[file] = edit.code, fits = true;
    }
    if (!fits) return Tell(job, {AiNotice::Error, kNotApplied});
    const std::string summary = SummaryOr(result.summary, Words(kChanged));
    after.files = AiNotes::With(std::move(after.files), result.notes, {job.op, job.prompt, summary});
    if (!Record(job, entry, std::move(after), summary)) return;
    const bool restarts = host_.Testing() && entry.kind == "mode" && job.op != AiRouter::Style;
    Tell(job, {AiNotice::Success,
               restarts ? LanguageKey("ai_describe_updated_restart", "Restarting the round with your change…") : kUpdated,
               job.op == AiRouter::Style && AiRouter::IsAboutPlace(job.prompt) ? AiNotice::Arrange : AiNotice::None});
}

void AiDescribe::ApplyValues(const Job& job, const AiEntryInfo& entry, const AiResult& result) {
    AiSnapshot after = AiSnapshot::Of(entry);
    const ScriptProperties properties = AiRouter::Adjustable(entry);
    std::string changes;
    for (const auto& [field, value] : result.set) {
        const auto property = std::ranges::find(properties, field, &ScriptPropertyInfo::field);
        if (property == properties.end()) continue;
        const std::optional<std::string> stored = Stored(*property, value);
        const std::string now = property->ValueOrDefault(entry.values);
        if (!stored || !property->Accepts(*stored) || *stored == now) continue;
        after.values[field] = *stored;
        changes += (changes.empty() ? "" : ", ") + property->label + " " + Shown(*property, now) + " → " +
                   Shown(*property, *stored);
    }
    if (changes.empty()) {
        if (result.needsCode)
            Tell(job, {AiNotice::Info, {"ai_describe_needs_code", "That needs a bigger change"}, AiNotice::Tweak});
        else Tell(job, {AiNotice::Info, kChanged});
        return;
    }
    after.files = AiNotes::With(std::move(after.files), result.notes, {job.op, job.prompt, changes});
    if (Record(job, entry, std::move(after), changes)) Tell(job, {AiNotice::Success, kUpdated});
}

void AiDescribe::AddEntry(const Job& job, const AiResult& result) {
    const auto script = std::ranges::find_if(result.edits, IsScript);
    if (script == result.edits.end()) return Tell(job, {AiNotice::Error, kFailed, AiNotice::TryAgain});

    AiSnapshot made{job.kind, NameFrom(script->path), script->code};
    for (const AiEdit& edit : result.edits)
        if (const std::string file = ModWorkspacePaths::EntryFile(script->path, edit.path); !file.empty())
            made.files[file] = edit.code;
    const engine::Value name = made.name;
    const std::string itself = CompositeFormat(Words({"ai_describe_made", "Made {0}."}), std::span(&name, 1));
    const std::string summary = SummaryOr(result.summary, itself);
    made.files = AiNotes::With(std::move(made.files), result.notes, {job.op, job.prompt, summary});

    const bool wasTesting = host_.Testing();
    const std::string id = host_.Add(made);
    if (id.empty()) return Tell(job, {AiNotice::Error, kNotApplied});
    Job added = job;
    if (IsAbout(job)) added.entryId = entryId_ = id;
    const std::optional<AiEntryInfo> entry = host_.Entry(id);
    history_.Push({.entryId = id,
                   .op = job.op,
                   .prompt = job.prompt,
                   .summary = summary,
                   .choices = job.answers,
                   .after = entry ? AiSnapshot::Of(*entry) : made});
    if (wasTesting) Tell(added, {AiNotice::Success, {"ai_describe_added_restart", "Restarting with your mod…"}});
    else Tell(added, {AiNotice::Success, {"ai_describe_added", "Added to your level."}, AiNotice::TryIt});
}

bool AiDescribe::Record(const Job& job, const AiEntryInfo& before, AiSnapshot after, const std::string& summary) {
    const std::string id = host_.Apply(before.id, after);
    if (id.empty()) return Tell(job, {AiNotice::Error, kNotApplied}), false;
    Follow(before.id, id);
    history_.Push({.entryId = id,
                   .op = job.op,
                   .prompt = job.prompt,
                   .summary = summary,
                   .before = AiSnapshot::Of(before),
                   .after = std::move(after)});
    return true;
}

// ---- Back and forth

bool AiDescribe::Undo(int turn) {
    if (busy_ || !history_.CanUndo(turn) || !ApplyTurn(turn, true)) return false;
    Show({AiNotice::Info, {"ai_describe_undone", "Change undone."}});
    changed.Raise();
    return true;
}

bool AiDescribe::Redo(int turn) {
    if (busy_ || !history_.CanRedo(turn) || !ApplyTurn(turn, false)) return false;
    Show({AiNotice::Info, {"ai_describe_redone", "Change put back."}});
    changed.Raise();
    return true;
}

bool AiDescribe::ApplyTurn(int id, bool undo) {
    const AiTurn turn = *history_.Find(id);
    const std::optional<AiEntryInfo> before = host_.Entry(turn.entryId);
    if (const std::optional<AiSnapshot>& wanted = undo ? turn.before : turn.after) {
        const std::string now = host_.Apply(turn.entryId, *wanted);
        if (now.empty()) {
            Show({AiNotice::Error, kNotApplied});
            changed.Raise();
            return false;
        }
        Follow(turn.entryId, now);
    } else host_.Remove(turn.entryId);  // the entry was made in this turn
    history_.MarkUndone(id, undo, before ? std::optional(AiSnapshot::Of(*before)) : std::nullopt);
    return true;
}

void AiDescribe::Follow(const std::string& oldId, const std::string& newId) {
    if (entryId_ == oldId) entryId_ = newId;
    history_.Rename(oldId, newId);
}

// ---- Values

bool AiDescribe::SetValue(const std::string& field, const std::string& stored) {
    const std::optional<AiEntryInfo> entry = Entry();
    if (!entry) return false;
    const auto property = std::ranges::find(entry->properties, field, &ScriptPropertyInfo::field);
    if (property == entry->properties.end() || !property->Accepts(stored) ||
        property->ValueOrDefault(entry->values) == stored)
        return false;
    AiSnapshot after = AiSnapshot::Of(*entry);
    after.values[field] = stored;
    return !host_.Apply(entry->id, after).empty();
}

std::optional<std::string> AiDescribe::Stored(const ScriptPropertyInfo& property, const Json& value) {
    using enum ScriptPropertyKind;
    const std::string* const text = value.AsText();
    const std::optional<double> number = text ? StoredNumber<double>(*text) : value.AsNumber();
    switch (property.kind) {
        case Int: {
            if (!number || !std::isfinite(*number)) return std::nullopt;
            using Limits = std::numeric_limits<int>;
            return ScriptPropertyReader::Format(
                int(std::clamp(std::nearbyint(*number), double(Limits::min()), double(Limits::max()))));
        }
        case Float:
            if (!number || !(std::abs(*number) <= double(std::numeric_limits<float>::max()))) return std::nullopt;
            return ScriptPropertyReader::Format(float(*number));
        case Bool: return value.AsBool() ? std::optional<std::string>(*value.AsBool() ? "1" : "0") : std::nullopt;
        case Text: return text ? std::optional(*text) : std::nullopt;
        case Color:
            if (const auto colour = text ? ScriptColor::TryParseHtml(*text) : std::nullopt)
                return "#" + ScriptColor::ToHtmlRGBA(*colour);
            return std::nullopt;
        default: return std::nullopt;
    }
}

}  // namespace game
