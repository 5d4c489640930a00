#include "game/qa/support/wish.h"

#include "engine/ui/doc/controls.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/reports/short_text.h"

using namespace engine;

namespace game {

std::vector<SupportTag> SupportTag::ReadAll(const Json& list) {
    constexpr Colour kPlain(0.89f, 0.38f, 0.1f);
    std::vector<SupportTag> tags;
    if (const Json::List* const all = list.AsList())
        for (const Json& each : *all)
            if (const Json::Map* const tag = each.AsMap(); tag && !tag->GetString("id").empty()) {
                const std::string name = tag->GetString("name");
                tags.push_back({tag->GetString("id"), name.empty() ? "tag" : name,
                                Colour::FromHex(tag->GetString("color")).value_or(kPlain)});
            }
    return tags;
}

SupportWish SupportWish::Read(const Json::Map& item) {
    return {.id = item.GetString("id"),
            .title = item.GetString("title"),
            .body = item.GetString("body"),
            .author = item.GetString("authorName"),
            .votes = item.GetInt("voteCount"),
            .comments = item.GetInt("commentCount"),
            .voted = item.GetBool("hasMyVote"),
            .own = item.GetString("createdBy") == "device:" + SnagwireHttp::DeviceId(),
            .news = item.GetInt("unreadReplyCount") > 0,
            .tags = SupportTag::ReadAll(item["tags"]),
            .pictures = SupportMedia::ReadAll(item["attachments"])};
}

void AddTagChip(doc::Element& row, const SupportTag& tag, bool filled, std::function<void()> pressed) {
    const auto chip = row.AddNew<doc::Button>(Said(tag.name));
    chip->SetClasses("ui-button about");
    chip->Inline().BackgroundColour(filled ? tag.colour : tag.colour.WithAlpha(0.22f));
    const bool isLight = 0.299f * tag.colour.r + 0.587f * tag.colour.g + 0.114f * tag.colour.b > 0.6f;
    chip->Inline().TextColour(!filled ? tag.colour : isLight ? Colour::Black() : Colour::White());
    if (pressed) chip->clicked.Add(std::move(pressed)).Forget();
    else chip->focusable = chip->picks = false;
}

void AddTagRow(doc::Element& below, const std::vector<SupportTag>& tags) {
    if (tags.empty()) return;
    doc::Element& row = *below.AddNew();
    row.Class("row"), row.Class("tags");
    for (const SupportTag& tag : tags) AddTagChip(row, tag, false);
}

std::string CountedVotes(int votes) {
    const char* const text = votes == 1 ? "{0} vote" : "{0} votes";
    return Language::GetTranslation(LanguageKey(text, text).With(votes));
}

std::string Shortened(std::string_view text, std::size_t letters, std::string_view sign) {
    const bool fits = FirstLetters(text, letters).size() == text.size();
    return fits ? std::string(text) : FirstLetters(text, letters - 3) + std::string(sign);
}

}  // namespace game
