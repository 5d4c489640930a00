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

// What a wish can be about.
struct SupportTag {
    std::string id, name;
    engine::Colour colour;

    static std::vector<SupportTag> ReadAll(const Json& list);
};

// What a player wishes for, as the service gives it.
struct SupportWish {
    std::string id, title, body, author;
    int votes = 0, comments = 0;
    bool voted = false, own = false, news = false;
    std::vector<SupportTag> tags = {};
    std::vector<SupportMedia> pictures = {};

    static SupportWish Read(const Json::Map&);
};

void AddTagChip(doc::Element& row, const SupportTag&, bool filled, std::function<void()> pressed = {});
void AddTagRow(doc::Element& below, const std::vector<SupportTag>&);  // to read; nothing for none

std::string CountedVotes(int);  // "3 votes"

// Cut where it is longer, and `sign` says so.
std::string Shortened(std::string_view text, std::size_t letters, std::string_view sign = "…");

}  // namespace game
