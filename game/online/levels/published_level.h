#pragma once

#include "engine/render/image.h"
#include "game/online/community/comments.h"
#include "game/online/community/content_base.h"
#include "game/online/levels/boards/seasons.h"
#include "game/online/levels/revision.h"

namespace game {
struct SceneEditData;

// A level of the community. What is played lies in the files of its revisions. Held by std::shared_ptr; a level that is
// fetched again is another object, which knows nothing of this one's history.
class PublishedLevel final : public CommunityLevelBase,
                             public IOwnerManageableContent,
                             public ICommentsSource,
                             public IPreviewImageSource {
public:
    struct ScriptCredit {
        std::string id, kind, name, ownerName;

        bool IsMod() const { return kind == "mod"; }
    };

    bool useForTemplateOrPlay = false;         // even its owner gets the published revision
    bool wantsToUseUnpublishedData = false;    // for previews and lists of revisions
    std::shared_ptr<Revision> activeRevision;  // the revision whose data was last fetched or saved

    // Only used by the next save.
    std::optional<engine::Image> thumbnailLocal, screenshotLocal;
    std::string revisionText;
    std::vector<engine::Parse::Data> scriptFiles;  // of the community's modes and mods that it uses
    bool publishPending = false;                   // the last save waits for a review
    // The id that a new level gives itself at its first save. If the answer to its upload is lost, the server recognises it
    // by this
    std::string ownId;
    // What the player's copy has come from. The account keeps each copy until a later one has gone on from it
    Lineage lineage;
    // If the last save failed because the account is full: the oldest drafts, which must go to make room
    struct DraftInTheWay {
        std::string note, level;
    };
    std::vector<DraftInTheWay> inTheWay;

    static engine::Task<Response<std::shared_ptr<PublishedLevel>>> GetById(std::string id, engine::Cancel = {});
    // null: there is none, or the call failed
    static engine::Task<std::shared_ptr<PublishedLevel>> GetByName(std::string name);
    static std::shared_ptr<PublishedLevel> CreateFromTemplate(const std::shared_ptr<PublishedLevel>&);

    std::shared_ptr<PublishedLevel> Clone() const;  // for the editor to work on; without its flags and scripts

    engine::Task<Response<>> FetchOwnerAsync();  // loads the owner if only their id is known

    bool IsPublished() const { return (*this)["IsPublished"].Bool(); }
    bool IsHidden() const { return (*this)["IsHidden"].Bool(); }
    bool IsFeatured() const { return (*this)["IsFeatured"].Bool(); }
    int HighestPlayCount() const { return (*this)["HighestPlayCount"].Int(); }
    // numbers of players, by the tag of the mode
    const engine::Parse::Map& GameModeData() const { return (*this)["GameModeData"].Map(); }
    std::vector<std::string> ScriptedModeNames() const { return Names("ScriptedModeNames"); }
    std::vector<std::string> ModNames() const { return Names("ModNames"); }
    std::vector<ScriptCredit> ScriptCredits() const;  // the authors of the scripts that come from the community
    int TemplateSetting() const { return (*this)["TemplateSetting"].Int(); }  // a value from LevelQuery
    bool NeedsNewerEditor() const { return (*this)["MaxLevelEditor"].Int() > kLevelEditorVersion; }

    bool SeasonalLeaderboard() const { return (*this)["SeasonalLeaderboard"].Bool(); }
    RolloverCadence LeaderboardRollover() const;
    std::optional<engine::DateTime> LeaderboardSeasonAnchorUtc() const;
    void ApplySavedSeason(const RolloverSettings&);  // takes over the settings that the server has now

    // Saving: pictures, then the parameters, to which a caller may add, then Save. A new level gets its id. Their code is in
    // game/levels/files/level_upload.cpp, since it needs the level itself.
    void SetThumbnail(const engine::Texture&);
    void SetScreenshot(const engine::Texture&);
    void ReleaseTextures();
    engine::Task<engine::Parse::Map> GenerateLevelSaveParameters(SceneEditData, bool publish,
                                                                 std::function<void(std::string_view)> progress = {});
    engine::Task<Response<>> Save(engine::Parse::Map parameters, std::function<void(float)> uploadProgress = {},
                                  engine::Cancel = {});

    // Lists of revisions are oldest first. The history is asked for again only for the latest, and when more of it is wanted
    // than before.
    engine::Task<Response<Revision::List>> GetRevisions(int count, CloudFuncOptions = {});
    engine::Task<Response<Revision::List>> GetPublishedRevisions(int count);
    engine::Task<Response<std::shared_ptr<Revision>>> GetLatestRevision();
    engine::Task<Response<std::shared_ptr<Revision>>> GetLatestPublishedRevision();

    // Loads the active revision. If there is none, it loads the latest one for an owner who edits the level, and the latest
    // published one for everybody else.
    engine::Task<Response<LevelData>> FetchLevelDataFromServerOrCache(bool publishedOnly);
    engine::Task<Response<LevelData>> FetchLevelDataFromRevision(std::string revisionId);  // loads an older revision
    engine::Task<Response<LevelData>> FetchLevelDataFromRevision(std::shared_ptr<Revision>);

    // The record takes what the server answers, not what was asked for.
    engine::Task<Response<bool>> SetHidden(bool, CloudFuncOptions, engine::Cancel);
    engine::Task<Response<bool>> ToggleFeaturedLevel(bool, CloudFuncOptions);
    engine::Task<Response<int>> SetFeaturedTemplate(bool, CloudFuncOptions);

    PublishedContentStateFlags PublishState() const override;
    engine::Task<Response<>> Delete(engine::Cancel) override;
    // A server that is put back to an older state has the level again
    static bool WasDeletedHere(const std::string& id);
    engine::Task<Response<>> SetHidden(bool hidden, engine::Cancel) override;

    engine::Task<Response<int>> GetCommentCount(CloudFuncOptions, engine::Cancel) override;
    engine::Task<Response<Comments>> GetComments(int count, int page, CloudFuncOptions, engine::Cancel) override;
    engine::Task<Response<ICommentQueryResult>> GetCommentsWithCount(int count, int page, CloudFuncOptions,
                                                                     engine::Cancel) override;

    // A published picture that is missing is replaced by the unpublished one.
    std::shared_ptr<IPreviewImageSource> GetImageSource(bool thumbnail, bool useUnpublishedImage);
    engine::Task<Response<Image>> GetImageAsync(engine::Cancel) override;  // gives the wide picture

    static void Describe(engine::Type<PublishedLevel>&);

private:
    std::vector<std::string> Names(const char* field) const;
    std::string Func_Delete() const override { return "DeleteLevel_v3"; }
    void AddToHistory(const std::shared_ptr<Revision>&);
    engine::Task<std::shared_ptr<Revision>> ChooseRevision(bool publishedOnly);
    template <class T> engine::Task<Response<T>> Moderate(const char* function, const char* key, bool value,
                                                          const char* field, CloudFuncOptions, engine::Cancel);

    std::optional<Revision::List> revisionHistory_;
    int revisionsAskedFor_ = 0;
};

}  // namespace game
