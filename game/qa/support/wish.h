#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "engine/ui/doc/element.h"
#include "game/framework/io/json.h"
#include "game/qa/support/pictures.h"

namespace game {

namespace doc = engine::ui::doc;

// A subject that wishes can be about.
struct SupportTag {
    std::string id, name;
    engine::Colour colour;

    static std::vector<SupportTag> ReadAll(const Json& list);
};

// A player's wish, in the form in which the service sends it.
struct SupportWish {
    std::string id, title, body, author;
    int votes = 0, comments = 0;
    bool voted = false, own = false, news = false;
    std::vector<SupportTag> tags = {};
    std::vector<SupportMedia> pictures = {};

    static SupportWish Read(const Json::Map&);
};

void AddTagChip(doc::Element& row, const SupportTag&, bool filled, std::function<void()> pressed = {});
void AddTagRow(doc::Element& below, const std::vector<SupportTag>&);  // only shows the tags; adds nothing if there are none

std::string CountedVotes(int);  // "3 votes"

// Cuts the text if it is longer, and adds `sign`.
std::string Shortened(std::string_view text, std::size_t letters, std::string_view sign = "…");

}  // namespace game
