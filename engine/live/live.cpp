#include "engine/live/live.h"

#define GST_USE_UNSTABLE_API
#include <gst/app/gstappsrc.h>
#include <gst/gst.h>
#include <gst/sdp/sdp.h>
#include <gst/webrtc/webrtc.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <memory>
#include <mutex>
#include <regex>
#include <span>
#include <string>
#include <string_view>
#include <thread>

struct LiveViewer {
    GstElement *pipeline = nullptr, *pictures = nullptr, *encoder = nullptr, *peer = nullptr;
    GObject* channel = nullptr;
    int width = 0, height = 0;
    std::string answer;
    std::mutex mutex;
    std::string candidates;          // lines for the answer; from threads of the library
    std::atomic<int64_t> heard = 0;  // when something came from the viewer, in microseconds

    int bitrate = 2'500'000, cleanTurns = 0;
    // When the line was last judged, and the packets that had been sent and lost by then
    int64_t judged = 0, sent = 0, lost = 0;
};

namespace {

constexpr auto kGathering = std::chrono::seconds(5);
constexpr int64_t kSilence = 20'000'000;  // microseconds after which a viewer has gone: browsers report every second or so

struct Failure {
    std::string why;
};

// VP8, since every browser has it and encoding it costs little. A viewer who falls behind loses pictures, not time.
constexpr const char* kPipeline =
    "appsrc name=pictures is-live=true do-timestamp=true format=time block=false "
    "! queue leaky=downstream max-size-buffers=2 ! videoconvert "
    "! vp8enc name=encoder deadline=1 cpu-used=8 threads=2 target-bitrate=2500000 keyframe-max-dist=60 "
    "! rtpvp8pay pt=%d picture-id-mode=15-bit "
    "! application/x-rtp,media=video,encoding-name=VP8,clock-rate=90000,payload=%d "
    "! webrtcbin name=peer bundle-policy=max-bundle latency=0";

void OnCandidate(GstElement*, guint line, char* candidate, LiveViewer* viewer) {
    const std::lock_guard lock(viewer->mutex);
    if (line == 0) viewer->candidates += "a=" + std::string(candidate) + "\r\n";  // all media lines share one connection
}

// Asks the peer and waits. The reply is the caller's to free.
GstPromise* Ask(LiveViewer& viewer, const char* what, GstWebRTCSessionDescription* description) {
    GstPromise* const promise = gst_promise_new();
    g_signal_emit_by_name(viewer.peer, what, description, promise);
    gst_promise_wait(promise);
    const GstStructure* const reply = gst_promise_get_reply(promise);
    GError* error = nullptr;
    if (reply && gst_structure_has_field(reply, "error")) gst_structure_get(reply, "error", G_TYPE_ERROR, &error, nullptr);
    if (!error) return promise;
    const Failure failure{std::string(what) + " failed: " + error->message};
    g_error_free(error);
    gst_promise_unref(promise);
    throw failure;
}

int PayloadOf(const std::string& offer) {
    std::smatch found;
    if (!std::regex_search(offer, found, std::regex("a=rtpmap:(\\d{1,3}) VP8/90000")))
        throw Failure{"The viewer takes no VP8"};
    return std::stoi(found[1]);
}

void Start(LiveViewer& viewer, const LiveOffer& offer, int payload) {
    char text[1024];
    std::snprintf(text, sizeof text, kPipeline, payload, payload);
    GError* error = nullptr;
    viewer.pipeline = gst_parse_launch(text, &error);
    if (error) {
        const Failure failure{error->message};
        g_error_free(error);
        throw failure;
    }
    viewer.pictures = gst_bin_get_by_name(GST_BIN(viewer.pipeline), "pictures");
    viewer.encoder = gst_bin_get_by_name(GST_BIN(viewer.pipeline), "encoder");
    viewer.peer = gst_bin_get_by_name(GST_BIN(viewer.pipeline), "peer");
    for (const char* const server : std::span(offer.iceServers, std::size_t(offer.iceServerCount)))
        if (std::string_view(server).starts_with("stun")) {
            g_object_set(viewer.peer, "stun-server", server, nullptr);
        } else {
            gboolean taken = false;
            g_signal_emit_by_name(viewer.peer, "add-turn-server", server, &taken);
        }
    g_signal_connect(viewer.peer, "on-ice-candidate", G_CALLBACK(OnCandidate), &viewer);
    if (gst_element_set_state(viewer.pipeline, GST_STATE_PLAYING) == GST_STATE_CHANGE_FAILURE)
        throw Failure{"The pictures cannot be sent"};
}

void TakeOffer(LiveViewer& viewer, const std::string& text) {
    GstSDPMessage* message = nullptr;
    if (gst_sdp_message_new_from_text(text.c_str(), &message) != GST_SDP_OK) throw Failure{"The offer is damaged"};
    GstWebRTCSessionDescription* const offer = gst_webrtc_session_description_new(GST_WEBRTC_SDP_TYPE_OFFER, message);
    const std::unique_ptr<GstWebRTCSessionDescription, decltype(&gst_webrtc_session_description_free)> kept(
        offer, &gst_webrtc_session_description_free);
    gst_promise_unref(Ask(viewer, "set-remote-description", offer));
}

// Completes the answer with all addresses of this machine, so that nothing has to be sent after it.
void MakeAnswer(LiveViewer& viewer) {
    GstPromise* const promise = Ask(viewer, "create-answer", nullptr);
    GstWebRTCSessionDescription* answer = nullptr;
    gst_structure_get(gst_promise_get_reply(promise), "answer", GST_TYPE_WEBRTC_SESSION_DESCRIPTION, &answer, nullptr);
    gst_promise_unref(promise);
    if (!answer) throw Failure{"There is no answer to this offer"};
    const std::unique_ptr<GstWebRTCSessionDescription, decltype(&gst_webrtc_session_description_free)> kept(
        answer, &gst_webrtc_session_description_free);
    gst_promise_unref(Ask(viewer, "set-local-description", answer));

    const auto latest = std::chrono::steady_clock::now() + kGathering;
    for (GstWebRTCICEGatheringState state{}; state != GST_WEBRTC_ICE_GATHERING_STATE_COMPLETE;) {
        g_object_get(viewer.peer, "ice-gathering-state", &state, nullptr);
        // Goes on with the network addresses that were found by now, which may be enough
        if (std::chrono::steady_clock::now() > latest) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    char* const text = gst_sdp_message_as_text(answer->sdp);
    viewer.answer = text;
    g_free(text);
    const std::lock_guard lock(viewer.mutex);
    if (viewer.candidates.empty()) throw Failure{"No network leads here"};
    // The addresses belong to the first media section, which ends where the next one begins.
    const std::size_t first = viewer.answer.find("m="), next = viewer.answer.find("\r\nm=", first);
    viewer.answer.insert(next == std::string::npos ? viewer.answer.size() : next + 2, viewer.candidates);
}

GstPadProbeReturn OnPacket(GstPad*, GstPadProbeInfo*, void* viewer) {
    static_cast<LiveViewer*>(viewer)->heard = g_get_monotonic_time();
    return GST_PAD_PROBE_OK;
}

// A browser that was closed says nothing, and the library would send to it for ever.
void ListenFor(LiveViewer& viewer) {
    viewer.heard = g_get_monotonic_time();
    GstIterator* const sources = gst_bin_iterate_all_by_element_factory_name(GST_BIN(viewer.peer), "nicesrc");
    gst_iterator_foreach(
        sources,
        [](const GValue* source, void* data) {
            GstPad* const pad = gst_element_get_static_pad(GST_ELEMENT(g_value_get_object(source)), "src");
            gst_pad_add_probe(pad, GstPadProbeType(GST_PAD_PROBE_TYPE_BUFFER | GST_PAD_PROBE_TYPE_BUFFER_LIST), &OnPacket,
                              data, nullptr);
            gst_object_unref(pad);
        },
        &viewer);
    gst_iterator_free(sources);
}

void Close(LiveViewer* viewer) {
    if (viewer->pipeline) gst_element_set_state(viewer->pipeline, GST_STATE_NULL);
    if (viewer->channel) g_object_unref(viewer->channel);
    for (GstElement* const element : {viewer->pictures, viewer->encoder, viewer->peer, viewer->pipeline})
        if (element) gst_object_unref(element);
    delete viewer;
}

LiveViewer* Open(const LiveOffer* offer, char* why, int whySize) {
    auto* const viewer = new LiveViewer;
    try {
        GError* error = nullptr;
        if (!gst_init_check(nullptr, nullptr, &error)) throw Failure{error ? error->message : "GStreamer does not start"};
        const std::string description = offer->description;
        Start(*viewer, *offer, PayloadOf(description));
        TakeOffer(*viewer, description);
        if (description.find("m=application") != std::string::npos)
            g_signal_emit_by_name(viewer->peer, "create-data-channel", "camera-metadata", nullptr, &viewer->channel);
        MakeAnswer(*viewer);
        ListenFor(*viewer);
        return viewer;
    } catch (const Failure& failure) {
        std::snprintf(why, std::size_t(whySize), "%s", failure.why.c_str());
        Close(viewer);
        return nullptr;
    }
}

const char* Answer(LiveViewer* viewer) { return viewer->answer.c_str(); }

void AddCandidate(LiveViewer* viewer, int line, const char* candidate) {
    g_signal_emit_by_name(viewer->peer, "add-ice-candidate", guint(line), candidate);
}

void SetSize(LiveViewer& viewer, int width, int height) {
    viewer.width = width, viewer.height = height;
    GstCaps* const caps =
        gst_caps_new_simple("video/x-raw", "format", G_TYPE_STRING, "RGBA", "width", G_TYPE_INT, width, "height", G_TYPE_INT,
                            // No fixed rate: pictures arrive when they are drawn
                            height, "framerate", GST_TYPE_FRACTION, 0, 1, nullptr);
    gst_app_src_set_caps(GST_APP_SRC(viewer.pictures), caps);
    gst_caps_unref(caps);
}

// ---- As many bits as the way to the viewer bears

struct Packets {
    int64_t sent = 0, lost = 0;
};

gboolean Count(GQuark, const GValue* value, void* packets) {
    if (!GST_VALUE_HOLDS_STRUCTURE(value)) return true;
    const GstStructure* const report = gst_value_get_structure(value);
    GstWebRTCStatsType type{};
    gst_structure_get(report, "type", GST_TYPE_WEBRTC_STATS_TYPE, &type, nullptr);
    const auto read = [&](const char* name, int64_t& into) {
        const GValue* const found = gst_structure_get_value(report, name);
        GValue number = G_VALUE_INIT;
        g_value_init(&number, G_TYPE_INT64);
        if (found && g_value_transform(found, &number)) into = g_value_get_int64(&number);
    };
    if (type == GST_WEBRTC_STATS_OUTBOUND_RTP) read("packets-sent", static_cast<Packets*>(packets)->sent);
    if (type == GST_WEBRTC_STATS_REMOTE_INBOUND_RTP) read("packets-lost", static_cast<Packets*>(packets)->lost);
    return true;
}

Packets CountPackets(LiveViewer& viewer) {
    Packets packets;
    GstPromise* const promise = gst_promise_new();
    g_signal_emit_by_name(viewer.peer, "get-stats", nullptr, promise);
    gst_promise_wait(promise);
    if (const GstStructure* const reply = gst_promise_get_reply(promise)) gst_structure_foreach(reply, &Count, &packets);
    gst_promise_unref(promise);
    return packets;
}

// Down at once when packets are lost, up again slowly.
void Judge(LiveViewer& viewer, double loss) {
    constexpr int kLeast = 200'000, kMost = 6'000'000, kTurns = 3;
    const int before = viewer.bitrate;
    viewer.cleanTurns = loss < 0.005 ? viewer.cleanTurns + 1 : 0;
    if (loss > 0.05) viewer.bitrate = std::max(before / 2, kLeast);
    else if (loss > 0.02) viewer.bitrate = std::max(before / 5 * 4, kLeast);
    else if (viewer.cleanTurns == kTurns) viewer.bitrate = std::min(before / 20 * 23, kMost), viewer.cleanTurns = 0;
    if (viewer.bitrate != before) g_object_set(viewer.encoder, "target-bitrate", viewer.bitrate, nullptr);
}

void Adapt(LiveViewer& viewer) {
    constexpr int64_t kPause = 2'000'000;  // microseconds
    if (g_get_monotonic_time() - viewer.judged < kPause) return;
    viewer.judged = g_get_monotonic_time();
    const Packets now = CountPackets(viewer);
    if (now.sent > viewer.sent && viewer.sent > 0)
        Judge(viewer, double(std::max(now.lost - viewer.lost, int64_t(0))) / double(now.sent - viewer.sent));
    viewer.sent = now.sent, viewer.lost = now.lost;
}

bool Show(LiveViewer* viewer, const void* pixels, int width, int height) {
    GstWebRTCPeerConnectionState state{};
    g_object_get(viewer->peer, "connection-state", &state, nullptr);
    if (state == GST_WEBRTC_PEER_CONNECTION_STATE_FAILED || state == GST_WEBRTC_PEER_CONNECTION_STATE_CLOSED) return false;
    if (g_get_monotonic_time() - viewer->heard > kSilence) return false;
    if (state == GST_WEBRTC_PEER_CONNECTION_STATE_CONNECTED) Adapt(*viewer);
    if (width != viewer->width || height != viewer->height) SetSize(*viewer, width, height);
    const std::size_t row = std::size_t(viewer->width) * 4;
    GstBuffer* const buffer = gst_buffer_new_allocate(nullptr, row * std::size_t(viewer->height), nullptr);
    GstMapInfo map;
    if (!gst_buffer_map(buffer, &map, GST_MAP_WRITE)) return gst_buffer_unref(buffer), true;
    for (int y = 0; y < viewer->height; y++)
        std::memcpy(map.data + row * std::size_t(y),
                    static_cast<const char*>(pixels) + row * std::size_t(viewer->height - 1 - y), row);
    gst_buffer_unmap(buffer, &map);
    return gst_app_src_push_buffer(GST_APP_SRC(viewer->pictures), buffer) == GST_FLOW_OK;
}

void Tell(LiveViewer* viewer, const char* text) {
    if (!viewer->channel) return;
    GstWebRTCDataChannelState state{};
    g_object_get(viewer->channel, "ready-state", &state, nullptr);
    if (state == GST_WEBRTC_DATA_CHANNEL_STATE_OPEN) g_signal_emit_by_name(viewer->channel, "send-string", text);
}

constexpr LiveLibrary kLibrary{&Open, &Answer, &AddCandidate, &Show, &Tell, &Close};

}  // namespace

const LiveLibrary* OpenLiveLibrary() { return &kLibrary; }
