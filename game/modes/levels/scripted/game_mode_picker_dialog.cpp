#include "game/modes/levels/scripted/game_mode_picker_dialog.h"

#include <algorithm>
#include <cctype>

#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/modes/editor/describe/describe_host.h"
#include "game/modes/levels/scripted/new_script_entry_dialog.h"
#include "game/online/levels/community_game_mode.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static const GameModesData::Picks kPicker{[](GameModesData& modes) { GameModePickerDialog::Open(modes); }};

static const LanguageKey kLoading{"LOADING...", "LOADING..."},
    kFailed{"gamemode_browser_load_failed", "That didn't load. Try again."};

struct BuiltInLook {
    std::string_view tag, icon;
    LanguageKey description;
};

static const BuiltInLook& LookOf(std::string_view tag) {
    static const BuiltInLook looks[] = {
        {"FREESTYLE", "star", {"gamemode_desc_freestyle", "Tricks against the clock."}},
        {"FREEROAM", "map", {"gamemode_desc_freeroam", "No rules and no end."}},
        {"DRAGRACE", "flag", {"gamemode_desc_dragrace", "Two lanes side by side."}},
        {"FLOORISLAVA", "flame", {"gamemode_desc_floorislava", "Reach the finish, and never touch the ground."}},
        {"CHALLENGE", "trophy", {"gamemode_desc_challenge", "As high, as far or as fast as can be."}},
        {"RUMBLE", "swords", {"gamemode_desc_rumble", "Hold a zone against the others."}},
        {"", "gamepad", {}},
    };
    const auto* const found = std::ranges::find(looks, tag, &BuiltInLook::tag);
    return found == std::end(looks) ? std::end(looks)[-1] : *found;
}

GameModePickerDialog& GameModePickerDialog::Open(GameModesData& gamemodes) {
    bool isNew = false;
    auto& dialog = Spawn<GameModePickerDialog>(&isNew);
    if (!isNew) return dialog;
    dialog.gamemodes_ = &gamemodes;
    for (GameModeData* mode : gamemodes.AvailableModes())
        if (auto* const scripted = dynamic_cast<ScriptedModeData*>(mode); scripted && ModSystem::Unlocked())
            dialog.scripted_ = scripted;
    return dialog;
}

void GameModePickerDialog::Fill() {
    OnClick("gp-close", [this] { Close(); });
    OnClick("gp-search-btn", [this] { Reload(); });
    OnClick("gp-load-more", [this] { StartRoutine(LoadCommunityPageAsync(query_)); });
    OnClick("gp-tab-builtin", [this] { SelectTab(Tab::BuiltIn); });
    OnClick("gp-tab-mine", [this] { SelectTab(Tab::Mine); });
    OnClick("gp-tab-community", [this] { SelectTab(Tab::Community); });
    WireCallback<doc::KeyDown>(Root()->Find<doc::TextField>("gp-search"), [this](doc::KeyDown& press) {
        if (press.key == Key::Enter || press.key == Key::NumpadEnter) Reload();
    });
    ShowPart("gp-tab-mine", bool(scripted_));
    ShowPart("gp-tab-community", bool(scripted_));
    SelectTab(scripted_ && gamemodes_->ShownMode() == scripted_.Get() ? Tab::Mine : Tab::BuiltIn);
    Part(tab_ == Tab::Mine ? "gp-tab-mine" : "gp-tab-builtin").Focus();
}

void GameModePickerDialog::OnUnwire() {
    calls_.Request();
    StoreDialog::OnUnwire();
}

// ---- The cards

void GameModePickerDialog::SelectTab(Tab tab) {
    tab_ = tab;
    Part("gp-tab-builtin").Class("chosen", tab == Tab::BuiltIn);
    Part("gp-tab-mine").Class("chosen", tab == Tab::Mine);
    Part("gp-tab-community").Class("chosen", tab == Tab::Community);
    Reload();
}

void GameModePickerDialog::Reload() {
    nextPage_.clear();
    query_++;
    Part("gp-grid").Clear();
    ShowPart("gp-load-more", false);
    SetStatus({});
    if (tab_ == Tab::BuiltIn) ShowBuiltIn();
    else if (tab_ == Tab::Mine) ShowMine();
    else StartRoutine(LoadCommunityPageAsync(query_));
}

void GameModePickerDialog::ShowBuiltIn() {
    for (GameModeData* mode : gamemodes_->AvailableModes()) {
        const std::string label = Language::GetTranslation(mode->DisplayName());
        if (mode->GamemodeTag() == ScriptedModeData::Tag || !Matches(label)) continue;
        const BuiltInLook& look = LookOf(mode->GamemodeTag());
        doc::Element& card =
            AddCard({look.icon, label, Language::GetTranslation(look.description), [this, mode = Ref(mode)] {
                         if (mode) PickBuiltIn(*mode);
                     }});
        card.Class("enabled", mode->GameModeEnabled());
        card.Class("chosen", mode == gamemodes_->ShownMode());
    }
    if (scripted_) AddNewCards();
}

