#pragma once

#include <functional>
#include <list>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/multiplayer/finding/session_directory.h"
#include "game/screens/levels/level_views.h"

namespace game {

// The hosted sessions that a player can join, nearest first. Those of his own region come from its relay, those of others from
// the backend's directory.
class SessionList {
public:
    using Join = std::function<void(const std::string& session, const std::string& region)>;

    void Show(doc::Element& list, const Join&);  // each frame; it fills the element
    bool Failed() const { return failed_; }      // the directory was asked, and has never answered

private:
    using Listing = SessionDirectory::Listing;
    struct Row {
        std::string session, text, rules;
        std::string level;  // whose picture it shows
        doc::Ptr<doc::Button> button = {};
        ShownPicture picture = {};
        engine::Task<> loading = {};
    };

    static engine::Task<> AskDirectory(SessionList*);  // ends with it
    std::vector<Listing> Sessions() const;
    static void ShowLevel(Row&, const Listing&);

    std::vector<Listing> elsewhere_;
    std::list<Row> rows_;
    bool answered_ = false, failed_ = false;
    double nextQuestion_ = 0;
    engine::Task<> asking_;
};

}  // namespace game
