#pragma once

#include "engine/net/parse/record.h"
#include "game/framework/util/lineage.h"
#include "game/online/backend/files.h"

namespace game {

inline constexpr int kLevelEditorVersion = 7;  // the newest format of level data that this game reads

enum class LevelDataFormat { Json, Binary };

struct LevelData {
    IFileReader reader = IFileReader();  // the first entry is the level
    LevelDataFormat format = LevelDataFormat::Json;
};

// One saved state of a level. Only the server writes it.
class Revision final : public engine::Parse::Record {
public:
    using List = engine::List<std::shared_ptr<Revision>>;

    int day() const { return (*this)["day"].Int(); }
    int timeslot() const { return (*this)["timeslot"].Int(); }
    int revisionNumber() const { return (*this)["revisionNumber"].Int(); }
    bool isPublished() const { return (*this)["isPublished"].Bool(); }
    const std::string& revisionText() const { return (*this)["revisionText"].Text(); }
    std::string GetAuthorName() const;
    // What it has come from. In lists, only its own state is known.
    Lineage States() const;
    static std::string OlderState(int revisionNumber);  // of revisions from older versions of the game, which named none

    engine::Task<Response<LevelData>> ReadData() const;  // downloads it, unless it is in the file cache

    // Newest first.
    static engine::Task<Response<List>> GetAllByLevel(std::string levelId, bool publishedOnly, int count,
                                                      CloudFuncOptions = {}, engine::Cancel = {});
    static engine::Task<Response<List>> GetById(std::string levelId, std::string revisionId,
                                                engine::Cancel);  // the list has one revision, or none
    static engine::Task<Response<std::shared_ptr<Revision>>> GetLastPublishedByLevel(std::string levelId,
                                                                                     CloudFuncOptions = {});
};

}  // namespace game
