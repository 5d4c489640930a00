#include "game/screens/settings/parental_lock.h"

#include <fmt/format.h>

#include <vector>

#include "engine/assets/hash.h"
#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/scene/scene_object.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/popup_dialog.h"

using namespace engine;

namespace game {

// ---- The password

bool UIOptionParental::OnCheckPassword() { return !Preferences::Text(PARENT_PASSWORD_KEY).empty(); }

void UIOptionParental::SetParentPassword(std::string_view password) {
    Preferences::Set(PARENT_PASSWORD_KEY, PasswordDigest::Of(password));
}

bool UIOptionParental::OnValidatePassword(std::string_view entry) {
    const std::string stored = Preferences::Text(PARENT_PASSWORD_KEY);
    if (PasswordDigest::Is(stored)) return PasswordDigest::Matches(stored, entry);
    if (stored.empty() || stored != entry) return false;
    SetParentPassword(entry);
    return true;
}

// Support staff work it out in the same way.
std::string UIOptionParental::ResetCode(DateTime moment) {
    const DateTime::Calendar day = moment.Utc().Fields();
    return fmt::format("{:04}", (day.year * 12 + day.month) * 7919 % 10000);
}

// ---- What the password guards

static std::vector<Ref<Component>> chatObjects;
static constexpr const char* kFriends = "parental_friends";  // "QGC7X:aBcDeFgHiJ " for each

void UIOptionParental::OnOnlineChatToggle(bool allowed) {
    Preferences::Set(ONLINE_CHAT_KEY, int(allowed));
    Preferences::Delete(kFriends);
    for (const Ref<Component>& chat : std::vector(chatObjects))
        if (chat) chat->GetObject().SetActive(allowed);
    onlineChatSwitched.Raise(allowed);
}

void UIOptionParental::BindChat(Component& chat, bool bind) {
    std::erase_if(chatObjects, [&](const Ref<Component>& known) { return !known || known.Get() == &chat; });
    if (!bind) return;
    chatObjects.push_back(&chat);
    chat.GetObject().SetActive(OnlineChatEnabled());
}

// ---- The gate

static LanguageKey Key(std::string_view english) { return LanguageKey::FromData(english); }

static void AskFor(std::string_view instruction, std::string_view action, std::function<void(std::string)> entered) {
    auto question = TextInputDialogBuilder::Create([](const std::string& text) { return !text.empty(); }, Key(instruction));
    question.Input().password = true;
    question.WithEnterKey(Key(action)).WithEnterCallback(std::move(entered)).Build();
}

static void Tell(std::string_view header, std::string_view message) {
    PopupDialog::Show({.title = Key(header),
                       .message = Key(message),
                       .buttons = {{.label = Key("OK"), .primary = true}},
                       .backButton = 0});
}

static std::string AsKept(const UIOptionParental::Friends& friends) { return friends.code + ':' + friends.host + ' '; }

bool UIOptionParental::AreIn(const Friends& friends) {
    return !friends.code.empty() && Preferences::Text(kFriends).contains(AsKept(friends));
}

// Gives what was entered. Empty: the question went without an answer.
static Promise<std::string> AskParent(LanguageKey question, LanguageKey yes, Cancel cancel) {
    const Promise<std::string> answer;
    auto dialog = TextInputDialogBuilder::Create([](const std::string& text) { return !text.empty(); }, std::move(question));
    dialog.Input().password = true;
    dialog.WithPlaceholderText(Key("Enter Parent Password"))
        .WithEnterKey(yes)
        .WithEnterCallback([=](const std::string& entry) { answer.TrySet(entry); })
        .WithDialogCloseCallback([=] { answer.TrySet(""); })
        .Build(std::move(cancel));
    return answer;
}

Task<bool> UIOptionParental::AskToLetIn(Friends friends, Cancel cancel) {
    const LanguageKey question("parental_let_in",
                               "Online chat is off here, and this match can show words. A parent can let in the friends who "
                               "meet by the code {0}.");
    const bool isIn = OnValidatePassword(
        co_await AskParent(question.With(friends.code), {"parental_let_in_button", "LET THEM IN"}, cancel));
    if (isIn) Preferences::Set(kFriends, Preferences::Text(kFriends) + AsKept(friends));
    co_return isIn || cancel.Requested();
}

static Task<bool> AskToPublish() {
    const std::string entry = co_await AskParent(
        {"parental_publish",
         "Online chat is off here, and everybody could read the names and words in this. A parent can let it out."},
        {"parental_publish_button", "LET IT OUT"}, {});
    const bool goesOut = UIOptionParental::OnValidatePassword(entry);
    if (!goesOut && !entry.empty()) Tell("Failed!", "Incorrect password.");
    co_return goesOut;
}
static const StartupHook hook{Startup::Earliest, [] { OnlineChat::askParent = &AskToPublish; }};

void UIOptionParental::Fill(OptionList& list) {
    gate_->list = &list;
    list.AddButton("MODIFY PARENTAL CONTROLS", [this] { OnModifyParentalControls(); });
    list.ShowLastWhile([this] { return !gate_->open; });
    list.AddButton("RESET PASSWORD", [this] { OnResetPassword(); });
    list.ShowLastWhile([this] { return !gate_->open && Preferences::Has(PARENT_PASSWORD_KEY); });
    list.AddLine({"Parents can switch online chat off here. A password keeps it so."});
    list.ShowLastWhile([this] { return !gate_->open; });
    list.AddToggle("ONLINE CHAT", &OnlineChatEnabled, &OnOnlineChatToggle);
    list.ShowLastWhile([this] { return gate_->open; });
    for (const char* line :
         {"Without it, messages, reviews and announcements are off.",
          "With others around, signs and painted trucks stay blank,", "and the game gives players names of its own.",
          "What is published can still be read, as names of levels.", "What the player publishes needs your password.",
          "Players' own modes then open only in private matches,", "with friends whose code you let in by your password."}) {
        list.AddLine({line});
        list.ShowLastWhile([this] { return gate_->open; });
    }
}

void UIOptionParental::Gate::Set(const std::weak_ptr<Gate>& known, bool open) {
    const auto gate = known.lock();
    if (!gate) return;
    gate->open = open;
    gate->list->Refresh();
}

void UIOptionParental::OnModifyParentalControls() const {
    if (!OnCheckPassword()) return CreateParentPassword();
    AskFor("Enter Parent Password", "Enter", [known = std::weak_ptr(gate_)](const std::string& entry) {
        if (OnValidatePassword(entry)) Gate::Set(known, true);
        else Tell("Failed!", "Incorrect password.");
    });
}

void UIOptionParental::CreateParentPassword() const {
    AskFor("Create Parent Password", "Create", [known = std::weak_ptr(gate_)](const std::string& first) {
        AskFor("Confirm Parent Password", "Confirm", [known, first](const std::string& second) {
            if (first != second) return Tell("Failed!", "Password mismatch.");
            SetParentPassword(first);
            Gate::Set(known, true);
            Tell("Success!", "Password set successfully.");
        });
    });
}

void UIOptionParental::OnResetPassword() const {
    AskFor("Enter Reset Code", "Enter", [known = std::weak_ptr(gate_)](const std::string& entry) {
        if (entry != ResetCode()) return Tell("Failed!", "Incorrect code.");
        Preferences::Delete(PARENT_PASSWORD_KEY);
        Gate::Set(known, false);
        Tell("Success!", "You may now change your password.");
    });
}

}  // namespace game
