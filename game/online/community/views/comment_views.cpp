#include "game/online/community/views/comment_views.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/canvas/layout.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {

// ---- Showing a comment

void CommentBinder::BindData(const std::shared_ptr<IComment>& comment) {
    const std::string username = comment ? comment->OwnerUsername() : "", text = comment ? comment->Text() : "";
    const DateTime date = comment ? comment->CreationDate() : DateTime::FromUnix(0);
    ShowPlayersText(this->username, username);
    onBindUsername.Raise(username);
    ShowPlayersText(this->text, text);
    onBindText.Raise(text);
    if (creationDate) creationDate->text = FormatDate(date.Local(), "dd MMM yyyy h:mm tt", Language::FormattingCulture());
    onBindCreationDate.Raise(date);
}

void CommentBinder::ApplyEditedCommentText() {
    if (BoundContent() && BoundContent()->IsEditable() && text) BoundContent()->SetText(text->text);
}

void ReviewBinder::BindData(const std::shared_ptr<IComment>& comment) {
    CommentBinder::BindData(comment);
    const auto* review = dynamic_cast<const IReview*>(comment.get());
    const int rating = review ? review->Rating() : 0;
    if (this->rating) this->rating->SetRating(float(rating));
    onBindRating.Raise(rating);
}

void ReviewBinder::ApplyEditedRatingValue() {
    auto* review = dynamic_cast<IReview*>(BoundContent().get());
    if (review && review->IsEditable() && rating) review->SetRating(int(std::ceil(rating->Rating())));
}

// ---- Folding a long comment

void CommentExpander::OnAwake() { expandButton->clicked.Add(this, &CommentExpander::ToggleExpanded); }

float CommentExpander::FullHeight() const { return text->Preferred(text->Rectangle().Local().width).y; }
float CommentExpander::TargetHeight() const { return expanded_ ? FullHeight() : std::min(FullHeight(), maxCollapsedHeight); }

void CommentExpander::ForceUpdateState() {
    animation_.Stop();
    expanded_ = false;
    const bool isCut = FullHeight() > maxCollapsedHeight;
    expandButton->GetObject().SetActive(isCut);
    Rest(isCut ? 1 : 0);
    if (auto* own = Get<canvas::RectTransform>()) canvas::RebuildLayout(*own);
}

void CommentExpander::ToggleExpanded() {
    if (animation_.Running()) return;
    expanded_ = !expanded_;
    animation_ = StartRoutine(AnimateSize());
}

Task<> CommentExpander::AnimateSize() {
    expandButton->interactable = false;
    const float start = text->Rectangle().Local().height, target = TargetHeight();
    for (float elapsed = 0; elapsed < expandTime;) {
        elapsed += Time::UnscaledDelta();  // comments are read while the game stands still
        const float t = std::min(elapsed / expandTime, 1.f), s = t * t * (3 - 2 * t);
        Show(std::lerp(start, target, s), expanded_ ? 1 - s : s);
        co_await NextFrame();
    }
    Rest(expanded_ ? 0 : 1);
}

void CommentExpander::Show(float height, float fade) {
    text->Rectangle().SetSize(1, height);
    if (collapsedFadeGraphic) collapsedFadeGraphic->colour.a = fade;
}

void CommentExpander::Rest(float fade) {
    Show(TargetHeight(), fade);
    expandButton->interactable = true;
    if (!expandButtonText) return;
    localizer_.Set(*expandButtonText, expanded_ ? LanguageKey("menu_comment_see_less", "See Less")
                                                : LanguageKey("menu_comment_see_more", "See More"));
}

// ---- Writing a comment

void UserCommentSubmissionHelper::OnStart() {
    if (!context_) TurnOn(unboundState);
}

void UserCommentSubmissionHelper::Bind(std::shared_ptr<ICommentSubmissionContext> context) {
    if (std::exchange(context_, context) == context) return;
    TurnOn(context ? boundState : unboundState);
    if (context && display) display->Bind(context->Comment());
}

void UserCommentSubmissionHelper::Submit() {
    if (context_) SubmitAsync(context_).Forget();
}

Task<> UserCommentSubmissionHelper::SubmitAsync(std::shared_ptr<ICommentSubmissionContext> context) {
    const Response<> result = co_await Submitting(context->Submit(true, {}), "submitting_comment", "submitting_comment_");
    if (result.Success() && !IsDestroyed()) onUserDidSubmitComment.Raise();
}

void CommentBinder::Describe(Type<CommentBinder>& t) {
    t.Name("VYRGames.CommunityContent.CommentBinder"), DescribeBinding(t);
    t.Field("m_username", &CommentBinder::username);
    t.Field("m_onBindUsername", &CommentBinder::onBindUsername);
    t.Field("m_text", &CommentBinder::text);
    t.Field("m_onBindText", &CommentBinder::onBindText);
    t.Field("m_creationDate", &CommentBinder::creationDate);
    t.Field("m_onBindCreationDate", &CommentBinder::onBindCreationDate);
    t.Method("ApplyEditedCommentText", &CommentBinder::ApplyEditedCommentText);
}

void ReviewBinder::Describe(Type<ReviewBinder>& t) {
    t.Name("VYRGames.CommunityContent.ReviewBinder").Base<CommentBinder>();
    t.Field("m_rating", &ReviewBinder::rating);
    t.Field("m_onBindRating", &ReviewBinder::onBindRating);
    t.Method("ApplyEditedRatingValue", &ReviewBinder::ApplyEditedRatingValue);
}

void CommentExpander::Describe(Type<CommentExpander>& t) {
    t.Name("VYRGames.CommunityContent.CommentExpander").Base<Behaviour>();
    t.Field("m_expandTime", &CommentExpander::expandTime);
    t.Field("m_text", &CommentExpander::text);
    t.Field("m_expandButton", &CommentExpander::expandButton);
    t.Field("m_expandButtonText", &CommentExpander::expandButtonText);
    t.Field("m_collapsedFadeGraphic", &CommentExpander::collapsedFadeGraphic);
    t.Field("m_maxCollapsedHeight", &CommentExpander::maxCollapsedHeight);
    t.Method("ForceUpdateState", &CommentExpander::ForceUpdateState);
    t.Method("ToggleExpanded", &CommentExpander::ToggleExpanded);
}

void UserCommentSubmissionHelper::Describe(Type<UserCommentSubmissionHelper>& t) {
    t.Name("VYRGames.CommunityContent.UserCommentSubmissionHelper").Base<Behaviour>();
    t.Field("m_display", &UserCommentSubmissionHelper::display);
    t.Field("m_unboundState", &UserCommentSubmissionHelper::unboundState);
    t.Field("m_boundState", &UserCommentSubmissionHelper::boundState);
    t.Field("m_onUserDidSubmitComment", &UserCommentSubmissionHelper::onUserDidSubmitComment);
    t.Method("ForceUnbind", &UserCommentSubmissionHelper::ForceUnbind);
    t.Method("Submit", &UserCommentSubmissionHelper::Submit);
}

}  // namespace game
