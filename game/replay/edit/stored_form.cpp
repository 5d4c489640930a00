// The keys of the JSON in replay files, in their order. Players' files hold them: never rename one.
#include "engine/types/type.h"
#include "game/replay/edit/replay_meta.h"

namespace game {

void ReplaySpeedRegion::Describe(engine::Type<ReplaySpeedRegion>& t) {
    t.Name("Game.ReplaySpeedRegion").Storable();
    t.Field("Start", &ReplaySpeedRegion::start);
    t.Field("End", &ReplaySpeedRegion::end);
    t.Field("Speed", &ReplaySpeedRegion::speed);
    t.Field("Ramp", &ReplaySpeedRegion::ramp);
}

void ReplayCameraRegion::Describe(engine::Type<ReplayCameraRegion>& t) {
    t.Name("Game.ReplayCameraRegion").Storable();
    t.Field("Start", &ReplayCameraRegion::start);
    t.Field("End", &ReplayCameraRegion::end);
    t.Field("Mode", &ReplayCameraRegion::mode);
    t.Field("Truck", &ReplayCameraRegion::truck);
    t.Field("Shot", &ReplayCameraRegion::shot);
    t.Field("Anchor", &ReplayCameraRegion::anchor);
    t.Field("Side", &ReplayCameraRegion::side);
    t.Field("Frame", &ReplayCameraRegion::frame);
}

void ReplayCameraKey::Describe(engine::Type<ReplayCameraKey>& t) {
    t.Name("Game.ReplayCameraKey").Storable();
    t.Field("Time", &ReplayCameraKey::time);
    t.Field("Position", &ReplayCameraKey::position);
    t.Field("Rotation", &ReplayCameraKey::rotation);
    t.Field("Fov", &ReplayCameraKey::fov);
    t.Field("LookAtTruck", &ReplayCameraKey::lookAtTruck);
}

void ReplayTransition::Describe(engine::Type<ReplayTransition>& t) {
    t.Name("Game.ReplayTransition").Storable();
    t.Field("Time", &ReplayTransition::time);
    t.Field("Type", &ReplayTransition::type);
    t.Field("Duration", &ReplayTransition::duration);
    t.Field("Auto", &ReplayTransition::automatic);
    t.Field("Centre", &ReplayTransition::centre);
    t.Field("Reverse", &ReplayTransition::reverse);
}

void ReplayEffectRegion::Describe(engine::Type<ReplayEffectRegion>& t) {
    t.Name("Game.ReplayEffectRegion").Storable();
    t.Field("Start", &ReplayEffectRegion::start);
    t.Field("End", &ReplayEffectRegion::end);
    t.Field("Type", &ReplayEffectRegion::type);
    t.Field("Intensity", &ReplayEffectRegion::intensity);
    t.Field("Auto", &ReplayEffectRegion::automatic);
}

void ReplayLook::Describe(engine::Type<ReplayLook>& t) {
    t.Name("Game.ReplayLook").Storable();
    t.Field("Preset", &ReplayLook::preset);
    t.Field("Intensity", &ReplayLook::intensity);
    t.Field("Exposure", &ReplayLook::exposure);
    t.Field("Contrast", &ReplayLook::contrast);
    t.Field("Saturation", &ReplayLook::saturation);
    t.Field("Temperature", &ReplayLook::temperature);
    t.Field("Tint", &ReplayLook::tint);
    t.Field("Vignette", &ReplayLook::vignette);
    t.Field("Grain", &ReplayLook::grain);
}

void ReplayOverlay::Describe(engine::Type<ReplayOverlay>& t) {
    t.Name("Game.ReplayOverlay").Storable();
    t.Field("Start", &ReplayOverlay::start);
    t.Field("End", &ReplayOverlay::end);
    t.Field("Kind", &ReplayOverlay::kind);
    t.Field("Template", &ReplayOverlay::templateName);
    t.Field("Text", &ReplayOverlay::text);
    t.Field("Subtext", &ReplayOverlay::subtext);
    t.Field("Media", &ReplayOverlay::media);
    t.Field("Stat", &ReplayOverlay::stat);
    t.Field("Logo", &ReplayOverlay::logo);
    t.Field("Theme", &ReplayOverlay::theme);
    t.Field("Style", &ReplayOverlay::style);
    t.Field("LogoShape", &ReplayOverlay::logoShape);
    t.Field("LogoFit", &ReplayOverlay::logoFit);
    t.Field("LogoScale", &ReplayOverlay::logoScale);
    t.Field("LogoBacking", &ReplayOverlay::logoBacking);
    t.Field("Truck", &ReplayOverlay::truck);
    t.Field("Position", &ReplayOverlay::position);
    t.Field("Scale", &ReplayOverlay::scale);
    t.Field("Rotation", &ReplayOverlay::rotation);
    t.Field("Color", &ReplayOverlay::color);
    t.Field("In", &ReplayOverlay::in);
    t.Field("Out", &ReplayOverlay::out);
    t.Field("Loop", &ReplayOverlay::loop);
    t.Field("Layer", &ReplayOverlay::layer);
    t.Field("Auto", &ReplayOverlay::automatic);
}

void ReplayAudio::Describe(engine::Type<ReplayAudio>& t) {
    t.Name("Game.ReplayAudio").Storable();
    t.Field("Start", &ReplayAudio::start);
    t.Field("End", &ReplayAudio::end);
    t.Field("Song", &ReplayAudio::song);
    t.Field("Media", &ReplayAudio::media);
    t.Field("Volume", &ReplayAudio::volume);
    t.Field("Offset", &ReplayAudio::offset);
    t.Field("FadeIn", &ReplayAudio::fadeIn);
    t.Field("FadeOut", &ReplayAudio::fadeOut);
    t.Field("FitToLength", &ReplayAudio::fitToLength);
    t.Field("Duck", &ReplayAudio::duck);
    t.Field("Lane", &ReplayAudio::lane);
    t.Field("Auto", &ReplayAudio::automatic);
}

void ReplaySound::Describe(engine::Type<ReplaySound>& t) {
    t.Name("Game.ReplaySound").Storable();
    t.Field("Time", &ReplaySound::time);
    t.Field("Sound", &ReplaySound::sound);
    t.Field("Volume", &ReplaySound::volume);
    t.Field("Pitch", &ReplaySound::pitch);
    t.Field("Lane", &ReplaySound::lane);
    t.Field("Auto", &ReplaySound::automatic);
}

void ReplayBooth::Describe(engine::Type<ReplayBooth>& t) {
    t.Name("Game.ReplayBooth").Storable();
    t.Field("Pbp", &ReplayBooth::pbp);
    t.Field("Color", &ReplayBooth::color);
}

void ReplayTeaser::Describe(engine::Type<ReplayTeaser>& t) {
    t.Name("Game.ReplayTeaser").Storable();
    t.Field("Start", &ReplayTeaser::start);
    t.Field("End", &ReplayTeaser::end);
    t.Field("Speed", &ReplayTeaser::speed);
    t.Field("Enabled", &ReplayTeaser::enabled);
}

void ReplayRepeat::Describe(engine::Type<ReplayRepeat>& t) {
    t.Name("Game.ReplayRepeat").Storable();
    t.Field("From", &ReplayRepeat::from);
    t.Field("To", &ReplayRepeat::to);
    t.Field("At", &ReplayRepeat::at);
    t.Field("Speed", &ReplayRepeat::speed);
    t.Field("SlowFrom", &ReplayRepeat::slowFrom);
    t.Field("Shot", &ReplayRepeat::shot);
    t.Field("Truck", &ReplayRepeat::truck);
    t.Field("In", &ReplayRepeat::in);
    t.Field("Out", &ReplayRepeat::out);
    t.Field("TransitionDuration", &ReplayRepeat::transitionDuration);
    t.Field("Enabled", &ReplayRepeat::enabled);
    t.Field("Auto", &ReplayRepeat::automatic);
}

void ReplayCrowdKey::Describe(engine::Type<ReplayCrowdKey>& t) {
    t.Name("Game.ReplayCrowdKey").Storable();
    t.Field("Time", &ReplayCrowdKey::time);
    t.Field("Level", &ReplayCrowdKey::level);
}

void ReplayBranding::Describe(engine::Type<ReplayBranding>& t) {
    t.Name("Game.ReplayBranding").Storable();
    t.Field("Theme", &ReplayBranding::theme);
    t.Field("Style", &ReplayBranding::style);
    t.Field("Logo", &ReplayBranding::logo);
    t.Field("LogoShape", &ReplayBranding::logoShape);
    t.Field("LogoFit", &ReplayBranding::logoFit);
    t.Field("LogoScale", &ReplayBranding::logoScale);
    t.Field("LogoBacking", &ReplayBranding::logoBacking);
    t.Field("SeriesName", &ReplayBranding::seriesName);
    t.Field("Ticker", &ReplayBranding::ticker);
    t.Field("Handle", &ReplayBranding::handle);
}

void ReplayExportLayers::Describe(engine::Type<ReplayExportLayers>& t) {
    t.Name("Game.ReplayExportLayers").Storable();
    t.Field("Overlays", &ReplayExportLayers::overlays);
    t.Field("Captions", &ReplayExportLayers::captions);
    t.Field("Voice", &ReplayExportLayers::voice);
    t.Field("Music", &ReplayExportLayers::music);
    t.Field("Effects", &ReplayExportLayers::effects);
    t.Field("Game", &ReplayExportLayers::game);
    t.Field("Crowd", &ReplayExportLayers::crowd);
    t.Field("Separate", &ReplayExportLayers::separate);
}

void ReplayEdit::Describe(engine::Type<ReplayEdit>& t) {
    t.Name("Game.ReplayEdit").Storable();
    t.Field("TrimStart", &ReplayEdit::trimStart);
    t.Field("TrimEnd", &ReplayEdit::trimEnd);
    t.Field("Speeds", &ReplayEdit::speeds);
    t.Field("CameraRegions", &ReplayEdit::cameraRegions);
    t.Field("CameraKeys", &ReplayEdit::cameraKeys);
    t.Field("Transitions", &ReplayEdit::transitions);
    t.Field("Effects", &ReplayEdit::effects);
    t.Field("Overlays", &ReplayEdit::overlays);
    t.Field("Look", &ReplayEdit::look);
    t.Field("Audio", &ReplayEdit::audio);
    t.Field("Sounds", &ReplayEdit::sounds);
    t.Field("Commentary", &ReplayEdit::commentary);
    t.Field("CommentaryOn", &ReplayEdit::commentaryOn);
    t.Field("CommentaryVolume", &ReplayEdit::commentaryVolume);
    t.Field("Crowd", &ReplayEdit::crowd);
    t.Field("CrowdSounds", &ReplayEdit::crowdSounds);
    t.Field("CrowdOn", &ReplayEdit::crowdOn);
    t.Field("CrowdVolume", &ReplayEdit::crowdVolume);
    t.Field("GameVolume", &ReplayEdit::gameVolume);
    t.Field("BeatSync", &ReplayEdit::beatSync);
    t.Field("Aspect", &ReplayEdit::aspect);
    t.Field("ShowOverlay", &ReplayEdit::showOverlay);
    t.Field("Branding", &ReplayEdit::branding);
    t.Field("Teaser", &ReplayEdit::teaser);
    t.Field("Export", &ReplayEdit::exporting);
    t.Field("Repeats", &ReplayEdit::repeats);
}

void ReplayStanding::Describe(engine::Type<ReplayStanding>& t) {
    t.Name("Game.ReplayStanding").Storable();
    t.Field("Name", &ReplayStanding::name);
    t.Field("Truck", &ReplayStanding::truck);
    t.Field("Points", &ReplayStanding::points);
    t.Field("IsPlayer", &ReplayStanding::isPlayer);
}

void ReplayHighlight::Describe(engine::Type<ReplayHighlight>& t) {
    t.Name("Game.ReplayHighlight").Storable();
    t.Field("Type", &ReplayHighlight::type);
    t.Field("Time", &ReplayHighlight::time);
    t.Field("Duration", &ReplayHighlight::duration);
    t.Field("Score", &ReplayHighlight::score);
    t.Field("Truck", &ReplayHighlight::truck);
}

void ReplayMeta::Describe(engine::Type<ReplayMeta>& t) {
    t.Name("Game.ReplayMeta").Storable();
    t.Field("Id", &ReplayMeta::id);
    t.Field("CreatedUtc", &ReplayMeta::createdUtc);
    t.Field("AppVersion", &ReplayMeta::appVersion);
    t.Field("Duration", &ReplayMeta::duration);
    t.Field("GameMode", &ReplayMeta::gameMode);
    t.Field("ModeName", &ReplayMeta::modeName);
    t.Field("LevelKind", &ReplayMeta::levelKind);
    t.Field("LevelKey", &ReplayMeta::levelKey);
    t.Field("LevelName", &ReplayMeta::levelName);
    t.Field("LevelAuthor", &ReplayMeta::levelAuthor);
    t.Field("PublishedLevelId", &ReplayMeta::publishedLevelId);
    t.Field("RevisionId", &ReplayMeta::revisionId);
    t.Field("LevelVersion", &ReplayMeta::levelVersion);
    t.Field("PlayerName", &ReplayMeta::playerName);
    t.Field("Online", &ReplayMeta::online);
    t.Field("HighlightScore", &ReplayMeta::highlightScore);
    t.Field("Score", &ReplayMeta::score);
    t.Field("BestCombo", &ReplayMeta::bestCombo);
    t.Field("HighestJump", &ReplayMeta::highestJump);
    t.Field("BiggestDamage", &ReplayMeta::biggestDamage);
    t.Field("Placement", &ReplayMeta::placement);
    t.Field("Racers", &ReplayMeta::racers);
    t.Field("FinishTime", &ReplayMeta::finishTime);
    t.Field("Dnf", &ReplayMeta::dnf);
    t.Field("LeagueLogoUrl", &ReplayMeta::leagueLogoUrl);
    t.Field("SeriesName", &ReplayMeta::seriesName);
    t.Field("EventId", &ReplayMeta::eventId);
    t.Field("Round", &ReplayMeta::round);
    t.Field("RoundName", &ReplayMeta::roundName);
    t.Field("Standings", &ReplayMeta::standings);
    t.Field("Highlights", &ReplayMeta::highlights);
    t.Field("Edit", &ReplayMeta::edit);
}

}  // namespace game
