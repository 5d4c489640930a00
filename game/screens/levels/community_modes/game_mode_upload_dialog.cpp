#include "game/screens/levels/community_modes/game_mode_upload_dialog.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/net/parse/codes.h"
#include "engine/net/parse/fault.h"
#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/trim.h"
#include "game/scripting/host/catalog.h"

using namespace engine;

namespace game {
namespace {

// The name as players read it; records have it in lower case.
std::string_view NameOf(ScriptPropertyKind kind) {
    using enum ScriptPropertyKind;
    switch (kind) {
        case Object: return "Object";
        case Prefab: return "Prefab";
        case Int: return "Int";
        case Float: return "Float";
        case Bool: return "Bool";
        case Color: return "Color";
        case ObjectList: return "ObjectList";
        default: return "Text";
    }
}

Parse::Data RecordOf(const ScriptPropertyInfo& setting) {
    std::string type(NameOf(setting.kind));
    std::ranges::transform(type, type.begin(), [](char c) { return char(std::tolower(c)); });
    Parse::Map record{{"key", setting.field},
                      {"label", setting.label},
                      {"type", type},
                      {"required", setting.Required()},
                      {"default", setting.byDefault}};
    if (!setting.ranged) return record;
    record.Set("ranged", true);
    record.Set("min", double(setting.min));
    record.Set("max", double(setting.max));
    return record;
}

// "race, fun, , race" gives "race" and "fun".
std::vector<Parse::Data> TagsIn(std::string_view text) {
    std::vector<std::string> tags;
    for (std::size_t from = 0; from <= text.size();) {
        const std::size_t end = std::min(text.find(',', from), text.size());
        const std::string tag(Trim(text.substr(from, end - from)));
        if (!tag.empty() && !std::ranges::count(tags, tag)) tags.push_back(tag);
        from = end + 1;
    }
    return {tags.begin(), tags.end()};
}

// A mod for one level's own mode is shared as one for all modes, since no other level has that mode.
std::string SharedScope(const std::string& scope) {
    return ModScopes::CustomModeId(scope) ? std::string(ModScopes::Global) : scope;
}

}  // namespace

GameModeUploadDialog& GameModeUploadDialog::Open(Script script, Uploaded onUploaded) {
    bool isNew = false;
    auto& dialog = Spawn<GameModeUploadDialog>(&isNew);
    if (isNew) dialog.script_ = std::move(script), dialog.onUploaded_ = std::move(onUploaded);
    return dialog;
}

void GameModeUploadDialog::Fill() {
    Write("gu-title", script_.isMod ? LanguageKey("UPLOAD MOD", "UPLOAD MOD") : LanguageKey("UPLOAD MODE", "UPLOAD MODE"));
    for (const ScriptPropertyInfo& setting : script_.settings) {
        const std::string required = Language::GetTranslation({"gamemode_upload_required", "required"});
        const auto row =
            Part("gu-properties")
                .AddNew<doc::Label>(setting.Required()
                                        ? Language::Joined({setting.label, "  (", NameOf(setting.kind), ", ", required, ")"})
                                        : fmt::format("{}  ({})", setting.label, NameOf(setting.kind)));
        row->Class("gu-property-row");
    }
    ShowPart("gu-no-properties", script_.settings.empty());
    WireValueChanged<std::string>(FindElement("gu-name"), [this](doc::Changed<std::string>&) {
        ShowStatus({}, false);
    });  // typing clears the message about a missing name
    OnClick("gu-private", [this] { SetPublic(false); });
    OnClick("gu-public", [this] { SetPublic(true); });
    OnClick("gu-cancel", [this] { Close(); });
    OnClick("gu-upload", [this] { StartRoutine(UploadAsync()); });
    ShowWords({script_.name, ""});
    Part("gu-upload").Focus();
    if (script_.uploadedId) StartRoutine(LoadExistingAsync(*script_.uploadedId));
}

void GameModeUploadDialog::ShowWords(PublishWords own) {
    words_ = PublishWords::Of(PublishWords::KeyForScript(script_.id), std::move(own));
    Part<doc::TextField>("gu-name").SetQuietly(words_.name);
    Part<doc::TextField>("gu-description").SetQuietly(words_.description);
    Part<doc::TextField>("gu-tags").SetQuietly(words_.tags);
    SetPublic(!words_.isPrivate);
}

PublishWords GameModeUploadDialog::Words() const {
    PublishWords words = words_;
    words.name = Part<doc::TextField>("gu-name").Value();
    words.description = Part<doc::TextField>("gu-description").Value();
    words.tags = Part<doc::TextField>("gu-tags").Value();
    words.isPrivate = !public_;
    return words;
}

void GameModeUploadDialog::KeepWords() {
    if (!IsWired() || isUploaded_ || Words() == words_) return;
    words_ = Words();
    words_.KeepAs(PublishWords::KeyForScript(script_.id));
}

bool GameModeUploadDialog::ConfirmClose() {
    KeepWords();
    return true;
}

void GameModeUploadDialog::OnUnwire() {
    calls_.Request();
    StoreDialog::OnUnwire();
}

void GameModeUploadDialog::SetPublic(bool isPublic) {
    public_ = isPublic;
    Part("gu-private").Class("chosen", !isPublic);
    Part("gu-public").Class("chosen", isPublic);
}

// Nothing can be uploaded until it is known whether the old record can be replaced. Otherwise there could be a second one by
// mistake.
Task<> GameModeUploadDialog::LoadExistingAsync(std::string objectId) {
    Part("gu-upload").Enable(false);
    while (true) {
        const auto found = co_await CommunityGameMode::FetchAsync(objectId, calls_.Token());
        if (IsGone()) co_return;
        if (found.Success()) {
            const CommunityGameMode& record = *found.Value();
            if (record.IsOwnedByCurrentUser() && record.IsMod() == script_.isMod) {
                updateId_ = objectId;
                latestVersion_ = record.Version();
                std::string tags;
                for (const std::string& tag : record.Tags()) tags += (tags.empty() ? "" : ", ") + tag;
                KeepWords();  // the player may have written some already
                ShowWords({.name = record.Name(),
                           .description = record.Description(),
                           .tags = tags,
                           .isPrivate = !record.IsPublished()});
                ShowPart("gu-updating", true);
            }
            break;
        }
        const auto* const fault = ExceptionAs<Parse::Fault>(found.Exception());
        if (fault && fault->Code() == Parse::Code::ObjectNotFound) break;
        if (!co_await Confirm({"gamemode_upload_retry", "Your earlier upload can't be reached now. Try again?"},
                              calls_.Token()))
            co_return Close();
        if (IsGone()) co_return;
    }
    Part("gu-upload").Enable(true);
}

Task<> GameModeUploadDialog::UploadAsync() {
    const std::string name(Trim(Part<doc::TextField>("gu-name").Value()));
    if (name.empty()) co_return ShowStatus({"gamemode_upload_name_required", "Give the mode a name."}, true);
    if (script_.uploadedVersion < latestVersion_) {  // there is no history, so the newer version would be lost
        const Clash answer = co_await AskAboutClash(
            {"gamemode_upload_is_newer", "You have uploaded a newer version since. Replace it for good?"}, calls_.Token());
        if (IsGone() || answer == Clash::Cancel) co_return;
        if (answer == Clash::KeepBoth) updateId_.clear(), script_.ownId = RandomId();
        latestVersion_ = 0;
    }
    if (IsGone() || (public_ && !co_await OnlineChat::MayPublish()) || IsGone()) co_return;
    CommunityGameMode::Upload upload{.objectId = updateId_,
                                     .ownId = script_.ownId,
                                     .kind = script_.isMod ? CommunityGameMode::ModKind : CommunityGameMode::ModeKind,
                                     .name = name,
                                     .description = std::string(Trim(Part<doc::TextField>("gu-description").Value())),
                                     .source = script_.source,
                                     .scope = SharedScope(script_.scope),
                                     .files = {script_.files.begin(), script_.files.end()},
                                     .propertySchema = {},
                                     .tags = TagsIn(Part<doc::TextField>("gu-tags").Value()),
                                     .aiTrucks = script_.isMod ? 0 : script_.aiTrucks,
                                     .isPublished = public_};
    for (const ScriptPropertyInfo& setting : script_.settings) upload.propertySchema.push_back(RecordOf(setting));
    KeepWords();  // until the server has them
    Part("gu-upload").Enable(false);
    ShowStatus({"gamemode_upload_uploading", "Uploading..."}, false);
    const auto saved = co_await CommunityGameMode::SaveAsync(std::move(upload), calls_.Token());
    if (IsGone()) co_return;
    Part("gu-upload").Enable(true);
    if (!saved.Success())
        co_return ShowStatus(saved.Exception() ? LanguageKey::FromData(MessageOf(saved.Exception()))
                                               : LanguageKey("gamemode_browser_load_failed", "That didn't load. Try again."),
                             true);
    isUploaded_ = true;
    PublishWords::Forget(PublishWords::KeyForScript(script_.id));
    if (onUploaded_) onUploaded_(saved.Value().first, saved.Value().second, name);
    Close();
    DialogUtil::ShowInfoDialog({"gamemode_upload_done", "Your game mode has been uploaded."});
}

void GameModeUploadDialog::ShowStatus(const LanguageKey& text, bool isError) {
    Write("gu-status", text);
    Part("gu-status").Class("error", isError);
}

void GameModeUploadDialog::Describe(Type<GameModeUploadDialog>& t) {
    t.Name("KRB.OnlineLevelStore.GameModeUploadDialog").Base<StoreDialog>();
}

}  // namespace game
