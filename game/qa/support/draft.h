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

// What a player has written and not sent, with its pictures. It outlives the screens, and the game's end: nothing that somebody
// typed gets lost before the service has taken it.
class SupportDraft : public std::enable_shared_from_this<SupportDraft> {
public:
    static std::shared_ptr<SupportDraft> At(const std::string& key);  // always the same one
    static void EndAll();                                             // with the game
    explicit SupportDraft(std::string_view key);                      // reads what was left under this name
    std::string uploads = "/api/feedback/attachments";                // where its pictures go
    SupportDraft(const SupportDraft&) = delete;

    const std::string& Text() const { return now_.text; }
    void SetText(std::string);
    void Append(const std::string&);  // as a paragraph of its own
    bool Empty() const;
    void Clear();

    // While all that is here is sent, the player can write on. If it wasn't taken, it stands here again, before the rest.
    void BeginSending();
    void EndSending(bool taken);

    void AddPicture();  // the player chooses one, or a film, and it is uploaded
    bool Uploading() const { return !adding_.Done(); }
    Json::List Media() const;  // as the service takes them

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
