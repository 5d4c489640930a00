#include "game/online/community/views/comment_views.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/canvas/layout.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace VYRGames::CommunityContent {

// ---- Shown

void CommentBinder::BindData(const std::shared_ptr<IComment>& comment) {
    const std::string username = comment ? comment->OwnerUsername() : "", text = comment ? comment->Text() : "";
    const DateTime date = comment ? comment->CreationDate() : DateTime::FromUnix(0);
    ShowPlayersText(m_username, username);
    m_onBindUsername.Raise(username);
    ShowPlayersText(m_text, text);
    m_onBindText.Raise(text);
    if (m_creationDate)
        m_creationDate->text = FormatDate(date.Local(), "dd MMM yyyy h:mm tt", Language::FormattingCulture());
    m_onBindCreationDate.Raise(date);
}

void CommentBinder::ApplyEditedCommentText() {
    if (BoundContent() && BoundContent()->IsEditable() && m_text) BoundContent()->SetText(m_text->text);
}

void ReviewBinder::BindData(const std::shared_ptr<IComment>& comment) {
    CommentBinder::BindData(comment);
    const auto* review = dynamic_cast<const IReview*>(comment.get());
    const int rating = review ? review->Rating() : 0;
    if (m_rating) m_rating->SetRating(float(rating));
    m_onBindRating.Raise(rating);
}

void ReviewBinder::ApplyEditedRatingValue() {
    auto* review = dynamic_cast<IReview*>(BoundContent().get());
    if (review && review->IsEditable() && m_rating) review->SetRating(int(std::ceil(m_rating->Rating())));
}

// ---- Folded

void CommentExpander::OnAwake() { m_expandButton->clicked.Add(this, &CommentExpander::ToggleExpanded); }

float CommentExpander::FullHeight() const { return m_text->Preferred(m_text->Rectangle().Local().width).y; }
float CommentExpander::TargetHeight() const {
    return m_expanded ? FullHeight() : std::min(FullHeight(), m_maxCollapsedHeight);
}

void CommentExpander::ForceUpdateState() {
    m_animation.Stop();
    m_expanded = false;
    const bool isCut = FullHeight() > m_maxCollapsedHeight;
    m_expandButton->GetObject().SetActive(isCut);
    Rest(isCut ? 1 : 0);
    if (auto* own = Get<canvas::RectTransform>()) canvas::RebuildLayout(*own);
}

void CommentExpander::ToggleExpanded() {
    if (m_animation.Running()) return;
    m_expanded = !m_expanded;
    m_animation = StartRoutine(AnimateSize());
}

Task<> CommentExpander::AnimateSize() {
    m_expandButton->interactable = false;
    const float start = m_text->Rectangle().Local().height, target = TargetHeight();
    for (float elapsed = 0; elapsed < m_expandTime;) {
        elapsed += Time::UnscaledDelta();  // comments are read while the game stands still
        const float t = std::min(elapsed / m_expandTime, 1.f), s = t * t * (3 - 2 * t);
        Show(std::lerp(start, target, s), m_expanded ? 1 - s : s);
        co_await NextFrame();
    }
    Rest(m_expanded ? 0 : 1);
}

void CommentExpander::Show(float height, float fade) {
    m_text->Rectangle().SetSize(1, height);
    if (m_collapsedFadeGraphic) m_collapsedFadeGraphic->colour.a = fade;
}

void CommentExpander::Rest(float fade) {
    Show(TargetHeight(), fade);
    m_expandButton->interactable = true;
    if (!m_expandButtonText) return;
    m_localizer.Set(*m_expandButtonText, m_expanded ? LanguageKey("menu_comment_see_less", "See Less")
                                                    : LanguageKey("menu_comment_see_more", "See More"));
}

// ---- Written

void UserCommentSubmissionHelper::OnStart() {
    if (!m_context) TurnOn(m_unboundState);
}

void UserCommentSubmissionHelper::Bind(std::shared_ptr<ICommentSubmissionContext> context) {
    if (std::exchange(m_context, context) == context) return;
    TurnOn(context ? m_boundState : m_unboundState);
    if (context && m_display) m_display->Bind(context->Comment());
}

void UserCommentSubmissionHelper::Submit() {
    if (m_context) SubmitAsync(m_context).Forget();
}

Task<> UserCommentSubmissionHelper::SubmitAsync(std::shared_ptr<ICommentSubmissionContext> context) {
    const Response<> result = co_await Submitting(context->Submit(true, {}), "submitting_comment", "submitting_comment_");
    if (result.Success() && !IsDestroyed()) m_onUserDidSubmitComment.Raise();
}

void CommentBinder::Describe(Type<CommentBinder>& t) {
    t.Name("VYRGames.CommunityContent.CommentBinder"), DescribeBinding(t);
    t.Field("m_username", &CommentBinder::m_username);
    t.Field("m_onBindUsername", &CommentBinder::m_onBindUsername);
    t.Field("m_text", &CommentBinder::m_text);
    t.Field("m_onBindText", &CommentBinder::m_onBindText);
    t.Field("m_creationDate", &CommentBinder::m_creationDate);
    t.Field("m_onBindCreationDate", &CommentBinder::m_onBindCreationDate);
    t.Method("ApplyEditedCommentText", &CommentBinder::ApplyEditedCommentText);
}

void ReviewBinder::Describe(Type<ReviewBinder>& t) {
    t.Name("VYRGames.CommunityContent.ReviewBinder").Base<CommentBinder>();
    t.Field("m_rating", &ReviewBinder::m_rating);
    t.Field("m_onBindRating", &ReviewBinder::m_onBindRating);
    t.Method("ApplyEditedRatingValue", &ReviewBinder::ApplyEditedRatingValue);
}

void CommentExpander::Describe(Type<CommentExpander>& t) {
    t.Name("VYRGames.CommunityContent.CommentExpander").Base<Behaviour>();
    t.Field("m_expandTime", &CommentExpander::m_expandTime);
    t.Field("m_text", &CommentExpander::m_text);
    t.Field("m_expandButton", &CommentExpander::m_expandButton);
    t.Field("m_expandButtonText", &CommentExpander::m_expandButtonText);
    t.Field("m_collapsedFadeGraphic", &CommentExpander::m_collapsedFadeGraphic);
    t.Field("m_maxCollapsedHeight", &CommentExpander::m_maxCollapsedHeight);
    t.Method("ForceUpdateState", &CommentExpander::ForceUpdateState);
    t.Method("ToggleExpanded", &CommentExpander::ToggleExpanded);
}

void UserCommentSubmissionHelper::Describe(Type<UserCommentSubmissionHelper>& t) {
    t.Name("VYRGames.CommunityContent.UserCommentSubmissionHelper").Base<Behaviour>();
    t.Field("m_display", &UserCommentSubmissionHelper::m_display);
    t.Field("m_unboundState", &UserCommentSubmissionHelper::m_unboundState);
    t.Field("m_boundState", &UserCommentSubmissionHelper::m_boundState);
    t.Field("m_onUserDidSubmitComment", &UserCommentSubmissionHelper::m_onUserDidSubmitComment);
    t.Method("ForceUnbind", &UserCommentSubmissionHelper::ForceUnbind);
    t.Method("Submit", &UserCommentSubmissionHelper::Submit);
}

}  // namespace VYRGames::CommunityContent
