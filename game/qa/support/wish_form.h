#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "engine/core/task.h"
#include "engine/ui/doc/element.h"
#include "game/qa/support/wish.h"

namespace game {

class SupportDraft;

// Where a player writes a wish. Who wishes for what is there already is asked to vote for it.
class SupportWishForm : public std::enable_shared_from_this<SupportWishForm> {
public:
    struct Host {
        std::function<void(std::string_view name)> showPage;  // "wish-form", "wish-similar" or "wish-list"
        std::function<void(std::string_view trouble)> say;    // shows a problem; an empty text removes it
        std::function<void()> posted;
        std::function<void(const std::string& id)> vote;
        std::function<std::shared_ptr<const void>()> hold;  // keeps its result while an answer is awaited
    };
    SupportWishForm(doc::Element& body, Host);

    void Open();
    void SetTags(std::vector<SupportTag>);  // tags that the player can choose from
    void Update();                          // call it each frame while the form is visible

private:
    void Link(const char* field, const char* count, SupportDraft&);
    void ShowTags();
    engine::Task<> Post(bool evenIfSimilar, std::shared_ptr<const void> host);
    engine::Task<bool> OfferSimilar(std::string title, std::string description);  // true: there is a similar wish

    doc::Ptr<doc::Element> body_;  // kept: an answer may come after the screen went
    Host host_;
    std::shared_ptr<SupportDraft> idea_, note_;
    std::vector<SupportTag> tags_;
    std::set<std::string> chosen_;  // tags, by id
    SupportWish similar_;
    bool checking_ = false;
    engine::Task<> sending_;
};

}  // namespace game
