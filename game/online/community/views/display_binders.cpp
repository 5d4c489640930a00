#include "game/online/community/views/display_binders.h"

#include <algorithm>

#include "engine/scene/scene_object.h"
#include "game/framework/localization/language.h"

using namespace engine;

namespace VYRGames::CommunityContent {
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
    const bool differs = std::exchange(m_value, value) != value;
    ResetRatingVisuals();
    if (differs) m_onRatingChanged.Raise(value);
}

void StarRatingDisplay::SetRatingVisualOnly(float value) {
    for (std::size_t i = 0; i < m_stars.size(); i++)
        if (m_stars[i]) m_stars[i]->fill = std::clamp(value - float(i), 0.f, 1.f);
}

void StarRatingDisplay::OnAwake() {
    ResetRatingVisuals();
    if (m_invokeValueChangeOnAwake) m_onRatingChanged.Raise(m_value);
}

void CommunityContentDataBinder::BindData(const Content& content) {
    if (!content) return;
    Show(m_contentId, m_onBindContentId, content->ContentObjectID());
    Show(m_title, m_onBindTitle, content->Title());
    Show(m_description, m_onBindDescription, content->Description());
    Show(m_bottomLeftLabel, m_onBindBottomLeft, content->OwnerUsername());
    m_onBindBottomRight.Raise(content->OwnerUserID());
    if (!m_rating || content->Rating() <= 0) return;
    m_rating->SetRating(content->Rating());
    m_rating->GetObject().SetActive(true);
}

void ContentMetadataBinder::BindData(const Content& content) {
    if (m_binder) m_binder->Bind(content.get());
}

void ContentMetadataBinder::StringListBinder::Bind(const ICommunityContent* content) {
    const auto texts = content ? content->GetMetadata<List<std::string>>(propertyName) : List<std::string>();
    const int count = int(texts.size());
    m_onBindAny.Raise(count > 0);
    m_onBindFirst.Raise(count > 0 ? texts.front() : "");
    m_onBindCount.Raise(m_countKey.empty() ? std::to_string(count)
                                           : Language::GetTranslation(LanguageKey::FromData(m_countKey).With(count)));
}

void CommunityContentDetailsDisplay::OpenContent(Content content) {
    OnContentSelectedToOpen.Raise(content);
    Destroy(&GetObject());
}

template <class T> void ContentMetadataBinder::GenericBinder<T>::Describe(Type<GenericBinder>& t) {
    t.Name(kBinderName<T>).template Base<BasePropertyBinder>();
    t.Field("m_onBind", &GenericBinder::m_onBind);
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
    t.Field("m_countKey", &ContentMetadataBinder::StringListBinder::m_countKey);
    t.Field("m_onBindAny", &ContentMetadataBinder::StringListBinder::m_onBindAny);
    t.Field("m_onBindFirst", &ContentMetadataBinder::StringListBinder::m_onBindFirst);
    t.Field("m_onBindCount", &ContentMetadataBinder::StringListBinder::m_onBindCount);
}
void ContentMetadataBinder::Describe(Type<ContentMetadataBinder>& t) {
    t.Name("VYRGames.CommunityContent.ContentMetadataBinder"), DescribeBinding(t);
    t.Field("m_binder", &ContentMetadataBinder::m_binder);
}

void StarRatingDisplay::Describe(Type<StarRatingDisplay>& t) {
    t.Name("VYRGames.CommunityContent.StarRatingDisplay").Base<Behaviour>();
    t.Field("m_stars", &StarRatingDisplay::m_stars);
    t.Field("m_invokeValueChangeOnAwake", &StarRatingDisplay::m_invokeValueChangeOnAwake);
    t.Field("m_onRatingChanged", &StarRatingDisplay::m_onRatingChanged);
    t.Field("m_value", &StarRatingDisplay::m_value);
    t.Method("SetRating", &StarRatingDisplay::SetRating);
    t.Method("SetRatingVisualOnly", &StarRatingDisplay::SetRatingVisualOnly);
    t.Method("ResetRatingVisuals", &StarRatingDisplay::ResetRatingVisuals);
}

void CommunityContentDataBinder::Describe(Type<CommunityContentDataBinder>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentDataBinder"), DescribeBinding(t);
    t.Field("m_contentId", &CommunityContentDataBinder::m_contentId);
    t.Field("m_onBindContentId", &CommunityContentDataBinder::m_onBindContentId);
    t.Field("m_title", &CommunityContentDataBinder::m_title);
    t.Field("m_onBindTitle", &CommunityContentDataBinder::m_onBindTitle);
    t.Field("m_description", &CommunityContentDataBinder::m_description);
    t.Field("m_onBindDescription", &CommunityContentDataBinder::m_onBindDescription);
    t.Field("m_bottomLeftLabel", &CommunityContentDataBinder::m_bottomLeftLabel);
    t.Field("m_onBindBottomLeft", &CommunityContentDataBinder::m_onBindBottomLeft);
    t.Field("m_onBindBottomRight", &CommunityContentDataBinder::m_onBindBottomRight);
    t.Field("m_rating", &CommunityContentDataBinder::m_rating);
}

void CommunityContentDetailsDisplay::Describe(Type<CommunityContentDetailsDisplay>& t) {
    t.Name("VYRGames.CommunityContent.CommunityContentDetailsDisplay").Base<Behaviour>();
    t.Field("m_contentBinding", &CommunityContentDetailsDisplay::m_contentBinding);
    t.Method("SetContent", &CommunityContentDetailsDisplay::SetContent);
    t.Method("SelectToOpenContent", &CommunityContentDetailsDisplay::SelectToOpenContent);
    t.Method("OpenContent", &CommunityContentDetailsDisplay::OpenContent);
}

}  // namespace VYRGames::CommunityContent
