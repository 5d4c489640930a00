#include "game/screens/menus/championship_select.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "game/data/store/championships.h"
#include "game/data/store/player.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/shell/prizes.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr std::pair<const char*, const char*> NameKeys[] = {{"east_coast_championship", "East Coast Championship"},
                                                                   {"west_coast_championship", "West Coast Championship"},
                                                                   {"central_championship", "Central Championship"},
                                                                   {"winter_championship", "Winter Championship"},
                                                                   {"stadium_championship", "Stadium Championship"}};
static constexpr int kCount = int(std::size(NameKeys));

static std::string ThemeClass(int position) { return fmt::format("champ-{}", position + 1); }
static std::string Translated(const char* english) { return Language::GetTranslation({english, english}); }
static std::string NameOf(int position) {
    return Language::GetTranslation({NameKeys[position].first, NameKeys[position].second});
}

// In the championship that goes on. If none does: all, once it was driven to its end.
static int EventsDriven(int championship) {
    if (const auto run = Database::FindUnfinishedChampionship(championship)) return run->nextEvent;
    return Database::HasDriven(championship) ? int(Database::Events(championship).size()) : 0;
}

ChampionshipSelectMenu& ChampionshipSelectMenu::Open(int championship, std::function<void(int)> onStart,
                                                     std::function<void()> onBack) {
    auto& menu = Spawn<ChampionshipSelectMenu>();
    menu.onStart_ = std::move(onStart);
    menu.onBack_ = std::move(onBack);
    menu.Select(std::clamp(championship, 1, kCount) - 1);
    return menu;
}

// ---- What can be pressed

bool ChampionshipSelectMenu::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    if (!dialog) return false;
    LocalizeTree(root);
    for (int position = 0; position < kCount; position++) AddRow(*root.Find("rail"), position);
    WireClick(root.Find<doc::Button>("back-btn"), [this] { onBack_(); });
    WireClick(root.Find<doc::Button>("start-btn"), [this] { onStart_(selected_ + 1); });
    dialog->Class("hidden", false);
    return true;
}

void ChampionshipSelectMenu::AddRow(doc::Element& rail, int position) {
    Assets::Load<doc::Markup>("UI/ChampionshipSelectRow")->CloneInto(rail);
    const auto row = rail.Children().back();
    row->Class(ThemeClass(position));
    WriteText(*row, "row-name", NameOf(position));
    WriteText(*row, "row-count", fmt::format("{}/{}", EventsDriven(position + 1), Database::Events(position + 1).size()));
    WireClickable(row, [this, position] {
        SoundManager::Play("TAP");
        Select(position);
    });
}

void ChampionshipSelectMenu::OnWired() {
    UXMLDialog::OnWired();
    Select(selected_);
}

void ChampionshipSelectMenu::OnUpdate() {
    if (!IsWired() || IsClosing()) return;
    ShowKeyHints(*Root());
    const MenuKeys::Step step = keys_.Read();
    if (!ScreenIsFree()) return;
    FindElement("start-btn")->Focus();
    if (step == MenuKeys::Step()) return;
    SoundManager::Play("TAP");
    step.right + step.down > 0 ? Next() : Previous();
}

// ---- One championship

void ChampionshipSelectMenu::Next() { Select((selected_ + 1) % kCount); }
void ChampionshipSelectMenu::Previous() { Select((selected_ + kCount - 1) % kCount); }

static void ShowEvents(doc::Element& hero, const std::vector<EventInfo>& events, const std::vector<int>& trophies) {
    const auto drag = hero.Find("drag-events"), others = hero.Find("freestyle-events");
    drag->Clear();
    others->Clear();
    for (std::size_t i = 0; i < events.size(); i++) {
        doc::Element& row = events[i].type == EventInfoType::Drag ? *drag : *others;
        Assets::Load<doc::Markup>("UI/ChampionshipSelectEvent")->CloneInto(row);
        doc::Element& chip = *row.Children().back();
        WriteText(chip, "round", std::to_string(row.Children().size()));
        if (trophies[i] > 0) chip.Class(fmt::format("champ-event--trophy-{}", trophies[i]));
    }
}

void ChampionshipSelectMenu::Select(int position) {
    selected_ = position;
    if (!IsWired()) return;
    doc::Element& hero = *FindElement("hero");
    for (int other = 0; other < kCount; other++) {
        FindElement("rail")->Children()[std::size_t(other)]->Class("champ-row--selected", other == position);
        hero.Class(ThemeClass(other), other == position);
    }
    const int oid = position + 1;
    const std::vector<EventInfo> events = Database::Events(oid);
    const std::vector<int> trophies = Database::GetChampionshipProgress(oid).events;
    WriteText(hero, "hero-name", NameOf(position));
    WriteText(hero, "hero-events",
              Language::GetTranslation(LanguageKey("event_count", "{0} EVENTS").With(int(events.size()))));
    WriteText(hero, "hero-prize",
              Translated("PRIZE:") + " " + CashText(Prizes::ForChampionship(*Database::Championship(oid), 1).Cash()));
    for (int trophy = 1; const char* medal : {"medal-bronze", "medal-silver", "medal-gold"})
        WriteText(hero, medal, std::to_string(std::ranges::count(trophies, trophy++)));
    WriteText(hero, "start-label", Translated(Database::FindUnfinishedChampionship(oid) ? "CONTINUE" : "START"));
    ShowEvents(hero, events, trophies);
}

void ChampionshipSelectMenu::Describe(Type<ChampionshipSelectMenu>& t) {
    t.Name("ChampionshipSelectMenu").Base<UXMLDialog>();
}

}  // namespace game
