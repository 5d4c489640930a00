#include "game/online/community/views/comments_manager.h"

#include "engine/scene/scene_object.h"
#include "game/framework/scene/controls.h"

using namespace engine;

namespace VYRGames::CommunityContent {

void CommunityCommentsManager::OnEnable() {
    if (!m_count) FetchAndCountComments(0);
}

void CommunityCommentsManager::ForceResetState() {
    std::exchange(m_cancelSrc, CancelSource()).Request();
    m_fetch.Stop();
    m_count.reset();
    m_page = 0;
    m_shown.clear();
    FetchAndCountComments(0);
}

void CommunityCommentsManager::FetchAndCountComments(int page) {
    if (m_fetch.Done() && page >= 0) m_fetch = Fetch(page, m_cancelSrc.Token());
}

Task<> CommunityCommentsManager::Fetch(int page, Cancel token) {
    TurnOn(m_fetchingState);
    ShowButtons(false, false);
    ShowComments({});
    if (const auto source = m_source ? m_source->ValueAs<std::shared_ptr<ICommentsSource>>() : nullptr) {
        const auto result =
            co_await source->GetCommentsWithCount(int(m_commentDisplays.size()), page, GetCloudFuncOptions(), token);
        if (token.Requested()) co_return;
        if (result.Success()) m_count = result.Value().allCount;
        if (result.Success() && page < PageCount()) m_page = page, m_shown = result.Value().data;
    }
    ShowPage();
}

CloudFuncOptions CommunityCommentsManager::GetCloudFuncOptions() const {
    return CloudFuncOptions::PopupIf(m_displayErrorToUser) | CloudFuncOptions{.ShouldUseLocalCache = m_useLocalCache};
}

int CommunityCommentsManager::PageCount() const {
    const int size = int(m_commentDisplays.size());
    return size ? (m_count.value_or(0) + size - 1) / size : 0;
}

void CommunityCommentsManager::ShowPage() {
    if (!m_count) return;  // not to know is not to have none: it asks again when it is enabled or reset
    const int pages = PageCount();
    if (pages == 0) return TurnOn(m_noCommentsState);
    if (m_pageIdentifierText)
        m_localizer.Set(*m_pageIdentifierText,
                        LanguageKey("comments_page_x_of_y", "Page {0} of {1}").With(m_page + 1, pages));
    ShowButtons(m_page > 0, m_page < pages - 1);
    ShowComments(m_shown);
    TurnOn(m_displayCommentsState);
}

void CommunityCommentsManager::ShowComments(const Comments& comments) {
    for (std::size_t i = 0; i < m_commentDisplays.size(); i++) {
        if (i < comments.size()) m_commentDisplays[i]->Bind(comments[i]);  // first: it measures its text when it is shown
        m_commentDisplays[i]->GetObject().SetActive(i < comments.size());
    }
}

void CommunityCommentsManager::ShowButtons(bool back, bool forward) {
    if (m_backButton) FullyEnabled(*m_backButton, back);
    if (m_forwardButton) FullyEnabled(*m_forwardButton, forward);
}

void CommunityCommentsManager::Describe(Type<CommunityCommentsManager>& t) {
    t.Name("VYRGames.CommunityContent.CommunityCommentsManager").Base<Behaviour>();
    t.Field("m_source", &CommunityCommentsManager::m_source);
    t.Field("m_displayErrorToUser", &CommunityCommentsManager::m_displayErrorToUser);
    t.Field("m_useLocalCache", &CommunityCommentsManager::m_useLocalCache);
    t.Field("m_commentDisplays", &CommunityCommentsManager::m_commentDisplays);
    t.Field("m_backButton", &CommunityCommentsManager::m_backButton);
    t.Field("m_forwardButton", &CommunityCommentsManager::m_forwardButton);
    t.Field("m_pageIdentifierText", &CommunityCommentsManager::m_pageIdentifierText);
    t.Field("m_fetchingState", &CommunityCommentsManager::m_fetchingState);
    t.Field("m_noCommentsState", &CommunityCommentsManager::m_noCommentsState);
    t.Field("m_displayCommentsState", &CommunityCommentsManager::m_displayCommentsState);
    t.Method("NavigateBack", &CommunityCommentsManager::NavigateBack);
    t.Method("NavigateForward", &CommunityCommentsManager::NavigateForward);
    t.Method("ForceResetState", &CommunityCommentsManager::ForceResetState);
}

}  // namespace VYRGames::CommunityContent
