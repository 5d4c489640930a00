#include "game/screens/levels/community_modes/game_mode_browser_dialog.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/screens/levels/level_browser_controller.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static const LanguageKey kLoading{"LOADING...", "LOADING..."},
    kFailed{"gamemode_browser_load_failed", "That didn't load. Try again."};

GameModeBrowserDialog& GameModeBrowserDialog::Open(std::string kind, std::function<void(Entry)> onApply) {
    bool isNew = false;
    auto& dialog = Spawn<GameModeBrowserDialog>(&isNew);
    if (isNew) dialog.kind_ = std::move(kind), dialog.onApply_ = std::move(onApply);
    return dialog;
}

void GameModeBrowserDialog::Fill() {
    OnClick("gm-kind-modes", [this] { SelectKind(CommunityGameMode::ModeKind); });
    OnClick("gm-kind-mods", [this] { SelectKind(CommunityGameMode::ModKind); });
    OnClick("gm-tab-recent", [this] { SelectTab(Tab::Recent); });
    OnClick("gm-tab-popular", [this] { SelectTab(Tab::Popular); });
    OnClick("gm-tab-mine", [this] { SelectTab(Tab::Mine); });
    OnClick("gm-search-btn", [this] { Reload(); });
    OnClick("gm-load-more", [this] { StartRoutine(LoadPageAsync(query_)); });
    OnClick("gm-close", [this] { Close(); });
    WireCallback<doc::KeyDown>(Root()->Find<doc::TextField>("gm-search"), [this](doc::KeyDown& press) {
        if (press.key == Key::Enter || press.key == Key::NumpadEnter) Reload();
    });
    ShowKind();
    SelectTab(Tab::Recent);
    Part("gm-tab-recent").Focus();
}

void GameModeBrowserDialog::OnUnwire() {
    calls_.Request();
    StoreDialog::OnUnwire();
}

// ---- The list

void GameModeBrowserDialog::ShowKind() {
    const bool mods = kind_ == CommunityGameMode::ModKind;
    Part("gm-kind-modes").Class("chosen", !mods);
    Part("gm-kind-mods").Class("chosen", mods);
    Write("gm-title",
          mods ? LanguageKey("COMMUNITY MODS", "COMMUNITY MODS") : LanguageKey("COMMUNITY MODES", "COMMUNITY MODES"));
    Write("gm-tab-mine", mods ? LanguageKey("MY MODS", "MY MODS") : LanguageKey("MY MODES", "MY MODES"));
}
void GameModeBrowserDialog::SelectKind(std::string kind) {
    if (std::exchange(kind_, kind) == kind) return;
    ShowKind();
    Reload();
}
void GameModeBrowserDialog::SelectTab(Tab tab) {
    tab_ = tab;
    Part("gm-tab-recent").Class("chosen", tab == Tab::Recent);
    Part("gm-tab-popular").Class("chosen", tab == Tab::Popular);
    Part("gm-tab-mine").Class("chosen", tab == Tab::Mine);
    Reload();
}

void GameModeBrowserDialog::Reload() {
    nextPage_.clear();
    searched_ = Part<doc::TextField>("gm-search").Value();  // further pages use it too, whatever is typed in the meantime
    Part("gm-list").Clear();
    Part<doc::ScrollView>("gm-list").ScrollTo({});
    StartRoutine(LoadPageAsync(++query_));
}

Task<> GameModeBrowserDialog::LoadPageAsync(int query) {
    constexpr int kPageSize = 20;
    using enum CommunityGameMode::Sort;
    SetStatus(kLoading);
    ShowPart("gm-load-more", false);
    const auto user = tab_ == Tab::Mine ? ParseAccountAPI::User() : nullptr;
    const auto page = co_await CommunityGameMode::SearchAsync(kind_, searched_, tab_ == Tab::Popular ? Popular : Recent,
                                                              user ? user->Id() : "", nextPage_, kPageSize, calls_.Token());
    if (IsGone() || query != query_) co_return;
    if (!page.Success()) co_return SetStatus(HasBackend() ? kFailed : BackendMissing());
    for (const Entry& entry : page.Value().modes) AddItem(entry);
    nextPage_ = page.Value().nextPageToken;
    ShowPart("gm-load-more", !nextPage_.empty());
    SetStatus(Part("gm-list").Children().empty() ? LanguageKey("gamemode_browser_empty", "Nothing here yet.")
                                                 : LanguageKey());
}

