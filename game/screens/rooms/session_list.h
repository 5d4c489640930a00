#pragma once

#include <functional>
#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "game/multiplayer/finding/session_directory.h"
#include "game/online/worlds/build_world_client.h"
#include "game/screens/rooms/level_picture.h"

namespace game {

// The hosted sessions that a player can join, nearest first, and the worlds of free roam below them. Sessions of their own
// region come from its relay, those of others from the backend's directory.
class SessionList {
public:
    using Join = std::function<void(const std::string& session, const std::string& region)>;

    void Show(doc::Element& list, const Join&);  // call it each frame; it fills the element
    bool Failed() const { return failed_; }      // the directory was asked, and has never answered

private:
    using Listing = SessionDirectory::Listing;
    struct Row {
        std::string session, text, rules;
        doc::Ptr<doc::Button> button;
        LevelPicture level;
        ShownPicture picture;  // the world's picture
    };

    static engine::Task<> AskDirectory(SessionList*);  // this task and the next two end with the list
    static engine::Task<> AskForWorlds(SessionList*);  // fetches the next page of worlds
    static engine::Task<> AskForNewWorlds(SessionList*);
    void AddWorlds(std::span<const BuildWorldInfo>);  // adds those that are not in the list yet
    void ShowWorlds(doc::Element& list);
    void EnterWorld(const std::string& id) const;
    std::vector<Listing> Sessions() const;

    std::vector<Listing> elsewhere_;
    // For each world, how many players are there, and its region
    std::map<std::string, std::pair<int, std::string>> inWorlds_;
    std::vector<BuildWorldInfo> worlds_;
    std::list<Row> rows_, worldRows_;
    doc::Ptr<doc::Button> moreWorlds_;
    std::optional<std::string> nextWorlds_ = "";  // where the next page of worlds begins; nothing: there are no more
    bool answered_ = false, failed_ = false;
    double nextQuestion_ = 0, nextNewWorlds_ = 0;
    engine::Task<> asking_, askingForWorlds_;
};

}  // namespace game
