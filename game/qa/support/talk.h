#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/core/task.h"
#include "game/qa/support/draft.h"
#include "game/qa/support/pictures.h"

namespace game {

// What the player and the maker say to each other about one thing. It outlives the screens that show it, so nothing gets lost
// that somebody types: a text stays here until the service has taken it.
class SupportTalk : public std::enable_shared_from_this<SupportTalk> {
public:
    enum class About { Help, Bug, Wish };
    // Where the service reads and writes it, and what it calls the list.
    struct Place {
        About about;
        std::string read, list, write;
    };
    static std::shared_ptr<SupportTalk> At(Place);  // always the same one
    static void EndAll();                           // with the game

    struct Said {
        std::string id, name, text;
        std::optional<engine::DateTime> at;
        bool mine = false, byTeam = false;
        bool isNew = false;     // an answer that the player had not read on coming here
        bool isNotice = false;  // by nobody
        bool deleted = false;
        bool asks = false;         // whether the problem is solved, or for something of this machine
        std::string wants = {};    // that: see data_requests.h. The text says which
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
    int version = 0;      // of all that. 0: nothing came yet
    bool silent = false;  // the service did not answer when it was asked last
    bool fresh = false;   // it has answered since the player came

    const std::shared_ptr<SupportDraft> draft;
    bool sending = false;
    bool Answering() const { return !answering_.Done(); }
    About Subject() const { return place_.about; }
    bool failed = false;  // the last time the draft was sent. It is still there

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
