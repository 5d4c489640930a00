#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "game/online/generation/records.h"
#include "game/screens/designer/textures/texture_history_item.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

struct AITextureResult {
    bool accepted = false;
    ResourceHandle<engine::Texture> texture = {};
    std::shared_ptr<AITextureEvent> event = {};
};

// The player orders a texture in words, or takes one that was made before for such a surface.
//     const AITextureResult made = co_await AITextureGeneratorUI::CreateTexture({.tag = "ground"});
// Code that asks while it is open gets what is chosen there, too.
class AITextureGeneratorUI final : public StoreDialog {
public:
    struct Order {
        std::string tag, maskId = {};  // the kind of surface, and which part of it
        std::string plot = {};         // the plot of a world on which the surface lies
        // Called with each texture that the player tries. nullptr: the surface looks as before
        std::function<void(engine::Texture*)> preview = {};
    };
    static engine::Promise<AITextureResult> CreateTexture(Order);

    void OnDestroy() override;
    static void Describe(engine::Type<AITextureGeneratorUI>&);

private:
    using Event = std::shared_ptr<AITextureEvent>;

    std::string UxmlResourcePath() const override { return "UI/AITextureGeneratorUI"; }
    void Fill() override;

    void UpdateUIStates() const;
    void UpdateTemperatureLabel();
    void OnGenerateButtonClick();
    void OnAcceptButtonClick();
    engine::Task<> Generate(std::string prompt);
    engine::Task<> LoadHistory();
    engine::Task<> SelectTexture(Event);
    void Want(Event);
    bool CanAccept() const;
    void Preview(engine::Texture*) const;

    std::string tag_, maskId_, plot_;
    std::vector<std::function<void(engine::Texture*)>> previews_;
    std::vector<std::unique_ptr<TextureHistoryItem>> historyItems_;
    ResourceHandle<engine::Texture> selectedTexture_;
    Event selectedEvent_;
    Event wanted_;  // the texture that the player wants next, while it loads
    engine::Task<> loadingHistory_, selecting_;
    bool isGenerating_ = false, isAccepted_ = false;
};

}  // namespace game
