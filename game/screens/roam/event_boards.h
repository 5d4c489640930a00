#pragma once

#include <map>

#include "game/online/worlds/event_leaderboard.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// Records of each kind of event, and who won most in the last week. Administrators may remove a record or a cheat.
class FreeroamBoards final : public StoreDialog {
public:
    std::map<std::string, std::string, std::less<>> titles;  // titles of the events, by their names in records

    static void Describe(engine::Type<FreeroamBoards>&);

private:
    void Fill() override;
    engine::Task<> Load();
    void AddTab(std::string key, std::string title);
    void ShowBoard(const std::string& key);
    void AddRow(int rank, std::string_view name, std::string_view worth, const std::string& picture,
                const EventRecordRow* record);
    std::string Worth(std::string_view type, int score) const;

    std::vector<EventRecordBoard> records_;
    std::vector<EventChampionRow> champions_;
};

}  // namespace game
