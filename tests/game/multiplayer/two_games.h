#pragma once

#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <deque>

#include "engine/assets/assets.h"
#include "engine/net/session/line.h"
#include "engine/net/session/session.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/level.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/multiplayer/truck/network_truck.h"
#include "game/qa/multiplayer/open_session.h"
#include "tests/engine_test.h"

namespace game {

// The game can have only one session and one world, so the guest is a second process that runs the same test. Both take each
// frame together, and their packets are exchanged between frames with a delay of 50 ms in each direction. No real time is
// involved, so every run is the same. Both must run the same number of frames. A failure in the guest makes the host's test
// fail.
class TwoGamesTest : public engine::EngineTest {
protected:
    TwoGamesTest()
        : EngineTest({.content = {"content", "tests/game/multiplayer/content"}, .pictures = false, .firstScene = false}) {
        engine::Instantiate(*engine::Assets::Load<engine::SceneObject>("FlatGround"));
        isGuest_ ? BeGuest() : StartGuest();
        for (const engine::Task<> opening = Database::OpenAsync(); !opening.Done();) Frame();
        Level::current = &engine::SceneObject::Create("Level").Add<Level>();
    }
    ~TwoGamesTest() override {
        engine::Destroy(FusionUtility::instance ? &FusionUtility::instance->GetObject() : nullptr);
        Frame();
        engine::Line::standIn = {};
        Database::Close();
        close(socket_);
        int status = 0;
        if (!isGuest_) waitpid(guest_, &status, 0);
        EXPECT_EQ(status, 0) << "The guest has failed";
    }

    const bool isGuest_ = std::getenv(kSocket);
    engine::Vec3 othersTruePosition_;  // the real position of the other player's truck in the same frame

    void Play(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60); frame++) Frame(), Exchange();
    }

    // Enters the session with a truck, which takes 2 s. Only the named side does that.
    void Enter(bool guest, int truckOID, engine::Vec3 at) {
        const engine::Task<NetworkPlayer*> entering =
            guest == isGuest_ ? EnterOpenSession("arena") : engine::Task<NetworkPlayer*>();
        Play(1);
        if (guest == isGuest_) {
            NetworkPlayer::local->SpawnTruck(at + engine::Vec3{0, 1, 0}, {}, Database::Truck(truckOID));
            TruckRoot& truck = *NetworkTruck::local->carController;
            truck.Initialise(true);
            truck.MoveToGround(at + engine::Vec3{0, 1, 0}, {});
        }
        Play(1);
    }

    static NetworkTruck* TruckOf(int player) {
        const NetworkPlayer* const owner = NetworkPlayer::GetPlayer(engine::PlayerRef{player});
        return owner ? owner->Truck() : nullptr;
    }

    void CutGuestsLine() { lost_ = true; }

private:
    static constexpr const char* kSocket = "TWO_GAMES_SOCKET";
    static constexpr int kFramesLate = 3;

    struct Packet {
        int due = 0, channel = 0;
        engine::Bytes bytes = {};
    };
    using Queue = std::deque<Packet>;

    struct GuestLine final : engine::Line {
        TwoGamesTest& test;

        explicit GuestLine(TwoGamesTest& test) : test(test) { test.line_ = ++test.lines_, test.lost_ = false; }
        ~GuestLine() override { test.line_ = 0, test.in_.clear(), test.out_.clear(); }
        void Send(int channel, bool, engine::Span bytes) override {
            test.out_.push_back({test.frame_ + kFramesLate, channel, {bytes.begin(), bytes.end()}});
        }
        std::optional<Arrival> Take() override {
            if (test.in_.empty() || test.lost_) return {};
            Packet next = std::move(test.in_.front());
            test.in_.pop_front();
            return Arrival{next.channel, std::move(next.bytes)};
        }
        bool Lost() const override { return test.lost_; }
    };

    void BeGuest() {
        socket_ = std::atoi(std::getenv(kSocket));
        engine::Line::standIn = [this](const std::string&) { return std::make_unique<GuestLine>(*this); };
    }

    void StartGuest() {
        int ends[2];
        socketpair(AF_UNIX, SOCK_STREAM, 0, ends);
        socket_ = ends[0];
        const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
        std::string self = "/proc/self/exe", brief = "--gtest_brief=1";
        std::string filter = std::string("--gtest_filter=") + test.test_suite_name() + "." + test.name();
        char* const arguments[] = {self.data(), filter.data(), brief.data(), nullptr};
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_addclose(&actions, socket_);
        setenv(kSocket, std::to_string(ends[1]).c_str(), 1);
        EXPECT_EQ(posix_spawn(&guest_, self.c_str(), &actions, nullptr, arguments, environ), 0);
        unsetenv(kSocket);
        posix_spawn_file_actions_destroy(&actions);
        close(ends[1]);
    }

    struct Head {
        int line = 0, packets = 0;
        engine::Vec3 truck = {};
    };
    void Write(const auto& plain) const { send(socket_, &plain, sizeof plain, MSG_NOSIGNAL); }
    template <class T> T Read() const {  // zeros if the other process has ended
        T plain{};
        recv(socket_, &plain, sizeof plain, MSG_WAITALL);
        return plain;
    }

    void Tell() {
        const auto due = std::ranges::count_if(out_, [&](const Packet& packet) { return packet.due <= frame_; });
        Write(Head{line_, int(due), NetworkTruck::local ? NetworkTruck::local->GetTransform().Position() : engine::Vec3()});
        for (int i = 0; i < due; i++, out_.pop_front()) {
            Write(out_.front().channel), Write(out_.front().bytes.size());
            send(socket_, out_.front().bytes.data(), out_.front().bytes.size(), MSG_NOSIGNAL);
        }
    }
    int Hear() {
        const auto head = Read<Head>();
        othersTruePosition_ = head.truck;
        for (int i = 0; i < head.packets; i++) {
            Packet& packet = in_.emplace_back(0, Read<int>());
            packet.bytes.resize(Read<std::size_t>());
            recv(socket_, packet.bytes.data(), packet.bytes.size(), MSG_WAITALL);
        }
        return head.line;
    }

    // Exchanges the packets of a frame. The relay is inside the host's process, so the host passes on the guest's packets.
    void Exchange() {
        frame_++;
        if (isGuest_) return Tell(), void(Hear());
        if (const int line = Hear(); std::exchange(line_, line) != line) {
            toRelay_ = line ? engine::Line::Open("") : nullptr;
            out_.clear();
        }
        for (const Packet& packet : std::exchange(in_, {})) toRelay_->Send(packet.channel, true, packet.bytes);
        while (auto arrival = toRelay_ ? toRelay_->Take() : std::nullopt)
            out_.push_back({frame_ + kFramesLate, arrival->channel, std::move(arrival->packet)});
        Tell();
    }

    int socket_ = -1, frame_ = 0;
    int line_ = 0, lines_ = 0;  // the number of the guest's present connection; 0: none
    bool lost_ = false;
    pid_t guest_ = 0;
    Queue in_, out_;
    std::unique_ptr<engine::Line> toRelay_;
};

}  // namespace game
