#pragma once

#include "game/online/community/views/comment_views.h"

namespace game {

// The comments of whatever its binding holds, a page at a time. When a page fails, what was there before is shown again.
class CommunityCommentsManager final : public engine::Behaviour {
public:
    engine::Ref<DataBinding<>> source;
    bool displayErrorToUser = false, useLocalCache = false;
    std::vector<engine::Ref<CommentBinder>> commentDisplays;  // as many as one page has comments
    engine::Ref<canvas::Button> backButton, forwardButton;
    engine::Ref<Label> pageIdentifierText;
    engine::Ref<Toggle> fetchingState, noCommentsState, displayCommentsState;

    void NavigateBack() { FetchAndCountComments(page_ - 1); }
    void NavigateForward() { FetchAndCountComments(page_ + 1); }
    void ForceResetState();  // loads the first page and counts the comments anew: for other content, or after a new comment

    void OnEnable() override;
    void OnDestroy() override { cancelSrc_.Request(); }
    static void Describe(engine::Type<CommunityCommentsManager>&);

private:
    void FetchAndCountComments(int page);
    engine::Task<> Fetch(int page, engine::Cancel);
    CloudFuncOptions GetCloudFuncOptions() const;
    int PageCount() const;
    void ShowComments(const Comments&);
    void ShowButtons(bool back, bool forward);
    void ShowPage();

    std::optional<int> count_;  // of all comments, once the server has told it
    int page_ = 0;
    Comments shown_;
    engine::CancelSource cancelSrc_;
    engine::Task<> fetch_;
    Localizer localizer_;
};

}  // namespace game
