#include "tests/game/month_uploads.h"

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/render/image.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/online/backend/ownership.h"
#include "game/online/levels/community_level_prop.h"
#include "game/run/scripts/template_store.h"
#include "game/screens/leagues/league_draft.h"
#include "game/screens/leagues/level_group_detail_menu.h"
#include "game/screens/levels/community_modes/game_mode_upload_dialog.h"
#include "game/screens/levels/level_browser_controller.h"
#include "game/screens/levels/level_details_display.h"
#include "game/screens/levels/props/parse_save_props_menu.h"
#include "tests/game/month_shared.h"

using namespace engine;

namespace game {

constexpr int kShort = 60, kLong = 600;  // frames

ThingWords ThingsIn(std::string_view text) {
    ThingWords things;
    for (std::size_t at = text.find("thing"); at != text.npos; at = text.find("thing", at + 1))
        if (const std::size_t end = std::min(text.find_first_not_of("0123456789", at + 5), text.size()); end > at + 5)
            things.emplace(text.substr(at, end - at));
    return things;
}

template <class T> static doc::TextField& Field(T& menu, const char* name) {
    return *menu.Root()->template Find<doc::TextField>(name);
}
template <class T> static void Click(T& menu, const char* name) {
    menu.Root()->template Find<doc::Button>(name)->clicked.Raise();
}
template <class T> static T Any(Random& chance, const std::vector<T>& all) {
    return all.empty() ? T() : all[std::size_t(chance.Range(0, int(all.size())))];
}
static Parse::Map ListUploads() {
    return Ownership::IsSignedIn() ? AwaitInFrames(ParseUtil::CallCloudFunc<Parse::Map>("ListUploads")).Value()
                                   : Parse::Map();
}

// ---- Leagues

void MonthsUploads::AddLevelToLeague() {
    const auto add = UXMLDialog::FindOpen<LevelGroupDetailMenu>()->Root()->Find({}, "add-new");
    std::dynamic_pointer_cast<doc::Button>(add)->clicked.Raise();
    means_.pass(kShort);
    if (auto* const browser = UXMLDialog::FindOpen<LevelBrowserController>()) {
        const auto card = std::dynamic_pointer_cast<doc::Button>(browser->Root()->Find("grid")->Find({}, "card"));
        if (card) card->clicked.Raise();
        means_.pass(kShort);
        if (auto* const level = UXMLDialog::FindOpen<LevelDetailsDisplay>()) Click(*level, "open-level");
        means_.pass(kShort);
        if (browser == UXMLDialog::FindOpen<LevelBrowserController>()) browser->Close();
        means_.pass(kShort);
    }
}

MonthsUploads::Changed MonthsUploads::WorkOnLeague() {
    if (!UXMLDialog::IsOpen<LevelGroupDetailMenu>()) {
        const std::string known = Any(means_.chance, ListUploads()["SaveLevelGroup"].List())["id"].Text();
        openLeague_ = AnswersYes() ? "" : known;
        const auto fresh = std::make_shared<LevelGroup>();
        fresh->newLogo = WritePng(Image{8, 8, Format::Colour, engine::Bytes(8 * 8 * 4)});
        LevelGroupDetailMenu::Open(openLeague_.empty() ? fresh : LevelGroupDetailMenu::Known(known, ""), true);
        means_.pass(2 * kShort);
    }
    const Ref<LevelGroupDetailMenu> menu = UXMLDialog::FindOpen<LevelGroupDetailMenu>();
    if (!menu) return {};  // the server doesn't answer
    if (Field(*menu, "title-edit").Value().empty()) Field(*menu, "title-edit").Set(means_.newThing());
    Field(*menu, "desc-edit").Set(Field(*menu, "desc-edit").Value() + " " + means_.newThing());
    if (!menu->Root()->Find("tile-0")) AddLevelToLeague();
    means_.pass(3 * kShort);
    if (!menu) return {};
    const std::string title = Field(*menu, "title-edit").Value();
    Change change{.things = ThingsIn(title + Field(*menu, "desc-edit").Value()), .isOnlyOpen = true};
    if (!Ownership::IsSignedIn() || !AnswersYes()) return change;  // whatever comes next closes it

    hasReplaced_ = false;
    Click(*menu, "save-btn");
    means_.pass(kLong);
    change.isOnlyOpen = LeagueDraft::Of(openLeague_) != nullptr;
    if (hasReplaced_) change.given = title;
    if (menu && !change.isOnlyOpen) menu->Close();
    means_.pass(kShort);
    return change;
}

// ---- Game modes

std::string MonthsUploads::WriteMode() {
    const auto templates = ScriptTemplateStore::Catalog().OfKind(ScriptedModeData::ModeKind);
    const std::string& chosen = Any(means_.chance, templates)->resource;
    return Find::First<ScriptedModeData>(Inactive::Include)
        ->CreateEntry(ScriptedModeData::ModeKind, means_.newThing(), chosen)
        .value();
}

MonthsUploads::Changed MonthsUploads::UploadMode() {
    auto* const scripts = Find::First<ScriptedModeData>(Inactive::Include);
    std::vector<std::string> all;
    for (const ScriptEntryPtr& one : scripts->Modes())
        if (!one->source.empty()) all.push_back(one->id);
    std::string id = AnswersYes() ? "" : Any(means_.chance, all);
    if (id.empty()) id = WriteMode();
    scripts->PickMode(id);
    scripts->SetSource(id, scripts->Find(id)->source + "\n// " + means_.newThing());
    RecordOf<ScriptedModeData>().Find("UploadMode")->Call(Value(scripts), {});
    means_.pass(2 * kShort);
    const Ref<GameModeUploadDialog> dialog = UXMLDialog::FindOpen<GameModeUploadDialog>();
    if (!dialog) return {};
    const std::string name = Field(*dialog, "gu-name").Value(), source = scripts->Find(id)->source;
    hasReplaced_ = false;
    Click(*dialog, "gu-upload");
    means_.pass(kLong);
    const bool isUploaded = !dialog || dialog->IsClosing();
    if (dialog) dialog->Close();
    means_.pass(kShort);
    if (!isUploaded) return {};
    return Change{.things = ThingsIn(name + source), .given = hasReplaced_ ? name : ""};
}

// ---- Packs of props

MonthsUploads::Changed MonthsUploads::ExportPack() {
    std::vector<Ref<SceneObject>> built;
    for (RuntimeEditableEntity* entity : Find::All<RuntimeEditableEntity>())
        if (entity->Name().starts_with("thing")) built.emplace_back(&entity->GetObject());
    if (built.empty()) return {};
    const std::string name = means_.newThing();
    ParseSavePropsMenu::Create(name, {Any(means_.chance, built)});
    means_.pass(kShort);
    const Ref<ParseSavePropsMenu> menu = UXMLDialog::FindOpen<ParseSavePropsMenu>();
    if (!menu) return {};
    Click(*menu, "export-pack");
    means_.pass(kLong);
    const bool isSaved = !menu || menu->IsClosing();
    if (menu) menu->Close();
    means_.pass(kShort);
    return isSaved ? Changed({.things = {name}}) : std::nullopt;
}

MonthsUploads::Changed MonthsUploads::ChangePack() {
    const auto listed = AwaitInFrames(std::make_shared<PropQuery>()->Q({}, 100));
    const auto pack =
        std::dynamic_pointer_cast<CommunityLevelProp>(listed.Success() ? Any(means_.chance, listed.Value().data) : nullptr);
    if (!pack) return {};
    const std::string before = pack->Name();
    if (AnswersYes()) return AwaitInFrames(pack->Delete({})).Success() ? Changed({.given = before}) : std::nullopt;
    const std::string name = means_.newThing();
    if (!AwaitInFrames(pack->Rename(name)).Success()) return {};
    const Path copy =
        Files::In(Files::In(Application::Info().persistent / "Uploads", Ownership::Player()), pack->Id() + ".json");
    return Change{.things = {name}, .given = before, .isKeptHere = std::filesystem::exists(copy)};
}

}  // namespace game