void GameModeBrowserDialog::AddItem(const Entry& entry) {
    const auto item = Part("gm-list").AddNew();
    Assets::Load<doc::Markup>("UI/store/GameModeBrowserItem")->CloneInto(*item);
    LocalizeTree(*item);
    const auto write = [&](std::string_view name, std::string_view text) {
        const auto label = item->Find<doc::Label>(name);
        label->SetMarkup(false);  // another player may have written it
        label->Set(text);
    };
    const auto click = [&](std::string_view name, std::function<void()> call) {
        WireClick(item->Find<doc::Button>(name), [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
    };
    std::string needs;
    for (const CommunityGameMode::PropertyEntry& setting : entry->PropertySchema())
        if (setting.required) needs += (needs.empty() ? "" : ", ") + setting.label;
    write("gm-item-name", entry->Name());
    write("gm-item-author", entry->OwnerUsername());
    write("gm-item-description", OnlineChat::Passed(entry->Description()));
    const std::string uses = NumberText(entry->UseCount());
    write("gm-item-uses", Language::GetTranslation(LanguageKey("gamemode_browser_uses", "{0} USES").With(uses)));
    write("gm-item-properties", Language::GetTranslation(LanguageKey("gamemode_browser_needs", "Needs: {0}").With(needs)));
    item->Find("gm-item-properties")->Class("hidden", needs.empty());
    item->Find("gm-item-visibility")->Class("hidden", !entry->IsOwnedByCurrentUser());
    item->Find("gm-item-report")->Class("hidden", entry->IsOwnedByCurrentUser());
    ShowVisibility(*item, entry->IsPublished());

    click("gm-item-visibility", [this, entry, item = std::weak_ptr(item)] {
        if (const auto row = item.lock())
            StartRoutine(
                SetPublicAsync(entry, row, std::ranges::count(row->Find("gm-item-draft")->Classes(), "hidden") == 0));
    });
    click("gm-item-report", [this, entry, item = std::weak_ptr(item)] {
        if (const auto row = item.lock()) StartRoutine(ReportAsync(entry, row));
    });
    click("gm-item-apply", [this, entry] { StartRoutine(ApplyAsync(entry)); });
    click("gm-item-levels",
          [this, entry] { StepAsideFor(LevelBrowserController::CreateForScript(entry->Id(), entry->Name())); });
}

// ---- What can be done with an entry

void GameModeBrowserDialog::ShowVisibility(doc::Element& item, bool isPublic) {
    item.Find("gm-item-draft")->Class("hidden", isPublic);
    item.Find<doc::Button>("gm-item-visibility")
        ->Set(Language::GetTranslation(isPublic ? LanguageKey("MAKE PRIVATE", "MAKE PRIVATE")
                                                : LanguageKey("MAKE PUBLIC", "MAKE PUBLIC")));
}

Task<> GameModeBrowserDialog::SetPublicAsync(Entry entry, std::shared_ptr<doc::Element> item, bool isPublic) {
    const auto button = item->Find("gm-item-visibility");
    button->Enable(false);
    SetStatus(isPublic ? LanguageKey("gamemode_visibility_reviewing", "Checking your script...") : kLoading);
    const auto answer = co_await CommunityGameMode::SetPublicAsync(entry->Id(), isPublic, calls_.Token());
    if (IsGone()) co_return;
    button->Enable(true);
    if (!answer.Success())
        co_return SetStatus(answer.Exception() ? LanguageKey::FromData(MessageOf(answer.Exception())) : kFailed);
    ShowVisibility(*item, isPublic);
    SetStatus(isPublic ? LanguageKey("gamemode_visibility_now_public", "It's public now: everybody can use it.")
                       : LanguageKey("gamemode_visibility_now_private", "It's private now: only you can see it."));
}

Task<> GameModeBrowserDialog::ApplyAsync(Entry entry) {
    if (std::exchange(busy_, true)) co_return;
    SetStatus(kLoading);
    const auto whole = co_await CommunityGameMode::FetchAsync(entry->Id(), calls_.Token());
    if (IsGone()) co_return;
    busy_ = false;
    if (!whole.Success()) co_return SetStatus(kFailed);
    if (onApply_) onApply_(whole.Value());
    Close();
}

Task<> GameModeBrowserDialog::ReportAsync(Entry entry, std::shared_ptr<doc::Element> item) {
    if (!co_await SignIn()) co_return;
    const auto button = item->Find("gm-item-report");
    button->Enable(false);
    const auto answer = co_await CommunityGameMode::ReportAsync(entry->Id(), calls_.Token());
    if (IsGone()) co_return;
    button->Enable(!answer.Success());
    SetStatus(answer.Success() ? LanguageKey("gamemode_report_sent", "Thank you. We will look at it.")
                               : LanguageKey("gamemode_report_failed", "Your report could not be sent."));
}

void GameModeBrowserDialog::SetStatus(const LanguageKey& text) {
    const std::string words = Language::GetTranslation(text);
    WriteRaw("gm-status", words);
    ShowPart("gm-status", !words.empty());
}

void GameModeBrowserDialog::Describe(Type<GameModeBrowserDialog>& t) {
    t.Name("KRB.OnlineLevelStore.GameModeBrowserDialog").Base<StoreDialog>();
}

}  // namespace game
