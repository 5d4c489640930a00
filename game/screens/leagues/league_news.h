#pragma once

#include "game/screens/leagues/league_posts.h"

namespace game {

// The board on which a league's owner writes to the players, by season. Players answer with a thumb or a flame. The tab tells
// how many posts somebody has not seen yet; on a first visit those of the last week.
class LeagueNews {
public:
    LeagueNews(doc::Ptr<doc::Element> root, std::string leagueId);
    ~LeagueNews();  // sends reactions that still wait

    void Show(const engine::Parse::Map& league, const std::string& ownerName);  // takes the league's record from the server
    void Enter();
    void Leave();

private:
    const std::vector<LeaguePost>& Current() const;  // posts of the season that runs
    void TakeOver(const std::shared_ptr<PostReactions>&);
    int64_t SeenAt() const;  // date of the newest post that the player has seen, in ms since 1970
    void MarkSeen() const;

    void Render();
    void RefreshTimes() const;
    void AddSeason(int index);
    void RenderPosts(int index);
    void AddPost(doc::Element& list, const LeaguePost&, bool isNew);
    void Choose(int season);
    static engine::Task<> Load(LeagueNews*, int season);

    void Typed() const;
    static engine::Task<> Post(LeagueNews*);
    void Take(const engine::Parse::Map& posted);

    doc::Ptr<doc::Element> root_;
    std::string leagueId_, player_;  // player_: who saw the posts that are shown
    std::vector<LeagueSeason> seasons_;
    int open_ = 0;    // the season whose posts are shown; -1: none
    int unread_ = 0;  // number of unread posts of the current season
    bool isOwner_ = false, entered_ = false;
    doc::Timer saidPosted_;
    engine::Task<> loading_, posting_;  // these are stopped with this object
};

}  // namespace game
