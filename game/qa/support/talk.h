#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/core/task.h"
#include "game/qa/support/draft.h"
#include "game/qa/support/pictures.h"

namespace game {

// The messages between the player and the maker about one subject. It exists independently of the screens that show it, and
// keeps what the player types until the service has accepted it.
class SupportTalk : public std::enable_shared_from_this<SupportTalk> {
public:
    enum class About { Help, Bug, Wish };
    // The service's addresses for this talk, and its name for the list.
    struct Place {
        About about;
        std::string read, list, write;
    };
    static std::shared_ptr<SupportTalk> At(Place);  // returns the same talk for the same place
    static void EndAll();                           // called when the game ends

    struct Said {
        std::string id, name, text;
        std::optional<engine::DateTime> at;
        bool mine = false, byTeam = false;
        bool isNew = false;     // an answer that the player had not read on coming here
        bool isNotice = false;  // a notice that nobody has written
        bool deleted = false;
        bool asks = false;         // the team asks whether the problem is solved, or for data from this machine
        std::string wants = {};    // the kind of data that is asked for, see data_requests.h
        std::string answer = {};   // "approved", "declined", or not yet
        std::string trouble = {};  // why it could not be sent, though the player wanted to. For support, and so in English
        std::vector<SupportMedia> pictures = {};
    };
    std::vector<Said> said;
    // What the player reported, and what the maker says about it. Only of a bug.
    struct Issue {
        std::string title, text, status, category;
        std::vector<SupportMedia> pictures;
    };
    std::optional<Issue> issue;
    int version = 0;      // changes whenever any of the above does; 0: nothing has arrived yet
    bool silent = false;  // the service did not answer when it was asked last
    bool fresh = false;   // whether the service has answered since the player opened the talk

    const std::shared_ptr<SupportDraft> draft;
    bool sending = false;
    bool Answering() const { return !answering_.Done(); }
    About Subject() const { return place_.about; }
    bool failed = false;  // sending the draft has failed; the player still has it

    explicit SupportTalk(Place);
    void Refresh();
    void Send();
    void Answer(Said question, bool yes);  // only then does anything leave this machine

private:
    engine::Task<> Read();
    engine::Task<> Write();
    engine::Task<> WriteAnswer(Said question, bool yes);

    Place place_;
    engine::Task<> reading_, writing_, answering_;
    std::string seen_;    // the service's last answer
    std::string newest_;  // when the newest message was written, as the service says it
};

}  // namespace game