void GameModePickerDialog::ShowMine() {
    const bool shown = gamemodes_->ShownMode() == scripted_.Get();
    for (const ScriptEntryPtr& entry : scripted_->Modes()) {
        if (!Matches(entry->name)) continue;
        doc::Element& card = AddCard(
            {"gamepad", entry->name, ScriptedModeData::StatusText(*entry), [this, id = entry->id] { PickCustom(id); }});
        card.Class("enabled", entry->enabled);
        card.Class("chosen", shown && entry == scripted_->ShownEntry());
    }
    AddNewCards();
}

Task<> GameModePickerDialog::LoadCommunityPageAsync(int query) {
    constexpr int kPageSize = 24;
    SetStatus(kLoading);
    ShowPart("gp-load-more", false);
    const auto page =
        co_await CommunityGameMode::SearchAsync(CommunityGameMode::ModeKind, Part<doc::TextField>("gp-search").Value(),
                                                CommunityGameMode::Sort::Popular, "", nextPage_, kPageSize, calls_.Token());
    if (IsGone() || query != query_) co_return;
    if (!page.Success()) co_return SetStatus(HasBackend() ? kFailed : BackendMissing());
    for (const auto& mode : page.Value().modes) {
        doc::Element& card = AddCard({"community", mode->Name(), OnlineChat::Passed(mode->Description()),
                                      [this, id = mode->Id()] { StartRoutine(PickCommunityAsync(id)); }});
        const auto meta = card.Find<doc::Label>("gp-card-meta");
        meta->SetMarkup(false);
        const std::string uses = NumberText(mode->UseCount());
        meta->Set(Language::GetTranslation(
            LanguageKey("gamemode_picker_card_meta", "by {0} · {1} uses").With(mode->OwnerUsername(), uses)));
        card.Class("with-meta", true);
    }
    nextPage_ = page.Value().nextPageToken;
    ShowPart("gp-load-more", !nextPage_.empty());
    SetStatus(Part("gp-grid").Children().empty() ? LanguageKey("gamemode_browser_empty", "Nothing here yet.")
                                                 : LanguageKey());
}

bool GameModePickerDialog::Matches(std::string_view name) const {
    const auto same = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    const std::string typed = Part<doc::TextField>("gp-search").Value();
    const std::string_view wanted = Trim(typed);
    return wanted.empty() || !std::ranges::search(name, wanted, same).empty();
}

doc::Element& GameModePickerDialog::AddCard(const Card& card) {
    const auto holder = Part("gp-grid").AddNew();
    Assets::Load<doc::Markup>("UI/store/GameModePickerCard")->CloneInto(*holder);
    LocalizeTree(*holder);
    const auto button = holder->Find<doc::Button>("gp-card");
    const auto write = [&](std::string_view label, const std::string& text) {
        const auto part = button->Find<doc::Label>(label);
        part->SetMarkup(false);  // some of these texts were written by other players
        part->Set(text);
    };
    button->Find("gp-card-icon")->Class("gp-icon-" + std::string(card.icon), true);
    write("gp-card-name", card.name);
    write("gp-card-description", card.description);
    WireClick(button, [onPick = card.onPick] { SoundManager::Play("TAP"), onPick(); });
    return *button;
}

void GameModePickerDialog::AddNewCards() {
    AddCard({"wand", Language::GetTranslation({"ai_script_create_with_ai", "Create with AI"}),
             Language::GetTranslation({"gamemode_new_ai_desc_short", "Describe it and the AI makes it."}),
             [this] { CreateWithAi(); }});
    AddCard({"layers", Language::GetTranslation({"gamemode_use_ready_made", "Use a ready-made one"}),
             Language::GetTranslation({"gamemode_ready_made_desc", "Start from a template or one other players shared."}),
             [this] { OpenReadyMade(); }})
        .Class("new", true);
}

void GameModePickerDialog::SetStatus(const LanguageKey& text) {
    const std::string words = Language::GetTranslation(text);
    WriteRaw("gp-status", words);
    ShowPart("gp-status", !words.empty());
}

// ---- What they do

void GameModePickerDialog::PickBuiltIn(GameModeData& mode) {
    gamemodes_->Show(mode);
    Close();
}

void GameModePickerDialog::PickCustom(const std::string& id) {
    scripted_->PickMode(id);
    Close();
}

Task<> GameModePickerDialog::PickCommunityAsync(std::string objectId) {
    if (std::exchange(busy_, true)) co_return;
    SetStatus(kLoading);
    const auto found = co_await CommunityGameMode::FetchAsync(objectId, calls_.Token());
    if (IsGone()) co_return;
    busy_ = false;
    if (!found.Success()) co_return SetStatus(HasBackend() ? kFailed : BackendMissing());
    scripted_->ApplyCommunity(*found.Value());
    Close();
}

void GameModePickerDialog::CreateWithAi() {
    const auto scripted = scripted_;
    Close();
    KrbAiDescribe::Open(*scripted, ScriptedModeData::ModeKind);
}

void GameModePickerDialog::OpenReadyMade() {
    const auto scripted = scripted_;
    Close();
    if (scripted) NewScriptEntryDialog::Open(*scripted, ScriptedModeData::ModeKind);
}

void GameModePickerDialog::Describe(Type<GameModePickerDialog>& t) {
    t.Name("KRB.RuntimeEditor.GameModePickerDialog").Base<StoreDialog>();
}

}  // namespace game
