#pragma once

#include <array>
#include <cstdint>

#include "engine/core/event.h"
#include "game/framework/rendering/projected_shadow.h"

namespace game {

enum class DetailQuality { Low, Medium, High, Best };
enum class ShadowQuality { Off, Low, Medium, High };
enum class TextureQuality { Quarter, Half, Full };
enum class ScaleQuality { Half = 50, Third = 75, Full = 100 };
enum class DeviceTier { Low, Mid, High };
void Describe(engine::Type<DetailQuality>&);
void Describe(engine::Type<ShadowQuality>&);

// How good the picture is to be, as the player chose. A choice is stored at once, and seen after Apply. What the machine
// cannot bear, the renderer leaves out by itself.
namespace Quality {

DetailQuality Detail();  // looks it up by name: not for every frame
ShadowQuality Shadow();
TextureQuality Texture();
ScaleQuality Scale();
bool ResolutionEnabled();
float ResolutionValue();  // a slider: 0 is a quarter of the window's height, from 0.75 on it is all of it
int MaxScreenHeight();
void RestoreFullScreen();  // restores the mode of the last run, and stores changes from now on

void SetDetail(DetailQuality);
void SetShadow(ShadowQuality);
void SetTexture(TextureQuality);
void SetScale(ScaleQuality);
void SetResolutionEnabled(bool);
void SetResolutionValue(float);

void Apply();
inline constinit engine::Event<> OnDetailApplied;
void Apply(DetailQuality, ShadowQuality, TextureQuality, float resolutionValue);  // a resolution below 0 isn't applied

float DefaultWidth();  // width of the window in pixels
float DefaultHeight();

DeviceTier Tier();  // High on every desktop with a graphics card
inline bool HighEndDevice() { return Tier() == DeviceTier::High; }

ProjectedShadow::Settings ShadowSettings(ShadowQuality = Shadow());  // for the shadow of the player's truck
// the distances up to which the game's cameras draw each layer
std::array<float, 32> GetLayerCullDistances();

void AssignSceneryLayers();  // puts what is large in the open scenes on layers that are seen from further away

}  // namespace Quality
}  // namespace game
