#pragma once

#include <functional>
#include <string>

#include "engine/core/task.h"

// Points for showing the game around, which open parts for trucks. They are stored with the account.
namespace game::SocialPoints {

int Claimed();    // points that the player has claimed; 0 without an account
int Unclaimed();  // points that the backend still holds for the player

// When the reward of this name can be had again, in seconds from now; 0: it can. All follow the clock of the machine.
double CooldownLeft(const std::string& key, int cooldown);

// Gives the player points for what they have just done, and tells them. False: it was too soon after the last time, or it
// failed.
engine::Task<bool> ReceiveReward(std::string key, int points, int cooldown);
engine::Task<bool> ReceiveUnclaimed();

// Testers get points without doing anything for them, and sooner again.
bool IsDebugMode();
bool DebugClaimGate(std::function<void()> claim);  // true: the player is a tester, and is asked whether to run `claim`

// Gives points to the friend who has invited the player, once, and tells the player
engine::Task<> ThankFriend(std::string username);

}  // namespace game::SocialPoints
