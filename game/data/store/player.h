#pragma once

#include <functional>
#include <string_view>

// The player's cash, and the profile as a whole.
namespace game::Database {

void Save();         // the profile, and a copy of the store for the cloud
void SaveProfile();  // failures are logged
// All that `change` stores, cash and records alike, is saved: or, if the program is killed meanwhile, none of it.
void SaveTogether(const std::function<void()>& change);

void EarnCash(int value, std::string_view source);
void SpendCash(int value, std::string_view itemID, std::string_view itemCategory, std::string_view itemName);

bool ConfirmDatabase();  // false: the store cannot be read. Then the player was asked to start the game again

}  // namespace game::Database
