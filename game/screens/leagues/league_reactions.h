#pragma once

#include <memory>
#include <string>

#include "engine/core/task.h"
#include "engine/net/parse/data.h"
#include "engine/ui/doc/basics.h"

namespace game {
namespace doc = engine::ui::doc;

// A thumb or a flame for a post. A click counts at once; the server hears of the last one after a second, also when the screen
// has gone by then. What it does not take is taken back.
class PostReactions : public std::enable_shared_from_this<PostReactions> {
public:
    PostReactions(std::string postId, const engine::Parse::Data& post) : postId(std::move(postId)), said_(Read(post)) {}

    const std::string postId;

    void AddButtons(doc::Element& card);
    void SendNow() { sendAt_ = 0; }  // call it when the screen closes
    bool AreUnsent() const { return shown_.own != said_.own; }
    void Forget() { shown_ = said_; }  // call it when somebody else has signed in

private:
    struct Counts {
        std::string own;  // the player's own reaction: "thumb", "flame" or none
        int thumbs = 0, flames = 0;
    };
    static Counts Read(const engine::Parse::Data&);

    void Click(std::string_view reaction);
    void Draw() const;
    static engine::Task<> Send(std::shared_ptr<PostReactions>);

    Counts said_, shown_ = said_;  // counts from the server; counts with the player's clicks
    std::weak_ptr<doc::Element> row_;
    double sendAt_ = 0;
    bool sending_ = false;
};

}  // namespace game
