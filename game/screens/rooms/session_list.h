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

    void Show(doc::Element& list, const Join&);  // each frame; it fills the element
    bool Failed() const { return failed_; }      // the directory was asked, and has never answered

private:
    using Listing = SessionDirectory::Listing;
    struct Row {
        std::string session, text, rules;
        doc::Ptr<doc::Button> button;
        LevelPicture level;
        ShownPicture picture;  // of a world
    };

    static engine::Task<> AskDirectory(SessionList*);  // these two end with it
    static engine::Task<> AskForWorlds(SessionList*);  // the next page
    static engine::Task<> AskForNewWorlds(SessionList*);
    void AddWorlds(std::span<const BuildWorldInfo>);  // that are not in the list yet
    void ShowWorlds(doc::Element& list);
    void EnterWorld(const std::string& id) const;
    std::vector<Listing> Sessions() const;

    std::vector<Listing> elsewhere_;
    std::map<std::string, std::pair<int, std::string>> inWorlds_;  // players and region, by the world
    std::vector<BuildWorldInfo> worlds_;
    std::list<Row> rows_, worldRows_;
    doc::Ptr<doc::Button> moreWorlds_;
    std::optional<std::string> nextWorlds_ = "";  // nothing: that was all
    bool answered_ = false, failed_ = false;
    double nextQuestion_ = 0, nextNewWorlds_ = 0;
    engine::Task<> asking_, askingForWorlds_;
};

}  // namespace game
