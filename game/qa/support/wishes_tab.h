#pragma once

#include <set>
#include <vector>

#include "engine/core/colour.h"
#include "game/framework/io/json.h"
#include "game/qa/support/tab.h"
#include "game/qa/support/talk_view.h"

namespace game {

// What players wish for: they search, vote, talk about it, and post a wish of their own. Who posts one that is there already is
// asked to vote for it.
class SupportWishesTab final : public SupportTab {
public:
    explicit SupportWishesTab(doc::Element& body);

    void Refresh() override;
    bool HasNews() const override;
    void Update() override;
    bool Back() override;

private:
    struct Wish {
        std::string id, title, body, author;
        int votes = 0, comments = 0;
        bool voted = false, own = false, news = false;
        std::vector<std::string> tags = {}, pictures = {};
    };
    struct Tag {
        std::string id, name;
        engine::Colour colour;
    };
    static Wish ReadWish(const Json::Map&);

    engine::Task<> Load(int page);
    engine::Task<> LoadTags();
    engine::Task<> Vote(std::string id, bool takesBack = false);
    engine::Task<> Post(bool evenIfSimilar);
    engine::Task<bool> OfferSimilar(std::string title, std::string description);  // true: there is one

    void ShowList();
    void ShowTags();
    void AddRow(doc::Element& list, const Wish&);
    void AddTags(doc::Element& below, const Wish&) const;
    void ShowWish(const Wish&);
    void ShowVotes();  // on its page
    void ShowPage(std::string_view name);
    void Say(std::string_view trouble);  // empty: there is none

    doc::Ptr<doc::Element> body_;  // kept: an answer may come after the screen went
    SupportTalkView talk_;
    std::vector<Wish> wishes_;
    int pages_ = 0;
    bool hasMore_ = false, onlyMine_ = false, askedAgain_ = false;
    std::vector<std::string> search_;  // words
    std::string page_;
    Wish shown_;    // on its page
    Wish similar_;  // to what the player wrote
    std::shared_ptr<SupportDraft> draft_;
    std::vector<Tag> tags_;
    std::set<std::string> filterTagIds_, ownTagIds_;  // of the list, and of what he writes
    engine::Task<> loading_, sending_, loadingTags_;
};

}  // namespace game
