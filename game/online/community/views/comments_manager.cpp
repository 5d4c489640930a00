#include "game/online/community/views/comments_manager.h"

#include "engine/scene/scene_object.h"
#include "game/framework/scene/controls.h"

using namespace engine;

namespace game {

void CommunityCommentsManager::OnEnable() {
    if (!count_) FetchAndCountComments(0);
}

void CommunityCommentsManager::ForceResetState() {
    std::exchange(cancelSrc_, CancelSource()).Request();
    fetch_.Stop();
    count_.reset();
    page_ = 0;
    shown_.clear();
    FetchAndCountComments(0);
}

void CommunityCommentsManager::FetchAndCountComments(int page) {
    if (fetch_.Done() && page >= 0) fetch_ = Fetch(page, cancelSrc_.Token());
}

Task<> CommunityCommentsManager::Fetch(int page, Cancel token) {
    TurnOn(fetchingState);
    ShowButtons(false, false);
    ShowComments({});
    if (const auto source = this->source ? this->source->ValueAs<std::shared_ptr<ICommentsSource>>() : nullptr) {
        const auto result =
            co_await source->GetCommentsWithCount(int(commentDisplays.size()), page, GetCloudFuncOptions(), token);
        if (token.Requested()) co_return;
        if (result.Success()) count_ = result.Value().allCount;
        if (result.Success() && page < PageCount()) page_ = page, shown_ = result.Value().data;
    }
    ShowPage();
}

CloudFuncOptions CommunityCommentsManager::GetCloudFuncOptions() const {
    return CloudFuncOptions::PopupIf(displayErrorToUser) | CloudFuncOptions{.shouldUseLocalCache = useLocalCache};
}

int CommunityCommentsManager::PageCount() const {
    const int size = int(commentDisplays.size());
    return size ? (count_.value_or(0) + size - 1) / size : 0;
}

void CommunityCommentsManager::ShowPage() {
    if (!count_) return;  // an unknown count doesn't mean that there are none: it asks again when it is enabled or reset
    const int pages = PageCount();
    if (pages == 0) return TurnOn(noCommentsState);
    if (pageIdentifierText)
        localizer_.Set(*pageIdentifierText, LanguageKey("comments_page_x_of_y", "Page {0} of {1}").With(page_ + 1, pages));
    ShowButtons(page_ > 0, page_ < pages - 1);
    ShowComments(shown_);
    TurnOn(displayCommentsState);
}

void CommunityCommentsManager::ShowComments(const Comments& comments) {
    for (std::size_t i = 0; i < commentDisplays.size(); i++) {
        if (i < comments.size()) commentDisplays[i]->Bind(comments[i]);  // first: it measures its text when it is shown
        commentDisplays[i]->GetObject().SetActive(i < comments.size());
    }
}

void CommunityCommentsManager::ShowButtons(bool back, bool forward) {
    if (backButton) FullyEnabled(*backButton, back);
    if (forwardButton) FullyEnabled(*forwardButton, forward);
}

void CommunityCommentsManager::Describe(Type<CommunityCommentsManager>& t) {
    t.Name("VYRGames.CommunityContent.CommunityCommentsManager").Base<Behaviour>();
    t.Field("m_source", &CommunityCommentsManager::source);
    t.Field("m_displayErrorToUser", &CommunityCommentsManager::displayErrorToUser);
    t.Field("m_useLocalCache", &CommunityCommentsManager::useLocalCache);
    t.Field("m_commentDisplays", &CommunityCommentsManager::commentDisplays);
    t.Field("m_backButton", &CommunityCommentsManager::backButton);
    t.Field("m_forwardButton", &CommunityCommentsManager::forwardButton);
    t.Field("m_pageIdentifierText", &CommunityCommentsManager::pageIdentifierText);
    t.Field("m_fetchingState", &CommunityCommentsManager::fetchingState);
    t.Field("m_noCommentsState", &CommunityCommentsManager::noCommentsState);
    t.Field("m_displayCommentsState", &CommunityCommentsManager::displayCommentsState);
    t.Method("NavigateBack", &CommunityCommentsManager::NavigateBack);
    t.Method("NavigateForward", &CommunityCommentsManager::NavigateForward);
    t.Method("ForceResetState", &CommunityCommentsManager::ForceResetState);
}

}  // namespace game
