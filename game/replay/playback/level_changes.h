#pragma once

#include <vector>

#include "game/replay/recording/replay_recording.h"

namespace game {

// How the loaded level differs from the one that a recording was made on. What has been added since is hidden, for the
// trucks would drive through it.
class LevelChanges {
public:
    explicit LevelChanges(const ReplayRecording& bound);

    int Added() const { return int(_levelAdded.size()); }
    int Removed() const { return _removed; }
    bool AddedShown() const { return _shown; }
    void ShowAdded(bool);

private:
    void FindUnrecordedLevelObjects();
    void KeepWhatIsDriven(const ReplayRecording&);

    std::vector<engine::Ref<engine::SceneObject>> _levelAdded;
    int _removed = 0;
    bool _shown = false;
};

}  // namespace game
