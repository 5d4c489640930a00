#include "game/screens/levels/level_views.h"

#include <fmt/format.h>

#include <ranges>

#include "game/framework/core/online_chat.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/levels/files/local_levels.h"
#include "game/levels/gamemodes/game_mode_data.h"

using namespace engine;

namespace game {

using Language::GetTranslation;

static constexpr const char* kOlderRevisions = "older-revisions";

// Whether the player sees it, or will once they have scrolled a little. Not before the first layout, when places are no numbers.
static bool IsNearlySeen(const doc::Element& element) {
    constexpr float kNear = 500;  // panel units
    const doc::Element* panel = &element;
    while (panel->Parent()) panel = panel->Parent();
    const Rect seen = panel->World(), place = element.World();
    return place.y < seen.y + seen.height + kNear && place.y + place.height > seen.y - kNear &&
           place.x < seen.x + seen.width + kNear && place.x + place.width > seen.x - kNear;
}

void ShownPicture::Show(doc::Image& image, std::shared_ptr<IPreviewImageSource> source) {
    Clear();
    image_ = std::static_pointer_cast<doc::Image>(image.shared_from_this());
    loading_ = Load(this, std::move(source));
}

void ShownPicture::Show(doc::Image& image, const Image& pixels) {
    Clear();
    image_ = std::static_pointer_cast<doc::Image>(image.shared_from_this());
    texture_ = IPreviewImageSource::Image::FromManagedResource(&Texture::Create("ShownPicture", std::span(&pixels, 1)),
                                                               [](Texture* texture) { Destroy(texture); });
    Put();
}

void ShownPicture::Put() {
    image_->Set(texture_.Resource(), fit);
    if (onShown && texture_.Resource()) onShown(*texture_.Resource());
}

void ShownPicture::Clear() {
    loading_.Stop();
    if (const auto image = std::exchange(image_, nullptr)) image->Set({});
    texture_.Dispose();
}

Task<> ShownPicture::Load(ShownPicture* self, std::shared_ptr<IPreviewImageSource> source) {
    while (!IsNearlySeen(*self->image_)) co_await NextFrame();
    self->texture_ = (co_await source->GetImageAsync({})).Value();
    self->image_->Class("blank", !self->texture_.Resource());
    self->Put();
}

doc::Label& AddLabel(doc::Element& parent, std::string_view text, std::string_view classes) {
    doc::Label& label = *parent.AddNew<doc::Label>(text);
    label.SetMarkup(false);
    label.SetClasses(classes);
    label.picks = false;
    return label;
}

doc::Element& AddBox(doc::Element& parent, std::string_view classes) {
    doc::Element& box = *parent.AddNew();
    box.SetClasses(classes);
    box.picks = false;
    return box;
}

void AddStars(doc::Element& parent, float rating) {
    doc::Element& row = AddBox(parent, "row stars");
    for (int star = 0; star < kMostStars; star++) AddBox(row, rating >= float(star) + 0.5f ? "star" : "star unlit");
}

std::string DateText(DateTime utc) {
    return FormatDate(utc.Local(), "dd MMM yyyy h:mm tt", Language::GetDateTimeFormatInfo());
}

std::string LocalLevelText(const PublishedLevel& level) {
    const std::string maker = LocalLevels::MakerOf(level), when = DateText(LocalLevels::SavedAt(level));
    return maker.empty() ? when : maker + "  ·  " + when;
}

std::string AuthorText(const PublishedLevel& level) {
    const std::string name = level.OwnerUsername();
    return name.empty() ? "" : GetTranslation(LanguageKey("lvl_by", "by {0}").With(name));
}

std::string PlaysText(const PublishedLevel& level) {
    const std::string plays = NumberText(level.HighestPlayCount());
    return GetTranslation(LanguageKey("lvl_plays", "Plays: {0}").With(plays));
}

std::string ModesText(const PublishedLevel& level) {
    std::string names;
    for (const auto& [tag, players] : level.GameModeData())
        names = Language::Joined({names, names.empty() ? "" : "  ·  ", GetTranslation(GameModeData::NameIn(level, tag))});
    return names;
}

void AddRevisionItems(doc::Element& list, const Revision::List& oldestFirst, std::string_view activeId,
                      const std::function<void(std::string)>& onSelected) {
    if (oldestFirst.empty()) return;
    if (const auto button = list.Find(kOlderRevisions)) button->Remove();
    bool metPublished = false;
    for (std::size_t there = list.Children().size(); const auto& revision : oldestFirst | std::views::reverse) {
        const bool isLatestPublished = revision->isPublished() && !std::exchange(metPublished, true);
        if (there > 0 && there--) continue;
        const doc::Ptr<doc::Element> row = onSelected ? list.AddNew<doc::Button>() : list.AddNew();
        row->Class("entry");
        row->SetName(fmt::format("revision-{}", revision->revisionNumber()));
        doc::Element& head = AddBox(*row, "row");
        AddLabel(head, std::to_string(revision->revisionNumber()), "number");
        AddLabel(head, DateText(revision->Updated().value_or(DateTime())) + "  ·  " + revision->GetAuthorName(),
                 "small muted grow line");
        if (isLatestPublished) AddLabel(head, GetTranslation({"lvl_published", "Published"}), "badge good");
        if (revision->Id() == activeId) AddLabel(head, GetTranslation({"lvl_active", "Active"}), "badge accent");
        // What a machine had sent by itself, and another one hasn't gone on from
        const std::string note = revision->revisionText().empty() ? GetTranslation({"lvl_no_note", "Saved without a note"})
                                                                  : OnlineChat::Passed(revision->revisionText());
        AddLabel(*row, note, "words");
        if (!onSelected) continue;
        const auto choose = [&list, chosen = row.get(), id = revision->Id(), onSelected] {
            for (const auto& each : list.Children()) each->Class("chosen", each.get() == chosen);
            onSelected(id);
        };
        static_cast<doc::Button&>(*row).clicked.Add(choose).Forget();
    }
}

void AddOlderRevisions(doc::Element& list, const Revision::List& shown, int asked, std::function<void(int)> ask) {
    constexpr int kMore = 100;
    if (int(shown.size()) < asked) return;
    const auto button = list.AddNew<doc::Button>(GetTranslation({"See More", "See More"}));
    button->SetName(kOlderRevisions);
    button->Class("flat"), button->Class("wide");
    button->clicked.Add([ask = std::move(ask), asked] { ask(asked + kMore); }).Forget();
}

}  // namespace game
