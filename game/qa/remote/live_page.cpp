#include "game/qa/remote/live_page.h"

#include "game/framework/io/json.h"

namespace game {

std::string LivePage(const std::string& base, const std::string& authorization) {
    return R"(<!doctype html>
<meta charset=utf-8>
<meta name=referrer content=no-referrer>
<title>Gravelmaw, live</title>
<style>
body { margin: 0; background: #111; color: #ccc; font: 14px sans-serif }
video { width: 100vw; height: calc(100vh - 24px); display: block }
</style>
<video autoplay muted playsinline></video>
<span id=figures>Connecting ...</span>
<script type=module>
const headers = {Authorization: )" +
           Json(authorization).Serialize() + R"(}, base = )" + Json(base).Serialize() + R"(
const show = text => document.querySelector('#figures').textContent = text
const sessionId = crypto.randomUUID()
const ask = async (path, body) => {
    const answer = await fetch(base + path, {method: 'POST', headers, body: JSON.stringify({sessionId, ...body}), keepalive: true})
    const json = await answer.json()
    if (!answer.ok) throw new Error(json.error)
    return json
}
if (base === '/') history.replaceState(null, '', '/live')
const peer = new RTCPeerConnection()
peer.addTransceiver('video', {direction: 'recvonly'})
peer.createDataChannel('viewer')
peer.ontrack = event => document.querySelector('video').srcObject = new MediaStream([event.track])
peer.ondatachannel = event => event.channel.onmessage = ({data}) =>
    show(Object.entries(JSON.parse(data)).map(([name, value]) => `${name} ${value}`).join('   '))
peer.onconnectionstatechange = () => { if (peer.connectionState === 'failed') show('The line is lost. Ask for the page again.') }
addEventListener('pagehide', () => ask('webrtc-stop'))
try {
    await peer.setLocalDescription()
    while (peer.iceGatheringState !== 'complete') await new Promise(resolve => setTimeout(resolve, 20))
    await peer.setRemoteDescription(await ask('webrtc-offer', {sdp: peer.localDescription.sdp}))
} catch (error) { show(error.message) }
</script>
)";
}

}  // namespace game
