#pragma once

#include "game/screens/levels/level_views.h"
#include "game/screens/levels/publish_words.h"

namespace game {

// Names and describes the level that is being edited, and saves it to the store or publishes it there.
// Source files: parse_save_menu.cpp (the form), parse_save_upload.cpp (what its two buttons do).
class ParseSaveMenu final : public StoreDialog {
public:
    // Only for signed-in players. The caller decides which game modes the level offers.
    static ParseSaveMenu& Create(HeldLevel, std::function<void()> onSaved,
                                 std::function<void(std::string revisionId)> onRevert);

    std::function<engine::Task<>()> beforeUpload;  // saves the level on this machine, under the name that was typed

    void OnApplicationQuit() override { KeepWords(); }

    static void Describe(engine::Type<ParseSaveMenu>&);

private:
    static constexpr std::string_view kOriginalTemplate = "TEMPLATE";  // a value of INTERNAL_USE

    void Fill() override;
    void OnShow() override;
    bool ConfirmClose() override;
    PublishWords Words() const;
    void KeepWords() const;
    void LoadAndShowScreenshot();
    engine::Task<> LoadAndShowRevisionHistory(int count);
    void ManageRevisions();
    void FillTemplateChoice();
    int ChosenTemplateSetting() const;
    bool IsToBeOriginal() const;  // whether it becomes one of the game's own templates, which only administrators may choose
    void UpdateButtons();
    void FillSeasonChoice();
    void ShowStoredSeason();
    std::optional<RolloverCadence> SelectedSeasonCadence() const;
    void OnLeaderboardSeasonToggled();
    const std::string& Typed(std::string_view field) const;

    // The note of a first version if the player gives none: nothing is new yet.
    static inline const LanguageKey kFirstVersion{"lvl_first_version", "First version"};

    void SaveOrPublish(bool publish);
    engine::Task<> Save(bool toPublish);
    engine::Task<bool> Upload(bool toPublish);
    engine::Task<bool> MayDropDrafts();
    engine::Task<> ApplyLeaderboardSeasons();

    HeldLevel draftLevel_;
    std::function<void()> onSaved_;
    std::function<void(std::string)> onRevert_;
    RolloverSettings season_;
    PublishWords words_;  // those with which the form opened
    bool seasonWasClassic_ = false, hasRevisions_ = false, saving_ = false, isSaved_ = false;
    // In the order of the dropdown; nullopt means one board for all time
    std::vector<std::optional<RolloverCadence>> seasonChoices_;
    ShownPicture picture_;
};

}  // namespace game
