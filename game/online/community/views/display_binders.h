#pragma once

#include <vector>

#include "game/online/community/views/common.h"

// Show the values of one item. In a template, the event of its ContentBinding is wired to their CastAndBind.
namespace VYRGames::CommunityContent {

class StarRatingDisplay final : public engine::Behaviour {
public:
    std::vector<engine::Ref<canvas::Image>> m_stars;  // filled ones
    bool m_invokeValueChangeOnAwake = false;
    engine::WiredEvent<float> m_onRatingChanged;

    float Rating() const { return m_value; }
    void SetRating(float);
    void SetRatingVisualOnly(float);  // while the pointer is over a star
    void ResetRatingVisuals() { SetRatingVisualOnly(m_value); }

    void OnAwake() override;
    static void Describe(engine::Type<StarRatingDisplay>&);

private:
    float m_value = 0;
};

class CommunityContentDataBinder final : public BaseContentDataBinder<Content> {
public:
    engine::Ref<Label> m_contentId, m_title, m_description, m_bottomLeftLabel;
    engine::WiredEvent<std::string> m_onBindContentId, m_onBindTitle, m_onBindDescription;
    engine::WiredEvent<std::string> m_onBindBottomLeft, m_onBindBottomRight;  // the owner's name, and his id
    engine::Ref<StarRatingDisplay> m_rating;                                  // left as it is for what is not rated

    std::string contentTitle() const { return m_title ? m_title->text : ""; }

    static void Describe(engine::Type<CommunityContentDataBinder>&);

private:
    void BindData(const Content&) override;
};

// Hands one value of the metadata to an event.
class ContentMetadataBinder final : public BaseContentDataBinder<Content> {
public:
    struct BasePropertyBinder : std::enable_shared_from_this<BasePropertyBinder> {
        std::string propertyName;

        virtual ~BasePropertyBinder() = default;
        virtual void Bind(const ICommunityContent*) = 0;
        static void Describe(engine::Type<BasePropertyBinder>&);
    };
    template <class T> struct GenericBinder final : BasePropertyBinder {
        engine::WiredEvent<T> m_onBind;

        void Bind(const ICommunityContent* content) override {
            m_onBind.Raise(content ? content->GetMetadata<T>(propertyName) : T{});
        }
        static void Describe(engine::Type<GenericBinder>&);
    };
    using BooleanBinder = GenericBinder<bool>;
    using Int32Binder = GenericBinder<int>;
    using SingleBinder = GenericBinder<float>;
    using DateTimeBinder = GenericBinder<engine::DateTime>;

    struct StringListBinder final : BasePropertyBinder {
        std::string m_countKey;  // of a text with the count as {0}; empty: the bare number
        engine::WiredEvent<bool> m_onBindAny;
        engine::WiredEvent<std::string> m_onBindFirst, m_onBindCount;

        void Bind(const ICommunityContent*) override;
        static void Describe(engine::Type<StringListBinder>&);
    };

    std::shared_ptr<BasePropertyBinder> m_binder;

    static void Describe(engine::Type<ContentMetadataBinder>&);

private:
    void BindData(const Content&) override;
};

// A panel about one item, from which it can be opened.
class CommunityContentDetailsDisplay final : public engine::Behaviour {
public:
    engine::Ref<ContentBinding> m_contentBinding;
    engine::Event<Content> OnContentSelectedToOpen;

    void SetContent(Content content) { m_contentBinding->SetValue(std::move(content)); }
    void SelectToOpenContent() { OpenContent(m_contentBinding->Value()); }
    void OpenContent(Content);  // and the panel goes

    static void Describe(engine::Type<CommunityContentDetailsDisplay>&);
};

}  // namespace VYRGames::CommunityContent
