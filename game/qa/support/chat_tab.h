#pragma once

#include <functional>
#include <string>

#include "game/qa/support/bugs_tab.h"
#include "game/qa/support/tab.h"
#include "game/qa/support/talk_view.h"

namespace game {

// Where players ask the team. Above the talk are those of their bugs that the team has answered.
class SupportChatTab final : public SupportTab {
public:
    using ShowBug = std::function<void(const std::string& id, const std::string& title)>;
    SupportChatTab(doc::Element& body, std::shared_ptr<SupportBugsTab>, ShowBug);
    ~SupportChatTab() override;

    void Refresh() override;
    bool HasNews() const override;
    void Update() override;

private:
    void ShowBugs();
    static engine::Task<> ShowHours(doc::Ptr<doc::Element> body);

    doc::Ptr<doc::Element> body_;  // kept: an answer may come after the screen went
    std::shared_ptr<SupportBugsTab> bugs_;
    ShowBug showBug_;
    std::shared_ptr<SupportTalk> talk_;
    SupportTalkView view_;
    int seen_ = 0;           // the version of the talk that the player has seen
    std::string shownBugs_;  // the bugs on the page, as the service sent them
    double nextLook_ = 0;
    engine::Task<> asking_;
};

}  // namespace game
