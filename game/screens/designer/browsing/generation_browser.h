#pragma once

#include <functional>
#include <memory>
#include <string>

#include "game/online/generation/records.h"
#include "game/screens/levels/content_grid.h"

namespace game {

std::string FormatTimeAgo(engine::DateTime created, engine::DateTime now);  // a text like "3h ago"

// What both browsers of generated pictures share: cards with pictures, a search or an order, and a way out.
class GenerationBrowser : public StoreDialog {
public:
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<GenerationBrowser>&);

protected:
    std::string UxmlResourcePath() const final { return "UI/store/GenerationBrowser"; }
    void Fill() override;
    virtual std::shared_ptr<IPagedQuery<Content>> MakeQuery() const = 0;
    virtual void Chosen(const Content&) = 0;
    void Restart();

    LanguageKey title_;
    std::function<void()> closed_;
    std::optional<ContentGrid> grid_;
};

// The player's own flags, posters, logos or tyres, to be used again. Those of others who play on this machine can be looked at, and
// used, too.
class AIContentBrowserController final : public GenerationBrowser {
public:
    using Picked = std::function<void(std::shared_ptr<AIGenericEvent>)>;
    struct Kind {
        std::string targetKey;
        LanguageKey title;
        std::string userPrompt = {};  // lists only pictures that were made with exactly this prompt; empty: all
    };

    static AIContentBrowserController& Create(Kind, Picked, std::function<void()> closed = {});
    static void Describe(engine::Type<AIContentBrowserController>&);

private:
    void Fill() override;
    std::shared_ptr<IPagedQuery<Content>> MakeQuery() const override;
    void Chosen(const Content&) override;

    Kind kind_;
    Picked picked_;
    bool alphabetical_ = false;
    std::string maker_;  // the account of another player; empty: this player
};

// Lists the paint that was made for one body. Paint that no truck wears can be archived; choosing it in the archive brings
// it back.
class LiveryBrowserController final : public GenerationBrowser {
public:
    using Picked = std::function<void(std::shared_ptr<ZOZizizaEvent>)>;

    static LiveryBrowserController& Create(std::string body, std::string activeEventId, Picked);
    static void Describe(engine::Type<LiveryBrowserController>&);

private:
    void Fill() override;
    std::shared_ptr<IPagedQuery<Content>> MakeQuery() const override;
    void Chosen(const Content&) override;
    void ConfirmArchive(const std::string& eventId);
    engine::Task<> ArchiveAsync(std::string eventId);

    std::string prefabName_, activeEventId_, searchFilter_;
    bool showEdits_ = true;  // false would make changed liveries look as if they had lost their changes
    bool showArchived_ = false;
    Picked picked_;
    doc::Timer typingPause_;
};

}  // namespace game
