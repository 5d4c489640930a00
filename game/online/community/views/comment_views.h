#pragma once

#include "game/framework/localization/localizer.h"
#include "game/online/community/comments.h"
#include "game/online/community/views/display_binders.h"

// Views for one comment: to read it, to fold it, and to write it.
namespace game {

class CommentBinder : public BaseContentDataBinder<std::shared_ptr<IComment>> {
public:
    engine::Ref<Label> username, text, creationDate;
    engine::WiredEvent<std::string> onBindUsername, onBindText;
    engine::WiredEvent<engine::DateTime> onBindCreationDate;  // UTC

    void ApplyEditedCommentText();  // copies the text from the label into the comment, if that may be edited

    static void Describe(engine::Type<CommentBinder>&);

protected:
    void BindData(const std::shared_ptr<IComment>&) override;
};

class ReviewBinder final : public CommentBinder {
public:
    engine::Ref<StarRatingDisplay> rating;
    engine::WiredEvent<int> onBindRating;

    void ApplyEditedRatingValue();  // rounds up to whole stars

    static void Describe(engine::Type<ReviewBinder>&);

private:
    void BindData(const std::shared_ptr<IComment>&) override;
};

// Folds a long text, with a button to see all of it.
class CommentExpander final : public engine::Behaviour {
public:
    float expandTime = 0.5f;  // seconds
    engine::Ref<Label> text, expandButtonText;
    engine::Ref<canvas::Button> expandButton;
    engine::Ref<canvas::Image> collapsedFadeGraphic;
    float maxCollapsedHeight = 96;

    void ForceUpdateState();  // folds the text that the label has now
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

    bool expanded_ = false;
    engine::Routine animation_;
    Localizer localizer_;
};

class UserCommentSubmissionHelper final : public engine::Behaviour {
public:
    engine::Ref<CommentBinder> display;
    engine::Ref<Toggle> unboundState, boundState;
    engine::WiredEvent<> onUserDidSubmitComment;

    void Bind(std::shared_ptr<ICommentSubmissionContext>);
    void ForceUnbind() { Bind(nullptr); }
    void Submit();

    void OnStart() override;
    static void Describe(engine::Type<UserCommentSubmissionHelper>&);

private:
    engine::Task<> SubmitAsync(std::shared_ptr<ICommentSubmissionContext>);

    std::shared_ptr<ICommentSubmissionContext> context_;
};

}  // namespace game
