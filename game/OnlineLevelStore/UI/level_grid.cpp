#include "game/OnlineLevelStore/UI/level_grid.h"

#include "game/framework/localization/language.h"

using namespace engine;

namespace KRB::OnlineLevelStore {
namespace {

constexpr int kPageSize = 20;
constexpr float kNear = 500;  // panel units beyond the view: two rows

LanguageKey BadgeOf(const PublishedLevel& level) {
    if (level.Id().empty()) return {};
    if (level.NeedsNewerEditor()) return {"lvl_needs_update", "Needs update"};
    if (!level.IsPublished()) return {"lvl_unpublished", "Unpublished"};
    if (level.IsHidden()) return {"lvl_hidden", "Hidden"};
    if (level.IsFeatured()) return {"lvl_tab_featured", "Featured"};
    return {};
}

}  // namespace

void LevelGrid::SetQuery(std::shared_ptr<IPagedQuery<Content>> query) {
    reading_.Stop();
    cards_.clear();
    view_->Clear();
    view_->ScrollTo({});
    query_ = std::move(query);
    next_ = PageToken::Start();
    state_ = State::Loading;
}

void LevelGrid::Update() {
    const bool wantsMore = query_ && state_ != State::Failed && !next_.IsEnd() && reading_.Done();
    if (wantsMore && (cards_.empty() || IsNearlyInView(*cards_.back().image))) reading_ = ReadPage(this);
    for (Card& card : cards_) {
        const bool wanted = IsNearlyInView(*card.image);
        if (wanted == card.picture.IsWanted()) continue;
        if (wanted) card.picture.Show(*card.image, card.level->GetImageSource(true, card.level->WantsToUseUnpublishedData));
        else card.picture.Clear();
    }
}

// False before the first layout, when places are not numbers.
bool LevelGrid::IsNearlyInView(const doc::Element& element) const {
    const Rect view = view_->World(), place = element.World();
    return place.y > view.y - kNear && place.y < view.y + view.height + kNear;
}

Task<> LevelGrid::ReadPage(LevelGrid* self) { self->AddPage(co_await self->query_->Q(self->next_, kPageSize)); }

void LevelGrid::AddPage(const Response<PagedResult<Content>>& page) {
    if (!page.Success()) {
        state_ = State::Failed;
        return;
    }
    for (const Content& content : page.Value().data)
        if (const auto level = std::dynamic_pointer_cast<PublishedLevel>(content)) AddCard(level);
    next_ = page.Value().next;
    state_ = !cards_.empty() ? State::Listed : next_.IsEnd() ? State::Empty : State::Loading;
}

void LevelGrid::AddCard(const HeldLevel& level) {
    doc::Button& button = *view_->AddNew<doc::Button>();
    button.Class("card");
    button.clicked.Add([this, level] { onTapped_(level); }).Forget();

    Card& card = cards_.emplace_back();
    card.level = level;
    card.image = button.AddNew<doc::Image>();
    card.image->Class("picture");
    card.image->picks = false;
    if (const LanguageKey badge = BadgeOf(*level); badge.HasKey())
        AddLabel(button, Language::GetTranslation(badge), "badge accent");
    AddLabel(button, level->Name(), "name line");
    if (level->Id().empty()) {  // of this machine
        card.image->Class("blank");
        AddLabel(button, ModesText(*level), "small muted line");
        return;
    }
    AddLabel(button, AuthorText(*level), "small muted line");
    doc::Element& foot = AddBox(button, "row spread");
    AddStars(foot, level->AverageRating());
    AddLabel(foot, PlaysText(*level), "small muted");
}

void LevelGrid::AddNewCard(std::function<void()> onTapped) {
    doc::Button& button = *view_->AddNew<doc::Button>();
    button.SetClasses("ui-button card add-new");
    button.clicked.Add(std::move(onTapped)).Forget();
    AddBox(button, "icon icon--plus");
    AddLabel(button, Language::GetTranslation({"lvl_new_title", "New Level"}), "name");
}

}  // namespace KRB::OnlineLevelStore
