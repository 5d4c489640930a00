// Every test program begins here. An error in the log fails the test that caused it, unless the test expects it: then it holds a
// `Logged` meanwhile.
#include <errno.h>
#include <gtest/gtest.h>

#include <exception>
#include <iostream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/error.h"
#include "engine/core/log.h"

namespace engine {
namespace {

// Templates of trucks contain components from all areas of the game. Only the program with all tests has them all.
bool IsOfHigherFloor(const LogEntry& entry) {
    return entry.message.contains("There is no Component") && std::string_view(program_invocation_short_name) != "test_game";
}

class UnexpectedErrors final : public testing::EmptyTestEventListener, LogWriter {
    void OnTestStart(const testing::TestInfo&) override { former_ = Log::SetWriter(this); }

    void Write(const LogEntry& entry) override {  // from any thread, but one at a time
        former_->Write(entry);
        const bool isError = entry.kind != LogKind::Info && entry.kind != LogKind::Warning;
        if (isError && !IsOfHigherFloor(entry)) errors_.push_back(entry.message);
    }

    // Called while the error that has ended a test is still being handled.
    void OnTestPartResult(const testing::TestPartResult& result) override {
        if (!result.failed() || !std::current_exception()) return;
        try {
            throw;
        } catch (const Error& error) {
            std::cerr << error.Stack().Text();
        } catch (...) {
        }
    }

    void OnTestEnd(const testing::TestInfo&) override {
        Log::SetWriter(former_);
        for (const std::string& error : std::exchange(errors_, {})) ADD_FAILURE() << "Logged: " << error;
    }

    LogWriter* former_ = nullptr;
    std::vector<std::string> errors_;
};

}  // namespace
}  // namespace engine

int main(int count, char** values) {
    setenv("LC_ALL", "C", 1);  // tests name texts in English, whatever the machine speaks
    testing::InitGoogleTest(&count, values);
    testing::UnitTest::GetInstance()->listeners().Append(new engine::UnexpectedErrors);  // the list owns the object
    return RUN_ALL_TESTS();
}
