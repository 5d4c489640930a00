#pragma once

#include <string>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"

// Two displays for whoever works on the music. They belong on the object of the jukebox.
namespace game {

class Jukebox;

// A panel with the buttons of a player.
class MusicPlayer final : public engine::Behaviour {
public:
    bool showPlayer = true;

    void OnStart() override;
    void OnGui() override;
    static void Describe(engine::Type<MusicPlayer>&);

private:
    void DrawSong(Jukebox&);
    void DrawButtons(Jukebox&);

    engine::Subscription songChanged_;
    std::string title_;
    float length_ = 0;
};

// Names each song when it begins.
class SongDisplay final : public engine::Behaviour {
public:
    float secondsForTitle = 2;

    void OnStart() override;
    void OnGui() override;
    static void Describe(engine::Type<SongDisplay>&);

private:
    void Hide() { showTitle_ = false; }

    engine::Subscription songChanged_;
    std::string title_;
    bool showTitle_ = false;
};

}  // namespace game
