#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/task.h"
#include "game/framework/io/json.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/qa/support/pictures.h"

namespace game {

// A message that the player has written but not sent, with its pictures. It is stored on disk, so nothing gets lost before
// the service has accepted it, even if the screen is closed or the game ends.
class SupportDraft : public std::enable_shared_from_this<SupportDraft> {
public:
    static std::shared_ptr<SupportDraft> At(const std::string& key);  // returns the same draft for the same key
    static void EndAll();                                             // called when the game ends
    explicit SupportDraft(std::string_view key);                      // reads what was left under this name
    std::string uploads = "/api/feedback/attachments";                // the address that pictures are sent to
    SupportDraft(const SupportDraft&) = delete;

    const std::string& Text() const { return now_.text; }
    void SetText(std::string);
    void Append(const std::string&);  // adds the text as a new paragraph
    bool Empty() const;
    void Clear();

    // While all that is here is sent, the player can write on. If it wasn't taken, it stands here again, before the rest.
    void BeginSending();
    void EndSending(bool taken);

    void AddPicture();  // the player chooses one, or a film, and it is uploaded
    bool Uploading() const { return !adding_.Done(); }
    Json::List Media() const;  // in the form that the service expects

    // Small pictures with a cross to take each away. Filled anew by Update, when something has changed.
    void ShowPictures(doc::Element& strip);
    void Update();

private:
    engine::Task<> Add();
    void Keep();

    struct Content {
        std::string text;
        std::vector<SupportMedia> pictures;
    };
    Content All() const;

    std::string key_;
    Content sent_, now_;
    engine::Task<> adding_, saving_;
    std::weak_ptr<doc::Element> strip_;
    bool stale_ = false;
};

}  // namespace game
