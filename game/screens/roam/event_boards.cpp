#include "game/screens/roam/event_boards.h"

#include <algorithm>

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/data/store/game_units.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/labels.h"
#include "game/online/backend/account.h"
#include "game/online/backend/why_not_listed.h"
#include "game/screens/collection/truck_icons.h"
#include "game/screens/levels/level_views.h"

using namespace engine;

namespace game {

static constexpr int kRows = 25, kDays = 7;
static constexpr std::string_view kChampions = "__champions";
static std::string lastBoard;  // the board that the player looked at last

static std::string Say(const LanguageKey& key) { return Language::GetTranslation(key); }

void FreeroamBoards::Fill() {
    OnClick("close", [this] { Close(); });
    Part("close").Focus();
    StartRoutine(Load());
}

Task<> FreeroamBoards::Load() {
    WriteNote({"Loading…", "Loading…"});
    ShowPart("tabs", false);
    const auto records = co_await FreeroamEventLeaderboard::FetchAsync(kRows);
    const auto champions = co_await FreeroamEventLeaderboard::FetchChampionsAsync(kDays, kRows);
    if (IsGone()) co_return;
    records_ = records.Value(), champions_ = champions.Value();
    Part("tabs").Clear(), Part("list").Clear();
    if (!champions_.empty()) AddTab(std::string(kChampions), Say({"menu_multiplayer_freeroam_hud_champions", "Champions"}));
    for (const EventRecordBoard& board : records_) {
        const auto title = titles.find(board.eventType);
        AddTab(board.eventType, title == titles.end() ? board.eventType : title->second);
    }
    const auto tabs = Part("tabs").Children();
    WriteNote(!HasBackend() ? LanguageKey("menu_multiplayer_freeroam_records_need_server", "Records are kept on a server.")
              : !records.Success() ? WhyNotListed(records)
              : tabs.empty()       ? LanguageKey("menu_multiplayer_freeroam_hud_no_records", "No records yet — go set one!")
                                   : LanguageKey::Raw(""));
    if (tabs.empty()) co_return;
    ShowPart("tabs", true);
    const bool known = std::ranges::any_of(tabs, [](const auto& tab) { return tab->Name() == "tab-" + lastBoard; });
    ShowBoard(known ? lastBoard : tabs[0]->Name().substr(4));
}

void FreeroamBoards::AddTab(std::string key, std::string title) {
    const auto tab = Part("tabs").AddNew<doc::Button>(title);
    tab->SetName("tab-" + key);
    tab->Class("tab");
    tab->clicked.Add([this, key] { ShowBoard(key); }).Forget();
}

// Heights and lengths are kept in tenths of a metre.
std::string FreeroamBoards::Worth(std::string_view type, int score) const {
    if (type == "HighestJump2Min" || type == "LongestJump2Min") return GameUnits::LengthFromMetres(float(score) / 10, 1);
    return Say(LanguageKey("menu_multiplayer_freeroam_event_points", "{0} pts").With(Grouped(score)));
}

void FreeroamBoards::ShowBoard(const std::string& key) {
    lastBoard = key;
    for (const auto& tab : Part("tabs").Children()) tab->Class("chosen", tab->Name() == "tab-" + key);
    Part("list").Clear();
    Part<doc::ScrollView>("list").ScrollTo({});
    if (key == kChampions)
        for (const EventChampionRow& one : champions_)
            AddRow(one.rank, one.username,
                   Say((one.wins == 1 ? LanguageKey("menu_multiplayer_freeroam_hud_win", "{0} win")
                                      : LanguageKey("menu_multiplayer_freeroam_hud_wins", "{0} wins"))
                           .With(one.wins)),
                   one.liveryIconUrl, nullptr);
    const auto board = std::ranges::find(records_, key, &EventRecordBoard::eventType);
    if (board == records_.end()) return;
    for (const EventRecordRow& row : board->rows)
        AddRow(row.rank, row.username, Worth(key, row.bestScore), row.liveryIconUrl, &row);
}

static Task<> Reload(Ref<FreeroamBoards> self, Task<bool> change, std::function<void()> load) {
    const bool changed = co_await std::move(change);
    if (changed && self) load();
}

static Task<> ShowTruck(doc::Ptr<doc::Element> box, std::string url) {
    const std::shared_ptr<TruckIcon> icon = co_await TruckIcons::AcquireIconByUrlAsync(std::move(url));
    if (!icon || !icon->texture) co_return;
    box->data = icon;
    box->Inline().BackgroundImage(doc::Picture(icon->texture.Get()));
}

void FreeroamBoards::AddRow(int rank, std::string_view name, std::string_view worth, const std::string& picture,
                            const EventRecordRow* record) {
    doc::Element& row = AddBox(Part("list"), "row entry");
    AddLabel(row, "#" + std::to_string(rank), "number");
    doc::Element& truck = AddBox(row, "truck");
    if (!picture.empty()) StartRoutine(ShowTruck(truck.shared_from_this(), picture));
    AddLabel(row, name.empty() ? Say({"menu_multiplayer_freeroam_event_player", "Player"}) : name, "grow line");
    AddLabel(row, worth, "accent");
    if (!record || !ParseAccountAPI::UserHasAdminPrivileges()) return;
    const auto offer = [&](const LanguageKey& text, std::function<Task<bool>()> act) {
        const auto button = row.AddNew<doc::Button>(Say(text));
        button->SetClasses("ui-button flat wide");
        button->clicked.Add([this, act] { Reload(this, act(), [this] { StartRoutine(Load()); }).Forget(); }).Forget();
    };
    offer({"menu_multiplayer_freeroam_hud_delete", "DELETE"},
          [id = record->objectId] { return FreeroamEventLeaderboard::AdminDeleteScoreAsync(id); });
    offer({"menu_multiplayer_freeroam_hud_ban", "BAN"},
          [id = record->userId] { return FreeroamEventLeaderboard::AdminSetBannedAsync(id, true, "Banned by admin"); });
}

void FreeroamBoards::Describe(Type<FreeroamBoards>& t) { t.Name("FreeroamBoards").Base<StoreDialog>(); }

}  // namespace game
