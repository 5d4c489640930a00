#include "game/qa/support/draft.h"

#include <algorithm>
#include <map>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/dialogs/dialog_util.h"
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
constexpr std::size_t kMostPictures = 10;

std::map<std::string, std::shared_ptr<SupportDraft>> drafts;

}  // namespace

std::shared_ptr<SupportDraft> SupportDraft::At(const std::string& key) {
    auto& draft = drafts[key];
    if (!draft) draft = std::make_shared<SupportDraft>(key);
    return draft;
}

void SupportDraft::EndAll() { drafts.clear(); }

// The program may end before it can write.
static Task<> SaveSoon() {
    co_await RealSeconds(1);
    Preferences::Save();
}

// ---- What is kept

SupportDraft::SupportDraft(std::string_view key) : key_("support_draft " + std::string(key)) {
    const Json::Map kept = Json::ParseObject(Preferences::Text(key_, "{}"));
    now_.text = kept.GetString("text");
    if (const Json::List* const urls = kept["pictures"].AsList())
        for (const Json& url : *urls)
            if (const std::string* text = url.AsText()) now_.pictures.push_back(*text);
}

void SupportDraft::Keep() {
    saving_ = SaveSoon();
    const auto [text, pictures] = All();
    if (text.empty() && pictures.empty()) return Preferences::Delete(key_);
    const Json::Map kept{{"text", text}, {"pictures", Json::List(pictures.begin(), pictures.end())}};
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
    const Ref<Texture> picked = co_await GalleryImageLoader::Pick({"qa_attach_image", "Attach image"});
    if (!picked) co_return;
    const Image picture = ScaledToFit(picked->Pixels(), kLongestSide);
    Destroy(picked.Get());
    Form form;
    form.File("file", "picture.jpg", "image/jpeg", WriteJpeg(picture, kJpegQuality));
    const auto result = co_await SnagwireHttp::Post(uploads, form, kLimit);
    const std::string url = Json::ParseObject(result.ok ? result.body : "{}").GetString("url");
    if (url.empty()) {
        Log::Warning("[Snagwire.FeedbackBoard] upload failed: code=" + std::to_string(result.code));
        DialogUtil::ShowInfoDialog(LanguageKey("qa_upload_failed", "Upload failed ({0}).").With(result.code));
        co_return;
    }
    const auto kept = KeepSupportPicture(url, picture);
    now_.pictures.push_back(url);
    stale_ = true;
    Keep();
    Update();
}

Json::List SupportDraft::Media() const {
    Json::List media;
    for (const std::string& url : now_.pictures)
        media.push_back(Json::Map{{"type", "image"}, {"url", url}, {"mime", "image/jpeg"}});
    return media;
}

void SupportDraft::ShowPictures(doc::Element& strip) {
    strip_ = strip.weak_from_this();
    stale_ = true;
    Update();
}

void SupportDraft::Update() {
    const auto strip = strip_.lock();
    if (!strip || !std::exchange(stale_, false)) return;
    const std::vector<doc::Ptr<doc::Element>> before(strip->Children().begin(),
                                                     strip->Children().end());  // for their pictures
    strip->Clear();
    strip->Class("hidden", now_.pictures.empty());
    for (const std::string& url : now_.pictures) {
        const auto tile = strip->AddNew();
        tile->Class("attached");
        const auto image = tile->AddNew<doc::Image>();
        image->Class("attached-picture");
        ShowSupportPicture(*image, url);
        const auto remove = tile->AddNew<doc::Button>("×");
        remove->SetName("remove-picture");
        remove->clicked
            .Add([this, url] {
                std::erase(now_.pictures, url);
                stale_ = true;
                Keep();
            })
            .Forget();
    }
}

}  // namespace game
