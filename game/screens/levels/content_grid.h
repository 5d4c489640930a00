#pragma once

#include <deque>

#include "engine/ui/doc/scroll_view.h"
#include "game/online/community/paged_query.h"
#include "game/screens/levels/level_views.h"

namespace game {

// The levels or packs of props of a query as cards. It reads on as the player scrolls, and holds only the pictures that are nearly in view.
class ContentGrid {
public:
    // The document has a scroll view "grid", and a box "state" with a label "note" and a button "retry".
    ContentGrid(doc::Ptr<doc::Element> root, LanguageKey whenEmpty, std::function<void(Content)> onTapped);

    void SetQuery(std::shared_ptr<IPagedQuery<Content>>);  // null: the grid stays empty
    void AddNewCard(std::function<void()> onTapped);       // adds a card before the levels. Call it right after SetQuery
    void Update();                                         // call it each frame
    doc::Image::Fit fit = doc::Image::Fit::Crop;           // how pictures fit into the cards
    // Called with each new card, to add something to it
    std::function<void(doc::Button& card, const Content&)> decorate = {};
    LanguageKey whenEmpty;  // the text for a query that finds nothing

private:
    enum class State { Loading, Listed, Empty, Failed };
    struct Card {
        std::string id;
        std::shared_ptr<IPreviewImageSource> source;  // null: the card has no picture
        doc::Ptr<doc::Image> image;
        ShownPicture picture;
    };

    static engine::Task<> ReadPage(ContentGrid*);  // this and the next task are held by reading_, and end with it
    static engine::Task<> ReadNews(ContentGrid*);
    void AddPage(const Response<PagedResult<Content>>&);
    void AddCard(const Content&, bool isNews = false);
    bool IsShown(const Content&) const;
    void SetState(State);
    bool IsNearlyInView(const doc::Element&) const;

    doc::Ptr<doc::Element> root_;
    doc::Ptr<doc::ScrollView> view_;
    LanguageKey failure_;
    std::function<void(Content)> onTapped_;
    engine::Subscription retry_;
    std::shared_ptr<IPagedQuery<Content>> query_;
    PageToken next_;
    State state_ = State::Loading;
    std::deque<Card> cards_;
    double nextNews_ = 0;  // when new content is asked for next, in real time
    engine::Task<> reading_;
};

}  // namespace game
