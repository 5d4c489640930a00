#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/core/cancel.h"
#include "engine/core/date_time.h"
#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/framework/core/online_chat.h"
#include "game/screens/settings/option_list.h"

namespace game {

// The tab in which a parent decides, behind a password, whether there is online chat. It begins at the gate each time.
class UIOptionParental final : public UIOptionTab {
public:
    static constexpr const char *PARENT_PASSWORD_KEY = OnlineChat::kPasswordKey, *ONLINE_CHAT_KEY = OnlineChat::kKey;

    // Only a salted digest of the password is kept. One that an older version kept as it was typed is replaced at its first use.
    static bool OnCheckPassword();  // whether a password is set
    static void SetParentPassword(std::string_view);
    static bool OnValidatePassword(std::string_view);
    static std::string ResetCode(engine::DateTime = engine::DateTime::Now());  // four digits, which change each month

    static bool OnlineChatEnabled() { return OnlineChat::IsAllowed(); }
    static void OnOnlineChatToggle(bool allowed);
    static inline constinit engine::Event<bool> onlineChatSwitched;  // raised with whether online chat is allowed now
    // Switches the chat's object on while chat is allowed, and off otherwise
    static void BindChat(engine::Component& chat, bool bind);

    // The people with whom the player may play scripted modes although online chat is off. The list is emptied when online
    // chat is switched on or off.
    struct Friends {
        std::string code;  // the code of their matches
        std::string host;  // the host's account, or the match if there is none, since others could use the same code
    };
    static bool AreIn(const Friends&);
    static engine::Task<bool> AskToLetIn(Friends, engine::Cancel);  // asks a parent; false: the friends aren't allowed

    void Fill(OptionList&) override;

private:
    // Outlives the tab, which may be gone when a dialog answers.
    struct Gate {
        bool open = false;
        OptionList* list = nullptr;

        static void Set(const std::weak_ptr<Gate>&, bool open);
    };

    void OnModifyParentalControls() const;
    void CreateParentPassword() const;
    void OnResetPassword() const;

    std::shared_ptr<Gate> gate_ = std::make_shared<Gate>();
};

}  // namespace game
