#pragma once

#include <string>

#include "engine/core/task.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"
#include "engine/ui/canvas/controls.h"

namespace game {

// Saving with the games service: a switch, two buttons for a template to wire, and when it was done last.
class AutoSaveUI final : public engine::Behaviour {
public:
    engine::WiredEvent<std::string> updateSaveDateStamp, updateSaveTimeStamp;
    engine::Ref<engine::ui::canvas::Toggle> toggleButton;

    void SaveData();
    void LoadData();
    void RefreshToggleState();

    void OnStart() override;
    void OnEnable() override;
    static void Describe(engine::Type<AutoSaveUI>&);

private:
    engine::Task<> RefreshTimestampDisplayAsync(double after = 0);
    void Show(std::string date, std::string time = {});

    engine::Task<> refreshing_;
    engine::Subscription toggled_;
};

}  // namespace game
