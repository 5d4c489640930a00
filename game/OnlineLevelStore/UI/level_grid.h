#pragma once

#include <deque>

#include "engine/ui/doc/scroll_view.h"
#include "game/OnlineLevelStore/UI/level_views.h"
#include "game/OnlineServices/CommunityContent/paged_query.h"

namespace KRB::OnlineLevelStore {

// The levels of a query as cards. It reads on as the player scrolls, and holds only the pictures that are nearly in view.
class LevelGrid {
public:
    enum class State { Loading, Listed, Empty, Failed };

    LevelGrid(doc::Ptr<doc::ScrollView> view, std::function<void(HeldLevel)> onTapped)
        : view_(std::move(view)), onTapped_(std::move(onTapped)) {}

    void SetQuery(std::shared_ptr<IPagedQuery<Content>>);
    void AddNewCard(std::function<void()> onTapped);  // before the levels: right after SetQuery
    void Update();                                    // each frame
    State GetState() const { return state_; }

private:
    struct Card {
        HeldLevel level;
        doc::Ptr<doc::Image> image;
        RemotePicture picture;
    };

    static engine::Task<> ReadPage(LevelGrid*);  // ends with its holder, reading_
    void AddPage(const Response<PagedResult<Content>>&);
    void AddCard(const HeldLevel&);
    bool IsNearlyInView(const doc::Element&) const;

    doc::Ptr<doc::ScrollView> view_;
    std::function<void(HeldLevel)> onTapped_;
    std::shared_ptr<IPagedQuery<Content>> query_;
    PageToken next_;
    State state_ = State::Loading;
    std::deque<Card> cards_;
    engine::Task<> reading_;
};

}  // namespace KRB::OnlineLevelStore
