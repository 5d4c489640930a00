// The keys of the JSON in replay files, in their order. Players' files hold them: never rename one.
#include "engine/types/type.h"
#include "game/replay/edit/replay_meta.h"

namespace game {

void ReplaySpeedRegion::Describe(engine::Type<ReplaySpeedRegion>& t) {
    t.Name("Game.ReplaySpeedRegion").Storable();
    t.Field("Start", &ReplaySpeedRegion::Start);
    t.Field("End", &ReplaySpeedRegion::End);
    t.Field("Speed", &ReplaySpeedRegion::Speed);
    t.Field("Ramp", &ReplaySpeedRegion::Ramp);
}

void ReplayCameraRegion::Describe(engine::Type<ReplayCameraRegion>& t) {
    t.Name("Game.ReplayCameraRegion").Storable();
    t.Field("Start", &ReplayCameraRegion::Start);
    t.Field("End", &ReplayCameraRegion::End);
    t.Field("Mode", &ReplayCameraRegion::Mode);
    t.Field("Truck", &ReplayCameraRegion::Truck);
    t.Field("Shot", &ReplayCameraRegion::Shot);
    t.Field("Anchor", &ReplayCameraRegion::Anchor);
    t.Field("Side", &ReplayCameraRegion::Side);
    t.Field("Frame", &ReplayCameraRegion::Frame);
}

void ReplayCameraKey::Describe(engine::Type<ReplayCameraKey>& t) {
    t.Name("Game.ReplayCameraKey").Storable();
    t.Field("Time", &ReplayCameraKey::Time);
    t.Field("Position", &ReplayCameraKey::Position);
    t.Field("Rotation", &ReplayCameraKey::Rotation);
    t.Field("Fov", &ReplayCameraKey::Fov);
    t.Field("LookAtTruck", &ReplayCameraKey::LookAtTruck);
}

void ReplayTransition::Describe(engine::Type<ReplayTransition>& t) {
    t.Name("Game.ReplayTransition").Storable();
    t.Field("Time", &ReplayTransition::Time);
    t.Field("Type", &ReplayTransition::Type);
    t.Field("Duration", &ReplayTransition::Duration);
    t.Field("Auto", &ReplayTransition::Auto);
    t.Field("Centre", &ReplayTransition::Centre);
    t.Field("Reverse", &ReplayTransition::Reverse);
}

void ReplayEffectRegion::Describe(engine::Type<ReplayEffectRegion>& t) {
    t.Name("Game.ReplayEffectRegion").Storable();
    t.Field("Start", &ReplayEffectRegion::Start);
    t.Field("End", &ReplayEffectRegion::End);
    t.Field("Type", &ReplayEffectRegion::Type);
    t.Field("Intensity", &ReplayEffectRegion::Intensity);
    t.Field("Auto", &ReplayEffectRegion::Auto);
}

void ReplayLook::Describe(engine::Type<ReplayLook>& t) {
    t.Name("Game.ReplayLook").Storable();
    t.Field("Preset", &ReplayLook::Preset);
    t.Field("Intensity", &ReplayLook::Intensity);
    t.Field("Exposure", &ReplayLook::Exposure);
    t.Field("Contrast", &ReplayLook::Contrast);
    t.Field("Saturation", &ReplayLook::Saturation);
    t.Field("Temperature", &ReplayLook::Temperature);
    t.Field("Tint", &ReplayLook::Tint);
    t.Field("Vignette", &ReplayLook::Vignette);
    t.Field("Grain", &ReplayLook::Grain);
}

void ReplayOverlay::Describe(engine::Type<ReplayOverlay>& t) {
    t.Name("Game.ReplayOverlay").Storable();
    t.Field("Start", &ReplayOverlay::Start);
    t.Field("End", &ReplayOverlay::End);
    t.Field("Kind", &ReplayOverlay::Kind);
    t.Field("Template", &ReplayOverlay::Template);
    t.Field("Text", &ReplayOverlay::Text);
    t.Field("Subtext", &ReplayOverlay::Subtext);
    t.Field("Media", &ReplayOverlay::Media);
    t.Field("Stat", &ReplayOverlay::Stat);
    t.Field("Logo", &ReplayOverlay::Logo);
    t.Field("Theme", &ReplayOverlay::Theme);
    t.Field("Style", &ReplayOverlay::Style);
    t.Field("LogoShape", &ReplayOverlay::LogoShape);
    t.Field("LogoFit", &ReplayOverlay::LogoFit);
    t.Field("LogoScale", &ReplayOverlay::LogoScale);
    t.Field("LogoBacking", &ReplayOverlay::LogoBacking);
    t.Field("Truck", &ReplayOverlay::Truck);
    t.Field("Position", &ReplayOverlay::Position);
    t.Field("Scale", &ReplayOverlay::Scale);
    t.Field("Rotation", &ReplayOverlay::Rotation);
    t.Field("Color", &ReplayOverlay::Color);
    t.Field("In", &ReplayOverlay::In);
    t.Field("Out", &ReplayOverlay::Out);
    t.Field("Loop", &ReplayOverlay::Loop);
    t.Field("Layer", &ReplayOverlay::Layer);
    t.Field("Auto", &ReplayOverlay::Auto);
}

void ReplayAudio::Describe(engine::Type<ReplayAudio>& t) {
    t.Name("Game.ReplayAudio").Storable();
    t.Field("Start", &ReplayAudio::Start);
    t.Field("End", &ReplayAudio::End);
    t.Field("Song", &ReplayAudio::Song);
    t.Field("Media", &ReplayAudio::Media);
    t.Field("Volume", &ReplayAudio::Volume);
    t.Field("Offset", &ReplayAudio::Offset);
    t.Field("FadeIn", &ReplayAudio::FadeIn);
    t.Field("FadeOut", &ReplayAudio::FadeOut);
    t.Field("FitToLength", &ReplayAudio::FitToLength);
    t.Field("Duck", &ReplayAudio::Duck);
    t.Field("Lane", &ReplayAudio::Lane);
    t.Field("Auto", &ReplayAudio::Auto);
}

void ReplaySound::Describe(engine::Type<ReplaySound>& t) {
    t.Name("Game.ReplaySound").Storable();
    t.Field("Time", &ReplaySound::Time);
    t.Field("Sound", &ReplaySound::Sound);
    t.Field("Volume", &ReplaySound::Volume);
    t.Field("Pitch", &ReplaySound::Pitch);
    t.Field("Lane", &ReplaySound::Lane);
    t.Field("Auto", &ReplaySound::Auto);
}

void ReplayBooth::Describe(engine::Type<ReplayBooth>& t) {
    t.Name("Game.ReplayBooth").Storable();
    t.Field("Pbp", &ReplayBooth::Pbp);
    t.Field("Color", &ReplayBooth::Color);
}

void ReplayTeaser::Describe(engine::Type<ReplayTeaser>& t) {
    t.Name("Game.ReplayTeaser").Storable();
    t.Field("Start", &ReplayTeaser::Start);
    t.Field("End", &ReplayTeaser::End);
    t.Field("Speed", &ReplayTeaser::Speed);
    t.Field("Enabled", &ReplayTeaser::Enabled);
}

void ReplayRepeat::Describe(engine::Type<ReplayRepeat>& t) {
    t.Name("Game.ReplayRepeat").Storable();
    t.Field("From", &ReplayRepeat::From);
    t.Field("To", &ReplayRepeat::To);
    t.Field("At", &ReplayRepeat::At);
    t.Field("Speed", &ReplayRepeat::Speed);
    t.Field("SlowFrom", &ReplayRepeat::SlowFrom);
    t.Field("Shot", &ReplayRepeat::Shot);
    t.Field("Truck", &ReplayRepeat::Truck);
    t.Field("In", &ReplayRepeat::In);
    t.Field("Out", &ReplayRepeat::Out);
    t.Field("TransitionDuration", &ReplayRepeat::TransitionDuration);
    t.Field("Enabled", &ReplayRepeat::Enabled);
    t.Field("Auto", &ReplayRepeat::Auto);
}

void ReplayCrowdKey::Describe(engine::Type<ReplayCrowdKey>& t) {
    t.Name("Game.ReplayCrowdKey").Storable();
    t.Field("Time", &ReplayCrowdKey::Time);
    t.Field("Level", &ReplayCrowdKey::Level);
}

void ReplayBranding::Describe(engine::Type<ReplayBranding>& t) {
    t.Name("Game.ReplayBranding").Storable();
    t.Field("Theme", &ReplayBranding::Theme);
    t.Field("Style", &ReplayBranding::Style);
    t.Field("Logo", &ReplayBranding::Logo);
    t.Field("LogoShape", &ReplayBranding::LogoShape);
    t.Field("LogoFit", &ReplayBranding::LogoFit);
    t.Field("LogoScale", &ReplayBranding::LogoScale);
    t.Field("LogoBacking", &ReplayBranding::LogoBacking);
    t.Field("SeriesName", &ReplayBranding::SeriesName);
    t.Field("Ticker", &ReplayBranding::Ticker);
    t.Field("Handle", &ReplayBranding::Handle);
}

void ReplayExportLayers::Describe(engine::Type<ReplayExportLayers>& t) {
    t.Name("Game.ReplayExportLayers").Storable();
    t.Field("Overlays", &ReplayExportLayers::Overlays);
    t.Field("Captions", &ReplayExportLayers::Captions);
    t.Field("Voice", &ReplayExportLayers::Voice);
    t.Field("Music", &ReplayExportLayers::Music);
    t.Field("Effects", &ReplayExportLayers::Effects);
    t.Field("Game", &ReplayExportLayers::Game);
    t.Field("Crowd", &ReplayExportLayers::Crowd);
    t.Field("Separate", &ReplayExportLayers::Separate);
}

void ReplayEdit::Describe(engine::Type<ReplayEdit>& t) {
    t.Name("Game.ReplayEdit").Storable();
    t.Field("TrimStart", &ReplayEdit::TrimStart);
    t.Field("TrimEnd", &ReplayEdit::TrimEnd);
    t.Field("Speeds", &ReplayEdit::Speeds);
    t.Field("CameraRegions", &ReplayEdit::CameraRegions);
    t.Field("CameraKeys", &ReplayEdit::CameraKeys);
    t.Field("Transitions", &ReplayEdit::Transitions);
    t.Field("Effects", &ReplayEdit::Effects);
    t.Field("Overlays", &ReplayEdit::Overlays);
    t.Field("Look", &ReplayEdit::Look);
    t.Field("Audio", &ReplayEdit::Audio);
    t.Field("Sounds", &ReplayEdit::Sounds);
    t.Field("Commentary", &ReplayEdit::Commentary);
    t.Field("CommentaryOn", &ReplayEdit::CommentaryOn);
    t.Field("CommentaryVolume", &ReplayEdit::CommentaryVolume);
    t.Field("Crowd", &ReplayEdit::Crowd);
    t.Field("CrowdSounds", &ReplayEdit::CrowdSounds);
    t.Field("CrowdOn", &ReplayEdit::CrowdOn);
    t.Field("CrowdVolume", &ReplayEdit::CrowdVolume);
    t.Field("GameVolume", &ReplayEdit::GameVolume);
    t.Field("BeatSync", &ReplayEdit::BeatSync);
    t.Field("Aspect", &ReplayEdit::Aspect);
    t.Field("ShowOverlay", &ReplayEdit::ShowOverlay);
    t.Field("Branding", &ReplayEdit::Branding);
    t.Field("Teaser", &ReplayEdit::Teaser);
    t.Field("Export", &ReplayEdit::Export);
    t.Field("Repeats", &ReplayEdit::Repeats);
}

void ReplayStanding::Describe(engine::Type<ReplayStanding>& t) {
    t.Name("Game.ReplayStanding").Storable();
    t.Field("Name", &ReplayStanding::Name);
    t.Field("Truck", &ReplayStanding::Truck);
    t.Field("Points", &ReplayStanding::Points);
    t.Field("IsPlayer", &ReplayStanding::IsPlayer);
}

void ReplayHighlight::Describe(engine::Type<ReplayHighlight>& t) {
    t.Name("Game.ReplayHighlight").Storable();
    t.Field("Type", &ReplayHighlight::Type);
    t.Field("Time", &ReplayHighlight::Time);
    t.Field("Duration", &ReplayHighlight::Duration);
    t.Field("Score", &ReplayHighlight::Score);
    t.Field("Truck", &ReplayHighlight::Truck);
}

void ReplayMeta::Describe(engine::Type<ReplayMeta>& t) {
    t.Name("Game.ReplayMeta").Storable();
    t.Field("Id", &ReplayMeta::Id);
    t.Field("CreatedUtc", &ReplayMeta::CreatedUtc);
    t.Field("AppVersion", &ReplayMeta::AppVersion);
    t.Field("Duration", &ReplayMeta::Duration);
    t.Field("GameMode", &ReplayMeta::GameMode);
    t.Field("LevelKind", &ReplayMeta::LevelKind);
    t.Field("LevelKey", &ReplayMeta::LevelKey);
    t.Field("LevelName", &ReplayMeta::LevelName);
    t.Field("LevelAuthor", &ReplayMeta::LevelAuthor);
    t.Field("PublishedLevelId", &ReplayMeta::PublishedLevelId);
    t.Field("RevisionId", &ReplayMeta::RevisionId);
    t.Field("LevelVersion", &ReplayMeta::LevelVersion);
    t.Field("PlayerName", &ReplayMeta::PlayerName);
    t.Field("Online", &ReplayMeta::Online);
    t.Field("HighlightScore", &ReplayMeta::HighlightScore);
    t.Field("Score", &ReplayMeta::Score);
    t.Field("BestCombo", &ReplayMeta::BestCombo);
    t.Field("HighestJump", &ReplayMeta::HighestJump);
    t.Field("BiggestDamage", &ReplayMeta::BiggestDamage);
    t.Field("Placement", &ReplayMeta::Placement);
    t.Field("Racers", &ReplayMeta::Racers);
    t.Field("FinishTime", &ReplayMeta::FinishTime);
    t.Field("Dnf", &ReplayMeta::Dnf);
    t.Field("LeagueLogoUrl", &ReplayMeta::LeagueLogoUrl);
    t.Field("SeriesName", &ReplayMeta::SeriesName);
    t.Field("EventId", &ReplayMeta::EventId);
    t.Field("Round", &ReplayMeta::Round);
    t.Field("RoundName", &ReplayMeta::RoundName);
    t.Field("Standings", &ReplayMeta::Standings);
    t.Field("Highlights", &ReplayMeta::Highlights);
    t.Field("Edit", &ReplayMeta::Edit);
}

}  // namespace game
