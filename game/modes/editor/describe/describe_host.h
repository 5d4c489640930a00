#pragma once

#include "engine/scene/behaviour.h"
#include "game/scripting/describe/describe.h"

namespace game {

class AiDescribePanel;
class ModSession;
class ScriptedModeData;

// Lets the maker of a level describe its modes and mods. It is a component of the object that holds the level's scripts.
// Whatever the assistant makes is added to these scripts, as undo steps.
class KrbAiDescribe final : public engine::Behaviour, public IAiDescribeHost {
public:
    // "mode" or "mod". Without an entry a new one is to be made.
    static void Open(ScriptedModeData&, std::string_view kind, const std::string& entryId = "");

    engine::Task<AiResult> RequestAsync(AiRequest, Progress, engine::Cancel) override;
    std::string DeviceJson() override;

    std::optional<AiEntryInfo> Entry(const std::string& id) override;
    std::string Add(const AiSnapshot&) override;
    std::string Apply(const std::string& id, const AiSnapshot&) override;
    void Remove(const std::string& id) override;

    bool Testing() override;
    bool Arrange() override;
    std::optional<std::string> StartTest(const std::string& id) override;

    void OnAwake() override;
    void OnUpdate() override;
    void OnDestroy() override;

    static void Describe(engine::Type<KrbAiDescribe>&);

private:
    ScriptedModeData& Data() const;
    void OnPlayStateChanged(bool playing);

    std::shared_ptr<AiDescribe> describe_;
    engine::Ref<AiDescribePanel> panel_;
    std::weak_ptr<ModSession> session_;  // the session whose scripts are being listened to
    engine::Subscription scriptStopped_, editTaken_;
};

}  // namespace game
