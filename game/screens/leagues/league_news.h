#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"
#include "engine/ui/doc/basics.h"

namespace game {
namespace doc = engine::ui::doc;

// What a league's owner tells the players, by season. Players answer with a thumb or a flame; the owner writes.
class LeagueNews {
public:
    LeagueNews(doc::Ptr<doc::Element> root, std::string leagueId) : root_(std::move(root)), leagueId_(std::move(leagueId)) {}

    void Show(const engine::Parse::Map& league, bool isOwner);  // as the server tells of the league
    void Post();                                                // what the owner has written

private:
    void AddSeason(const engine::Parse::Data& season, bool isCurrent);
    void AddPost(doc::Element& list, const engine::Parse::Data& post);
    static engine::Task<> React(std::string id, std::string reaction, doc::Ptr<doc::Element> row);
    static engine::Task<> FetchSeason(LeagueNews*, int number, doc::Ptr<doc::Element> list);
    static engine::Task<> Send(LeagueNews*, std::string message);

    doc::Ptr<doc::Element> root_;
    std::string leagueId_;
    engine::Task<> busy_;
};

}  // namespace game
