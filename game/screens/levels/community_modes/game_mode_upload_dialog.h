#pragma once

#include "game/online/levels/community_game_mode.h"
#include "game/screens/levels/publish_words.h"
#include "game/screens/levels/store_dialog.h"
#include "game/scripting/host/script_entry.h"

namespace game {

// A level's game mode or mod goes to all players, or replaces what its author has uploaded before.
class GameModeUploadDialog final : public StoreDialog {
public:
    struct Script {
        std::string id;                   // in its level
        std::string name, source, scope;  // only mods have a scope
        TextMap files;
        ScriptProperties settings;
        std::optional<std::string> uploadedId;  // id of the record that the script came from
        int uploadedVersion = 0;                // the version of that record that the script is based on
        std::string edition;                    // the same, unless an older version of the game has noted it
        std::string ownId;                      // for its first upload, see CommunityGameMode::Upload
        int aiTrucks = 0;
        bool isMod = false;
    };
    using Uploaded = std::function<void(CommunityGameMode::Saved, std::string name)>;

    static GameModeUploadDialog& Open(Script, Uploaded);

    void OnApplicationQuit() override { KeepWords(); }
    static void Describe(engine::Type<GameModeUploadDialog>&);

private:
    void Fill() override;
    bool ConfirmClose() override;
    void OnUnwire() override;
    int PanelSortingOrder() const override { return 32100; }

    void ShowWords(PublishWords own);  // with what the player has written earlier
    PublishWords Words() const;
    void KeepWords();
    void SetPublic(bool);
    engine::Task<> LoadEarlierAsync();
    void ShowEarlier();
    bool HasGoneOnFromEarlier() const;
    engine::Task<bool> MayReplaceEarlier();
    engine::Task<> UploadAsync();
    void ShowStatus(const LanguageKey&, bool isError);

    Script script_;
    Uploaded onUploaded_;
    PublishWords words_;  // as they were last shown or kept
    bool isUploaded_ = false;
    std::shared_ptr<CommunityGameMode> earlier_;  // the record to replace; null: a new one is made
    std::string givenUp_;                         // the edition that the player has agreed to replace
    bool public_ = true;
    engine::CancelSource calls_;
};

}  // namespace game
