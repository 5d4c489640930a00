#include "game/online/community/views/display_binders.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace game {
namespace {

void Show(const Ref<Label>& label, const WiredEvent<std::string>& event, const std::string& text) {
    ShowPlayersText(label, text);
    event.Raise(text);
}

template <class T> constexpr const char* kBinderName = nullptr;
template <> constexpr const char* kBinderName<bool> = "VYRGames.CommunityContent.ContentMetadataBinder+BooleanBinder";
template <> constexpr const char* kBinderName<int> = "VYRGames.CommunityContent.ContentMetadataBinder+Int32Binder";
template <> constexpr const char* kBinderName<float> = "VYRGames.CommunityContent.ContentMetadataBinder+SingleBinder";
template <> constexpr const char* kBinderName<DateTime> = "VYRGames.CommunityContent.ContentMetadataBinder+DateTimeBinder";

}  // namespace

void StarRatingDisplay::SetRating(float value) {
    const bool differs = std::exchange(value_, value) != value;
    ResetRatingVisuals();
    if (differs) onRatingChanged.Raise(value);
}

void StarRatingDisplay::SetRatingVisualOnly(float value) {
    for (std::size_t i = 0; i < stars.size(); i++)
        if (stars[i]) stars[i]->fill = std::clamp(value - float(i), 0.f, 1.f);
}

void StarRatingDisplay::OnAwake() {
    ResetRatingVisuals();
    if (invokeValueChangeOnAwake) onRatingChanged.Raise(value_);
}

void CommunityContentDataBinder::BindData(const Content& content) {
    if (!content) return;
    Show(contentId, onBindContentId, content->ContentObjectID());
    Show(title, onBindTitle, content->Title());
    Show(description, onBindDescription, content->Description());
    Show(bottomLeftLabel, onBindBottomLeft, content->OwnerUsername());
    onBindBottomRight.Raise(content->OwnerUserID());
    if (!rating || content->Rating() <= 0) return;
    rating->SetRating(content->Rating());
    rating->GetObject().SetActive(true);
}

void ContentMetadataBinder::BindData(const Content& content) {
    if (binder) binder->Bind(content.get());
}

void ContentMetadataBinder::StringListBinder::Bind(const ICommunityContent* content) {
    const auto texts = content ? content->GetMetadata<List<std::string>>(propertyName) : List<std::string>();
    const int count = int(texts.size());
    onBindAny.Raise(count > 0);
    onBindFirst.Raise(count > 0 ? texts.front() : "");
    onBindCount.Raise(countKey.empty() ? std::to_string(count)
                                       : Language::GetTranslation(LanguageKey::FromData(countKey).With(count)));
}

void CommunityContentDetailsDisplay::OpenContent(Content content) {
    onContentSelectedToOpen.Raise(content);
    Destroy(&GetObject());
}

template <class T> void ContentMetadataBinder::GenericBinder<T>::Describe(Type<GenericBinder>& t) {
    t.Name(kBinderName<T>).template Base<BasePropertyBinder>();
    t.Field("m_onBind", &GenericBinder::onBind);
}
template struct ContentMetadataBinder::GenericBinder<bool>;
template struct ContentMetadataBinder::GenericBinder<int>;
template struct ContentMetadataBinder::GenericBinder<float>;
template struct ContentMetadataBinder::GenericBinder<DateTime>;

void ContentMetadataBinder::BasePropertyBinder::Describe(Type<ContentMetadataBinder::BasePropertyBinder>& t) {
    t.Name("VYRGames.CommunityContent.ContentMetadataBinder+BasePropertyBinder");
    t.Field("propertyName", &ContentMetadataBinder::BasePropertyBinder::propertyName);
}
void ContentMetadataBinder::StringListBinder::Describe(Type<ContentMetadataBinder::StringListBinder>& t) {
    t.Name("VYRGames.CommunityContent.ContentMetadataBinder+StringListBinder").Base<BasePropertyBinder>();
    t.Field("m_countKey", &ContentMetadataBinder::StringListBinder::countKey);
    t.Field("m_onBindAny", &ContentMetadataBinder::StringListBinder::onBindAny);
    t.Field("m_onBindFirst", &ContentMetadataBinder::StringListBinder::onBindFirst);
    t.Field("m_onBindCount", &ContentMetadataBinder::StringListBinder::onBindCount);
}
void ContentMetadataBinder::Describe(Type<ContentMetadataBinder>& t) {
    t.Name("VYRGames.CommunityContent.ContentMetadataBinder"), DescribeBinding(t);
    t.Field("m_binder", &ContentMetadataBinder::binder);
}

void StarRatingDisplay::Describe(Type<StarRatingDisplay>& t) {
    t.Name("VYRGames.CommunityContent.StarRatingDisplay").Base<Behaviour>();
    t.Field("m_stars", &StarRatingDisplay::stars);
    t.Field("m_invokeValueChangeOnAwake", &StarRatingDisplay::invokeValueChangeOnAwake);
    t.Field("m_onRatingChanged", &StarRatingDisplay::onRatingChanged);
    t.Field("m_value", &StarRatingDisplay::value_);
    t.Method("SetRating", &StarRatingDisplay::SetRating);
    t.Method("SetRatingVisualOnly", &StarRatingDisplay::SetRatingVisualOnly);
    t.Method("ResetRatingVisuals", &StarRatingDisplay::ResetRatingVisuals);
}

void CommunityContentDataBinder::Describe(Type<CommunityContentDataBinder>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentDataBinder"), DescribeBinding(t);
    t.Field("m_contentId", &CommunityContentDataBinder::contentId);
    t.Field("m_onBindContentId", &CommunityContentDataBinder::onBindContentId);
    t.Field("m_title", &CommunityContentDataBinder::title);
    t.Field("m_onBindTitle", &CommunityContentDataBinder::onBindTitle);
    t.Field("m_description", &CommunityContentDataBinder::description);
    t.Field("m_onBindDescription", &CommunityContentDataBinder::onBindDescription);
    t.Field("m_bottomLeftLabel", &CommunityContentDataBinder::bottomLeftLabel);
    t.Field("m_onBindBottomLeft", &CommunityContentDataBinder::onBindBottomLeft);
    t.Field("m_onBindBottomRight", &CommunityContentDataBinder::onBindBottomRight);
    t.Field("m_rating", &CommunityContentDataBinder::rating);
}

void CommunityContentDetailsDisplay::Describe(Type<CommunityContentDetailsDisplay>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentDetailsDisplay").Base<Behaviour>();
    t.Field("m_contentBinding", &CommunityContentDetailsDisplay::contentBinding);
    t.Method("SetContent", &CommunityContentDetailsDisplay::SetContent);
    t.Method("SelectToOpenContent", &CommunityContentDetailsDisplay::SelectToOpenContent);
    t.Method("OpenContent", &CommunityContentDetailsDisplay::OpenContent);
}

}  // namespace game
