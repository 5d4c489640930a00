#include "game/screens/designer/textures/texture_history_item.h"

#include "engine/ui/doc/controls.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/online/generation/texture_client.h"
#include "game/online/levels/file_images.h"
#include "game/screens/designer/prompts.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

struct TextureIcon final : IPreviewImageSource {
    explicit TextureIcon(TextureHistoryItem::Event made) : event(std::move(made)) {}
    TextureHistoryItem::Event event;

    Task<Response<Image>> GetImageAsync(Cancel cancel) override {
        return event->iconFile().url.empty() ? Whole(event)
                                             : ParseFileImageSourceUtil::GetImageAsync(
                                                   event->iconFile(), CloudFuncOptions::UseLocalCache, std::move(cancel));
    }
    static Task<Response<Image>> Whole(TextureHistoryItem::Event event) {
        co_return co_await AITextureClient::LoadTexture(std::move(event));
    }
};

}  // namespace

std::string AgeText(DateTime created, DateTime now) {
    const double minutes = now.SecondsSince(created) / 60;
    if (minutes >= 7 * 24 * 60)
        return FormatDate(created.Local(), Language::GetTranslation({"texture_date", "MMM d, yyyy"}),
                          Language::GetDateTimeFormatInfo());
    const LanguageKey text = minutes < 1      ? LanguageKey("Just now", "Just now")
                             : minutes < 60   ? LanguageKey("{0}m ago", "{0}m ago").With(int(minutes))
                             : minutes < 1440 ? LanguageKey("{0}h ago", "{0}h ago").With(int(minutes / 60))
                                              : LanguageKey("{0}d ago", "{0}d ago").With(int(minutes / 1440));
    return Language::GetTranslation(text);
}

TextureHistoryItem::TextureHistoryItem(doc::Element& list, Event event, std::function<void(Event)> onSelected)
    : textureEvent_(std::move(event)), row_(list.AddNew<doc::Button>()) {
    constexpr std::size_t kShownPrompt = 40;
    row_->SetClasses("ui-button entry row");
    const auto icon = row_->AddNew<doc::Image>();
    icon->Class("texture-icon");
    icon_.Show(*icon, std::make_shared<TextureIcon>(textureEvent_));
    doc::Element& words = AddBox(*row_, "grow");
    AddLabel(words, TruncatePrompt(textureEvent_->userPrompt(), kShownPrompt), "line");
    doc::Element& below = AddBox(words, "row");
    AddLabel(below, Language::GetTranslation(LanguageKey("texture_tag_" + textureEvent_->tag(), textureEvent_->tag())),
             "small muted grow");
    if (const auto created = textureEvent_->Created()) AddLabel(below, AgeText(*created, DateTime::Now()), "small muted");
    row_->clicked
        .Add([event = textureEvent_, onSelected = std::move(onSelected)] {
            SoundManager::Play("TAP");
            onSelected(event);
        })
        .Forget();
}

TextureHistoryItem::~TextureHistoryItem() { row_->Remove(); }

void TextureHistoryItem::SetSelected(bool selected) { row_->Class("chosen", selected); }

}  // namespace game
