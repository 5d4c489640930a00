#include "game/screens/levels/community_modes/game_mode_upload_dialog.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/trim.h"
#include "game/online/levels/kept_uploads.h"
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
    if (script_.uploadedId || !script_.ownId.empty()) StartRoutine(LoadEarlierAsync());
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
Task<> GameModeUploadDialog::LoadEarlierAsync() {
    Part("gu-upload").Enable(false);
    while (true) {
        const auto found = co_await CommunityGameMode::FetchOwnAsync(script_.uploadedId, script_.ownId, calls_.Token());
        if (IsGone()) co_return;
        earlier_ = found.Value();
        // The server compares once more, so a first upload need not wait
        if (found.Success() || !script_.uploadedId) break;
        if (!co_await Confirm({"gamemode_upload_retry", "Your earlier upload can't be reached now. Try again?"},
                              calls_.Token()))
            co_return Close();
        if (IsGone()) co_return;
    }
    if (earlier_ && earlier_->IsMod() != script_.isMod) earlier_ = nullptr;
    if (earlier_) ShowEarlier();
    Part("gu-upload").Enable(true);
}

void GameModeUploadDialog::ShowEarlier() {
    std::string tags;
    for (const std::string& tag : earlier_->Tags()) tags += (tags.empty() ? "" : ", ") + tag;
    KeepWords();  // the player may have written some already
    ShowWords({.name = earlier_->Name(),
               .description = earlier_->Description(),
               .tags = tags,
               .isPrivate = !earlier_->IsPublished()});
    ShowPart("gu-updating", true);
}

// The level may have been left without saving after an upload, or be an older revision.
bool GameModeUploadDialog::HasGoneOnFromEarlier() const {
    const bool isSame =
        earlier_->Source() == script_.source && std::ranges::equal(earlier_->Files(), script_.files) &&
        (script_.isMod ? earlier_->Scope() == SharedScope(script_.scope) : earlier_->AiTrucks() == script_.aiTrucks);
    if (isSame) return true;  // the answer to its upload was lost
    if (script_.uploadedId != earlier_->Id()) return false;
    if (script_.edition.empty()) return script_.uploadedVersion >= earlier_->Version();
    return KeptUploads::LineageOf(earlier_->Id(), script_.edition).HasGoneOnFrom({earlier_->Edition(), {}});
}

// There is no history, so the newer version would be lost.
Task<bool> GameModeUploadDialog::MayReplaceEarlier() {
    if (!earlier_ || earlier_->Edition() == givenUp_ || HasGoneOnFromEarlier()) co_return true;
    const Clash answer = co_await AskAboutClash(
        {"gamemode_upload_is_newer", "You have uploaded a newer version since. Replace it for good?"}, calls_.Token());
    if (answer == Clash::Replace) givenUp_ = earlier_->Edition();
    if (answer == Clash::KeepBoth) earlier_ = nullptr, script_.ownId = RandomId();
    co_return answer != Clash::Cancel;
}

Task<> GameModeUploadDialog::UploadAsync() {
    const std::string name(Trim(Part<doc::TextField>("gu-name").Value()));
    if (name.empty()) co_return ShowStatus({"gamemode_upload_name_required", "Give the mode a name."}, true);
    if (!co_await SignIn() || !co_await MayReplaceEarlier()) co_return;
    if (IsGone() || (public_ && !co_await OnlineChat::MayPublish()) || IsGone()) co_return;
    CommunityGameMode::Upload upload{.objectId = earlier_ ? earlier_->Id() : "",
                                     .basedOn = earlier_ ? earlier_->Edition() : "",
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
    if (saved.Value().isChangedSince) co_await LoadEarlierAsync();
    if (IsGone()) co_return;
    if (saved.Value().isChangedSince && earlier_) co_return co_await UploadAsync();
    if (!saved.Success() || saved.Value().isChangedSince)
        co_return ShowStatus(saved.Exception() ? LanguageKey::FromData(MessageOf(saved.Exception()))
                                               : LanguageKey("gamemode_browser_load_failed", "That didn't load. Try again."),
                             true);
    isUploaded_ = true;
    PublishWords::Forget(PublishWords::KeyForScript(script_.id));
    if (onUploaded_) onUploaded_(saved.Value(), name);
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
