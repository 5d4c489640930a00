#pragma once

#include <set>
#include <vector>

#include "game/qa/support/tab.h"
#include "game/qa/support/talk_view.h"
#include "game/qa/support/wish_form.h"

namespace game {

// The players' wishes. They can search, vote, discuss, and post a wish of their own.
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

    bool IsShown(const SupportWish&) const;  // whether the list contains the wish
    void ShowList();
    void ShowTags();
    void AddRow(doc::Element& list, const SupportWish&);
    void ShowWish(const SupportWish&);
    void ShowVotes();  // updates the votes on the wish's page
    void ShowPage(std::string_view name);
    void Say(std::string_view trouble);  // shows a problem; an empty text removes it

    doc::Ptr<doc::Element> body_;  // kept: an answer may come after the screen went
    SupportTalkView talk_;
    std::shared_ptr<SupportWishForm> form_;
    std::shared_ptr<SupportTalk> comments_;  // the talk about the wish that is shown
    std::vector<SupportWish> wishes_;
    int pages_ = 0;
    double nextPage_ = 0;  // the real time from which more may be loaded, since the list must lay out its rows first
    bool hasMore_ = false, onlyMine_ = false, askedAgain_ = false, hasNews_ = false;
    std::string search_, page_;
    SupportWish shown_;  // the wish whose page is open
    std::vector<SupportTag> tags_;
    std::set<std::string> filterTagIds_;
    engine::Task<> loading_, sending_, loadingTags_, lookingForNews_;
};

}  // namespace game
