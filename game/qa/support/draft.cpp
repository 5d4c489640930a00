#include "game/qa/support/draft.h"

#include <algorithm>
#include <map>

#include "engine/assets/files.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/small_letters.h"
#include "game/framework/util/trim.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/support/pictures.h"
#include "game/screens/designer/references/gallery.h"
#include "game/screens/designer/references/picture_edits.h"

using namespace engine;

namespace game {
namespace {

constexpr double kLimit = 30;  // seconds for a picture
constexpr int kLongestSide = 1280, kJpegQuality = 85;
constexpr std::size_t kLargest = 5 << 20;  // bytes
constexpr std::size_t kMostPictures = 10;

std::map<std::string, std::shared_ptr<SupportDraft>> drafts;

}  // namespace

std::shared_ptr<SupportDraft> SupportDraft::At(const std::string& key) {
    auto& draft = drafts[key];
    if (!draft) draft = std::make_shared<SupportDraft>(key);
    return draft;
}

void SupportDraft::EndAll() { drafts.clear(); }

// Writes the preferences a second later, since the program may end without doing that.
static Task<> SaveSoon() {
    co_await RealSeconds(1);
    Preferences::Save();
}

// ---- What is kept

SupportDraft::SupportDraft(std::string_view key) : key_("support_draft " + std::string(key)) {
    const Json::Map kept = Json::ParseObject(Preferences::Text(key_, "{}"));
    now_.text = kept.GetString("text");
    if (const Json::List* const urls = kept["pictures"].AsList())  // the form that older games kept, which had no films
        for (const Json& url : *urls)
            if (const std::string* text = url.AsText()) now_.pictures.push_back({*text});
    std::ranges::move(SupportMedia::ReadAll(kept["media"]), std::back_inserter(now_.pictures));
}

void SupportDraft::Keep() {
    saving_ = SaveSoon();
    const auto [text, pictures] = All();
    if (text.empty() && pictures.empty()) return Preferences::Delete(key_);
    const Json::Map kept{{"text", text}, {"media", SupportMedia::Write(pictures)}};
    Preferences::Set(key_, Json(kept).Serialize());
}

SupportDraft::Content SupportDraft::All() const {
    Content all = sent_;
    if (!Trim(all.text).empty() && !Trim(now_.text).empty()) all.text += "\n\n";
    all.text += now_.text;
    all.pictures.insert(all.pictures.end(), now_.pictures.begin(), now_.pictures.end());
    return all;
}

bool SupportDraft::Empty() const { return Trim(now_.text).empty() && now_.pictures.empty(); }

void SupportDraft::SetText(std::string text) {
    now_.text = std::move(text);
    Keep();
}

void SupportDraft::Append(const std::string& text) {
    if (Trim(text).empty()) return;
    SetText(Trim(now_.text).empty() ? text : now_.text + "\n\n" + text);
}

void SupportDraft::Clear() {
    now_ = {};
    stale_ = true;
    Keep();
    Preferences::Save();
}

void SupportDraft::BeginSending() {
    sent_ = std::exchange(now_, {});
    stale_ = true;
}

void SupportDraft::EndSending(bool taken) {
    if (!taken) now_ = All();
    sent_ = {};
    stale_ = true;
    Keep();
    Preferences::Save();
}

// ---- Pictures

void SupportDraft::AddPicture() {
    if (adding_.Done() && now_.pictures.size() < kMostPictures) adding_ = Add();
}

Task<> SupportDraft::Add() {
    const Path file = co_await GalleryImageLoader::PickFile({"qa_attach_image", "Attach image"}, {"mp4"});
    if (file.empty()) co_return;
    Form form;
    std::optional<Image> picture;
    const bool isFilm = InSmallLetters(file.extension().string()) == ".mp4";
    if (isFilm) {
        const std::optional<Bytes> film = Files::Read(file);
        if (!film) co_return Log::Warning("[Snagwire.FeedbackBoard] Read picked file failed: " + file.string());
        if (film->size() > kLargest)
            co_return DialogUtil::ShowInfoDialog({"qa_too_large", "Image is over 5MB — pick a smaller one."});
        form.File("file", "film.mp4", "video/mp4", *film);
    } else {
        const Ref<Texture> picked = GalleryImageLoader::Load(file);
        if (!picked) co_return;
        picture = ScaledToFit(picked->Pixels(), kLongestSide);
        Destroy(picked.Get());
        form.File("file", "picture.jpg", "image/jpeg", WriteJpeg(*picture, kJpegQuality));
    }
    const auto result = co_await SnagwireHttp::Post(uploads, form, kLimit);
    const std::string url = Json::ParseObject(result.ok ? result.body : "{}").GetString("url");
    if (url.empty()) {
        Log::Warning("[Snagwire.FeedbackBoard] upload failed: code=" + std::to_string(result.code));
        DialogUtil::ShowInfoDialog(LanguageKey("qa_upload_failed", "Upload failed ({0}).").With(result.code));
        co_return;
    }
    const auto kept = picture ? KeepSupportPicture(url, *picture) : nullptr;
    now_.pictures.push_back({url, isFilm, picture ? picture->width : 0, picture ? picture->height : 0});
    stale_ = true;
    Keep();
    Update();
}

Json::List SupportDraft::Media() const { return SupportMedia::Write(now_.pictures); }

void SupportDraft::ShowPictures(doc::Element& strip) {
    strip_ = strip.weak_from_this();
    stale_ = true;
    Update();
}

void SupportDraft::Update() {
    const auto strip = strip_.lock();
    if (!strip || !std::exchange(stale_, false)) return;
    // Keeps the old elements' pictures loaded until the new ones use them.
    const std::vector<doc::Ptr<doc::Element>> before(strip->Children().begin(), strip->Children().end());
    strip->Clear();
    strip->Class("hidden", now_.pictures.empty());
    for (const SupportMedia& media : now_.pictures) {
        const auto tile = strip->AddNew();
        tile->Class("attached");
        if (media.isFilm) {
            tile->AddNew<doc::Label>("▶")->Class("attached-film");
        } else {
            const auto image = tile->AddNew<doc::Image>();
            image->Class("attached-picture");
            ShowSupportPicture(*image, media.url);
        }
        const auto remove = tile->AddNew<doc::Button>("×");
        remove->SetName("remove-picture");
        remove->clicked
            .Add([this, media] {
                std::erase(now_.pictures, media);
                stale_ = true;
                Keep();
            })
            .Forget();
    }
}

}  // namespace game
