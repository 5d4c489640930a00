#pragma once

#include <vector>

#include "game/framework/io/json.h"
#include "game/qa/support/tab.h"
#include "game/qa/support/talk_view.h"

namespace game {

// Shows the state of the bugs that the player has reported, and has a page to report one.
class SupportBugsTab final : public SupportTab {
public:
    // `report` takes what the player wrote, and closes the screens: the picture should show the game, not them.
    SupportBugsTab(doc::Element& body, std::function<void(std::string)> report);

    void Refresh() override;
    bool HasNews() const override;
    void Update() override;
    bool Back() override;

    void Write();  // goes to the page for a new report
    void ShowBug(const std::string& id, const std::string& title);
    // Bugs with an answer that the player hasn't read. `changed` is called whenever this list may have changed.
    std::vector<Json::Map> News() const;
    std::function<void()> changed;
    static std::shared_ptr<SupportTalk> TalkAbout(const std::string& id);

private:
    engine::Task<> Load();
    void ShowList();
    void ShowReport();
    void ShowDraft();
    void ShowPage(std::string_view name);

    doc::Ptr<doc::Element> body_;  // kept: an answer may come after the screen went
    SupportTalkView view_;
    std::shared_ptr<SupportTalk> talk_;  // about the bug that is shown
    int shown_ = 0;                      // the version of `talk_` that is shown
    std::vector<Json::Map> bugs_;
    engine::Task<> loading_;
    std::string page_;
};

}  // namespace game
