#pragma once

#include <set>
#include <vector>

#include "game/qa/support/tab.h"
#include "game/qa/support/talk_view.h"
#include "game/qa/support/wish_form.h"

namespace game {

// What players wish for: they search, vote, talk about it, and post a wish of their own.
class SupportWishesTab final : public SupportTab {
public:
    explicit SupportWishesTab(doc::Element& body);

    void Refresh() override;
    void Enter() override;  // with the list, whatever was shown before
    void LookForNews() override;
    bool HasNews() const override { return hasNews_; }
    void Update() override;
    bool Back() override;

private:
    engine::Task<> Load(int page);
    engine::Task<> LoadTags();
    engine::Task<> LoadOwn();
    engine::Task<> Vote(std::string id, bool takesBack = false);

    bool IsShown(const SupportWish&) const;  // in the list
    void ShowList();
    void ShowTags();
    void AddRow(doc::Element& list, const SupportWish&);
    void ShowWish(const SupportWish&);
    void ShowVotes();  // on its page
    void ShowPage(std::string_view name);
    void Say(std::string_view trouble);  // empty: there is none

    doc::Ptr<doc::Element> body_;  // kept: an answer may come after the screen went
    SupportTalkView talk_;
    std::shared_ptr<SupportWishForm> form_;
    std::shared_ptr<SupportTalk> comments_;  // on the wish that is shown
    std::vector<SupportWish> wishes_;
    int pages_ = 0;
    double nextPage_ = 0;  // when more may be loaded: the list needs a moment for its places
    bool hasMore_ = false, onlyMine_ = false, askedAgain_ = false, hasNews_ = false;
    std::string search_, page_;
    SupportWish shown_;  // on its page
    std::vector<SupportTag> tags_;
    std::set<std::string> filterTagIds_;
    engine::Task<> loading_, sending_, loadingTags_, lookingForNews_;
};

}  // namespace game
