#pragma once

#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/online/levels/published_level.h"

namespace game {
class GameModeBase;

using HeldLevel = std::shared_ptr<PublishedLevel>;

bool HasBackend();
LanguageKey BackendMissing();      // what players are told if there is none
bool RequireBackend();             // false: there is none, and the player has been told
engine::Task<bool> RequireUser();  // asks the player to sign in, if they have not

void ShowUploadFailure(const Response<>&, const LanguageKey& aborted, const LanguageKey& nameExists,
                       std::string_view details);
engine::Task<bool> Confirm(LanguageKey question, engine::Cancel);
// Asks before something is lost for good. A key that is pressed in haste cancels
engine::Task<bool> ConfirmLoss(LanguageKey question, engine::Cancel);
// What a player saves has been changed on another machine since it was opened on this one. A key that is pressed in haste keeps
// both.
enum class Clash { KeepBoth, Replace, Cancel };
engine::Task<Clash> AskAboutClash(LanguageKey question, engine::Cancel);

// What the screens of the store share. Each lies in "UI/store/" under its name, and goes with the game's mode.
class StoreDialog : public UXMLDialog {
public:
    void StepAsideFor(UXMLDialog& next);  // hides this dialog until the next one is closed

    void OnAwake() override;
    void OnLateUpdate() override;
    static void Describe(engine::Type<StoreDialog>&);

protected:
    virtual void Fill() = 0;  // called when the document has loaded

    // Finds an element by name. The document must have it.
    template <class T = doc::Element> T& Part(std::string_view name) const {
        const auto found = Root()->Find<T>(name);
        if (!found) throw engine::ArgumentError("The document has no " + std::string(name), "name");
        return *found;
    }
    void OnClick(std::string_view button, std::function<void()>);
    void Write(std::string_view name, const LanguageKey&) const;
    void WriteNote(const LanguageKey& text) const;  // into "note", above a list. Without a text, it takes no room
    // For texts by strangers: tags in them show as letters
    void WriteRaw(std::string_view name, std::string_view text) const;
    void ShowPart(std::string_view name, bool shown) const;

    // True: this dialog must not be used any more. Ask after each wait
    bool IsGone() const { return IsDestroyed() || IsClosing() || !IsWired(); }
    engine::Task<bool> SignIn();  // steps aside for the login menu

    std::string UxmlResourcePath() const override;
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element&) override;
    void OnWired() override;

private:
    std::weak_ptr<GameModeBase> mode_;
    std::optional<engine::Ref<UXMLDialog>> next_;
    std::weak_ptr<doc::Element> focusBeforeNext_;
};

}  // namespace game
