#pragma once

#include <vector>

#include "game/online/community/views/common.h"

// Show the values of one item. In a template, the event of its ContentBinding is wired to their CastAndBind.
namespace game {

class StarRatingDisplay final : public engine::Behaviour {
public:
    std::vector<engine::Ref<canvas::Image>> stars;  // the images of filled stars
    bool invokeValueChangeOnAwake = false;
    engine::WiredEvent<float> onRatingChanged;

    float Rating() const { return value_; }
    void SetRating(float);
    void SetRatingVisualOnly(float);  // previews a rating while the pointer is over a star
    void ResetRatingVisuals() { SetRatingVisualOnly(value_); }

    void OnAwake() override;
    static void Describe(engine::Type<StarRatingDisplay>&);

private:
    float value_ = 0;
};

class CommunityContentDataBinder final : public BaseContentDataBinder<Content> {
public:
    engine::Ref<Label> contentId, title, description, bottomLeftLabel;
    engine::WiredEvent<std::string> onBindContentId, onBindTitle, onBindDescription;
    engine::WiredEvent<std::string> onBindBottomLeft, onBindBottomRight;  // the owner's name and id
    engine::Ref<StarRatingDisplay> rating;                                // left as it is for what is not rated

    std::string contentTitle() const { return title ? title->text : ""; }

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
        engine::WiredEvent<T> onBind;

        void Bind(const ICommunityContent* content) override {
            onBind.Raise(content ? content->GetMetadata<T>(propertyName) : T{});
        }
        static void Describe(engine::Type<GenericBinder>&);
    };
    using BooleanBinder = GenericBinder<bool>;
    using Int32Binder = GenericBinder<int>;
    using SingleBinder = GenericBinder<float>;
    using DateTimeBinder = GenericBinder<engine::DateTime>;

    struct StringListBinder final : BasePropertyBinder {
        std::string countKey;  // of a text with the count as {0}; empty: the bare number
        engine::WiredEvent<bool> onBindAny;
        engine::WiredEvent<std::string> onBindFirst, onBindCount;

        void Bind(const ICommunityContent*) override;
        static void Describe(engine::Type<StringListBinder>&);
    };

    std::shared_ptr<BasePropertyBinder> binder;

    static void Describe(engine::Type<ContentMetadataBinder>&);

private:
    void BindData(const Content&) override;
};

// A panel with details of one item, which can be opened from there.
class CommunityContentDetailsDisplay final : public engine::Behaviour {
public:
    engine::Ref<ContentBinding> contentBinding;
    engine::Event<Content> onContentSelectedToOpen;

    void SetContent(Content content) { contentBinding->SetValue(std::move(content)); }
    void SelectToOpenContent() { OpenContent(contentBinding->Value()); }
    void OpenContent(Content);  // also closes the panel

    static void Describe(engine::Type<CommunityContentDetailsDisplay>&);
};

}  // namespace game
