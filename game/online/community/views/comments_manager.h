#pragma once

#include "game/online/community/views/comment_views.h"

namespace VYRGames::CommunityContent {

// The comments of whatever its binding holds, a page at a time. When a page fails, what was there before is shown again.
class CommunityCommentsManager final : public engine::Behaviour {
public:
    engine::Ref<DataBinding<>> m_source;
    bool m_displayErrorToUser = false, m_useLocalCache = false;
    std::vector<engine::Ref<CommentBinder>> m_commentDisplays;  // a page has so many
    engine::Ref<canvas::Button> m_backButton, m_forwardButton;
    engine::Ref<Label> m_pageIdentifierText;
    engine::Ref<Toggle> m_fetchingState, m_noCommentsState, m_displayCommentsState;

    void NavigateBack() { FetchAndCountComments(m_page - 1); }
    void NavigateForward() { FetchAndCountComments(m_page + 1); }
    void ForceResetState();  // from the first page, counted anew: for other content, or after a new comment

    void OnEnable() override;
    void OnDestroy() override { m_cancelSrc.Request(); }
    static void Describe(engine::Type<CommunityCommentsManager>&);

private:
    void FetchAndCountComments(int page);
    engine::Task<> Fetch(int page, engine::Cancel);
    CloudFuncOptions GetCloudFuncOptions() const;
    int PageCount() const;
    void ShowComments(const Comments&);
    void ShowButtons(bool back, bool forward);
    void ShowPage();

    std::optional<int> m_count;  // of all comments, once the server has told it
    int m_page = 0;
    Comments m_shown;
    engine::CancelSource m_cancelSrc;
    engine::Task<> m_fetch;
    Localizer m_localizer;
};

}  // namespace VYRGames::CommunityContent
