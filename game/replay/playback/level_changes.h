#pragma once

#include <vector>

#include "game/replay/recording/replay_recording.h"

namespace game {

// How the loaded level differs from the one that a recording was made on. What has been added since is hidden, for the
// trucks would drive through it.
class LevelChanges {
public:
    explicit LevelChanges(const ReplayRecording& bound);

    int Added() const { return int(levelAdded_.size()); }
    int Removed() const { return removed_; }
    bool AddedShown() const { return shown_; }
    void ShowAdded(bool);

private:
    void FindUnrecordedLevelObjects();
    void KeepWhatIsDriven(const ReplayRecording&);

    std::vector<engine::Ref<engine::SceneObject>> levelAdded_;
    int removed_ = 0;
    bool shown_ = false;
};

}  // namespace game
