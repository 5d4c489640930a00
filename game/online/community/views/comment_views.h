#pragma once

#include "game/framework/localization/localizer.h"
#include "game/online/community/comments.h"
#include "game/online/community/views/display_binders.h"

// One comment: shown, folded, written.
namespace VYRGames::CommunityContent {

class CommentBinder : public BaseContentDataBinder<std::shared_ptr<IComment>> {
public:
    engine::Ref<Label> m_username, m_text, m_creationDate;
    engine::WiredEvent<std::string> m_onBindUsername, m_onBindText;
    engine::WiredEvent<engine::DateTime> m_onBindCreationDate;  // UTC

    void ApplyEditedCommentText();  // from the label into the comment, if that may be edited

    static void Describe(engine::Type<CommentBinder>&);

protected:
    void BindData(const std::shared_ptr<IComment>&) override;
};

class ReviewBinder final : public CommentBinder {
public:
    engine::Ref<StarRatingDisplay> m_rating;
    engine::WiredEvent<int> m_onBindRating;

    void ApplyEditedRatingValue();  // a star that is begun counts

    static void Describe(engine::Type<ReviewBinder>&);

private:
    void BindData(const std::shared_ptr<IComment>&) override;
};

// Folds a long text, with a button to see all of it.
class CommentExpander final : public engine::Behaviour {
public:
    float m_expandTime = 0.5f;  // seconds
    engine::Ref<Label> m_text, m_expandButtonText;
    engine::Ref<canvas::Button> m_expandButton;
    engine::Ref<canvas::Image> m_collapsedFadeGraphic;
    float m_maxCollapsedHeight = 96;

    void ForceUpdateState();  // folded, for the text that the label has now
    void ToggleExpanded();

    void OnAwake() override;
    void OnEnable() override { ForceUpdateState(); }
    static void Describe(engine::Type<CommentExpander>&);

private:
    engine::Task<> AnimateSize();
    float FullHeight() const;
    float TargetHeight() const;
    void Show(float height, float fade);
    void Rest(float fade);

    bool m_expanded = false;
    engine::Routine m_animation;
    Localizer m_localizer;
};

class UserCommentSubmissionHelper final : public engine::Behaviour {
public:
    engine::Ref<CommentBinder> m_display;
    engine::Ref<Toggle> m_unboundState, m_boundState;
    engine::WiredEvent<> m_onUserDidSubmitComment;

    void Bind(std::shared_ptr<ICommentSubmissionContext>);
    void ForceUnbind() { Bind(nullptr); }
    void Submit();

    void OnStart() override;
    static void Describe(engine::Type<UserCommentSubmissionHelper>&);

private:
    engine::Task<> SubmitAsync(std::shared_ptr<ICommentSubmissionContext>);

    std::shared_ptr<ICommentSubmissionContext> m_context;
};

}  // namespace VYRGames::CommunityContent
