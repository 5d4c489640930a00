#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

class TrickMachine;

// The base of events in which one number of a truck, such as its best combo, decides. What it was before GO doesn't count. Bots
// get a random result, which they reach steadily.
class StatWindowMode : public EventModeBase {
public:
    virtual int ReadStat(const EventTruck&) const = 0;
    virtual std::string FormatValue(int value) const { return std::to_string(value); }
    virtual int BotSimTarget() const;                                 // the result that a bot will reach by the end
    virtual bool IsRunningMax() const { return false; }               // the highest value counts; false: values add up
    virtual bool IsSettled(const EventTruck&) const { return true; }  // false: the truck may still lose what it shows
    // Resets the maximum that the player's truck has reached, at the start
    virtual void ResetLocalRunningMax(TrickMachine&) const {}

    bool ContributesRecord() const override { return true; }
    bool HasNavObjective() const override { return false; }
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    std::string StatusText(const Context&, const Participant& self) const override { return FormatValue(self.score); }
    std::string FormatRowValue(const Participant& p) const override { return FormatValue(p.score); }
};

}  // namespace game
