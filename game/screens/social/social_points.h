#pragma once

#include <functional>
#include <string>

#include "engine/core/task.h"

// Points for showing the game around, which open parts for trucks. They are with the account.
namespace game::SocialPoints {

int Claimed();    // those of the player; 0 without an account
int Unclaimed();  // those that the backend keeps for the player

// When the reward of this name can be had again, in seconds from now; 0: it can. All follow the clock of the machine.
double CooldownLeft(const std::string& key, int cooldown);

// For what the player has just done. They are told. False: it was too soon, or it failed.
engine::Task<bool> ReceiveReward(std::string key, int points, int cooldown);
engine::Task<bool> ReceiveUnclaimed();

// Testers get points without doing anything for them, and sooner again.
bool IsDebugMode();
bool DebugClaimGate(std::function<void()> claim);  // true: a tester plays, and is asked instead

engine::Task<> ThankFriend(std::string username);  // who invited the player gets points for it, once. The player is told

}  // namespace game::SocialPoints
