#include "game/screens/levels/content_grid.h"

#include <algorithm>
#include <ranges>

#include "engine/core/time.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/levels/files/local_levels.h"
#include "game/online/backend/why_not_listed.h"

using namespace engine;

namespace game {
namespace {

constexpr int kPageSize = 20;       // whatever a server sends
constexpr float kNear = 500;        // panel units beyond the view: two rows
constexpr double kBetweenNews = 8;  // seconds

LanguageKey BadgeOf(const PublishedLevel& level) {
    if (level.NeedsNewerEditor()) return {"lvl_needs_update", "Needs update"};
    if (!level.IsPublished()) return {"lvl_unpublished", "Unpublished"};
    if (level.IsHidden()) return {"lvl_hidden", "Hidden"};
    if (level.IsFeatured()) return {"lvl_tab_featured", "Featured"};
    return {};
}

void DescribeLevel(doc::Element& card, const PublishedLevel& level) {
    if (level.Id().empty()) {  // a level of this machine
        AddLabel(card, ModesText(level), "small muted line");
        if (LocalLevels::IsLocal(level) && !level.useForTemplateOrPlay)
            AddLabel(card, LocalLevelText(level), "small muted line");
        return;
    }
    if (const LanguageKey badge = BadgeOf(level); badge.HasKey())
        AddLabel(card, Language::GetTranslation(badge), "badge accent");
    // in the player's own list, dates tell apart levels of the same name
    const bool isOwnList = level.wantsToUseUnpublishedData;
    AddLabel(card, isOwnList ? DateText(level.Updated().value_or(DateTime())) : AuthorText(level), "small muted line");
    doc::Element& foot = AddBox(card, "row spread");
    AddStars(foot, level.AverageRating());
    AddLabel(foot, PlaysText(level), "small muted");
}

std::shared_ptr<IPreviewImageSource> PictureOf(const Content& content) {
    const auto level = std::dynamic_pointer_cast<PublishedLevel>(content);
    if (content->ContentObjectID().empty() && !(level && (*level)["Thumbnail"])) return nullptr;
    return level ? level->GetImageSource(true, level->wantsToUseUnpublishedData)
                 : std::dynamic_pointer_cast<IPreviewImageSource>(content);
}

}  // namespace

ContentGrid::ContentGrid(doc::Ptr<doc::Element> root, LanguageKey whenEmpty, std::function<void(Content)> onTapped)
    : whenEmpty(std::move(whenEmpty)),
      root_(std::move(root)),
      view_(root_->Find<doc::ScrollView>("grid")),
      onTapped_(std::move(onTapped)),
      retry_(root_->Find<doc::Button>("retry")->clicked.Add([this] { SetState(State::Loading); })) {}

void ContentGrid::SetState(State state) {
    state_ = state;
    ShowElement(*root_, "state", state != State::Listed);
    ShowElement(*root_, "retry", state == State::Failed);
    const LanguageKey note = state == State::Failed  ? failure_
                             : state == State::Empty ? whenEmpty
                                                     : LanguageKey("LOADING...");
    WriteText(*root_, "note", Language::GetTranslation(note));
}

void ContentGrid::SetQuery(std::shared_ptr<IPagedQuery<Content>> query) {
    reading_.Stop();
    cards_.clear();
    view_->Clear();
    view_->ScrollTo({});
    query_ = std::move(query);
    next_ = PageToken::Start();
    nextNews_ = Time::Real() + kBetweenNews;
    SetState(query_ ? State::Loading : State::Empty);
}

void ContentGrid::Update() {
    const bool wantsMore = query_ && state_ != State::Failed && !next_.IsEnd() && reading_.Done();
    if (wantsMore && (cards_.empty() || IsNearlyInView(*cards_.back().image))) reading_ = ReadPage(this);
    const bool isRead = state_ == State::Listed || state_ == State::Empty;
    if (query_ && query_->Renews() && isRead && reading_.Done() && Time::Real() > nextNews_) reading_ = ReadNews(this);
    for (Card& card : cards_) {
        const bool wanted = card.source && IsNearlyInView(*card.image);
        if (wanted == card.picture.IsWanted()) continue;
        card.picture.fit = fit;
        if (wanted) card.picture.Show(*card.image, card.source);
        else card.picture.Clear();
    }
}

// False before the first layout, when places are not numbers.
bool ContentGrid::IsNearlyInView(const doc::Element& element) const {
    const Rect view = view_->World(), place = element.World();
    return place.y > view.y - kNear && place.y < view.y + view.height + kNear;
}

Task<> ContentGrid::ReadPage(ContentGrid* self) { self->AddPage(co_await self->query_->Q(self->next_, kPageSize)); }

// Whether a card has it already. Content on this machine has no id.
bool ContentGrid::IsShown(const Content& content) const {
    const std::string id = content->ContentObjectID();
    return !id.empty() && std::ranges::count(cards_, id, &Card::id) > 0;
}

// What is new comes first, whatever the order: nothing that the player looks at may move away under their hand.
Task<> ContentGrid::ReadNews(ContentGrid* self) {
    const auto page = co_await self->query_->Q(PageToken::Start(), kPageSize);
    self->nextNews_ = Time::Real() + kBetweenNews;
    if (!page.Success()) co_return;
    int place = int(self->view_->Children().size() - self->cards_.size());
    for (const Content& content : page.Value().data | std::views::take(kPageSize)) {
        if (self->IsShown(content)) continue;
        self->AddCard(content, true);
        self->view_->Insert(place++, self->view_->Children().back());
    }
    if (!self->cards_.empty()) self->SetState(State::Listed);
}

void ContentGrid::AddPage(const Response<PagedResult<Content>>& page) {
    if (!page.Success()) {
        failure_ = WhyNotListed(page);
        return SetState(State::Failed);
    }
    // new content may have pushed some of the last page onto this one
    for (const Content& content : page.Value().data | std::views::take(kPageSize))
        if (!IsShown(content)) AddCard(content);
    next_ = page.Value().next;
    SetState(!cards_.empty() ? State::Listed : next_.IsEnd() ? State::Empty : State::Loading);
}

void ContentGrid::AddCard(const Content& content, bool isNews) {
    doc::Button& button = *view_->AddNew<doc::Button>();
    button.Class("card");
    button.clicked.Add([this, content] { onTapped_(content); }).Forget();

    // news go to the front, since the last card tells when to load the next page
    Card& card = isNews ? cards_.emplace_front() : cards_.emplace_back();
    card.id = content->ContentObjectID();
    card.source = PictureOf(content);
    card.image = button.AddNew<doc::Image>();
    card.image->SetClasses(card.source ? "picture" : "picture blank");
    card.image->picks = false;
    AddLabel(button, content->Title(), "name line");
    if (const auto* level = dynamic_cast<const PublishedLevel*>(content.get())) DescribeLevel(button, *level);
    else if (!content->Description().empty()) AddLabel(button, content->Description(), "small muted line");
    if (decorate) decorate(button, content);
}

void ContentGrid::AddNewCard(std::function<void()> onTapped) {
    doc::Button& button = *view_->AddNew<doc::Button>();
    button.SetClasses("ui-button card add-new");
    button.clicked.Add(std::move(onTapped)).Forget();
    AddBox(button, "icon icon--plus");
    AddLabel(button, Language::GetTranslation({"lvl_new_title", "New Level"}), "name");
}

}  // namespace game
