#include "game/qa/remote/live_page.h"

namespace game {

std::string LivePage(const std::string& base, const std::string& authorization, const Json& iceServers) {
    return R"(<!doctype html>
<meta charset=utf-8>
<meta name=referrer content=no-referrer>
<title>Gravelmaw, live</title>
<style>
body { margin: 0; background: #111; color: #ccc; font: 14px sans-serif }
video { width: 100vw; height: calc(100vh - 24px); display: block; touch-action: none }
</style>
<video autoplay muted playsinline></video>
<span id=figures>Connecting ...</span>
<script type=module>
const headers = {Authorization: )" +
           Json(authorization).Serialize() + R"(}, base = )" + Json(base).Serialize() +
           ", iceServers = " + (iceServers.AsList() ? iceServers.Serialize() : "[]") + R"(
const show = text => document.querySelector('#figures').textContent = text
// randomUUID is missing on pages from another machine
const sessionId = [...crypto.getRandomValues(new Uint8Array(16))].map(byte => byte.toString(16).padStart(2, '0')).join('')
const ask = async (path, body, options) => {
    const answer = await fetch(base + path, {method: 'POST', headers, body: JSON.stringify({sessionId, ...body}), ...options})
    const json = await answer.json()
    if (!answer.ok) throw new Error(json.error)
    return json
}
if (base === '/') history.replaceState(null, '', '/live')
const peer = new RTCPeerConnection({iceServers})
peer.addTransceiver('video', {direction: 'recvonly'})
peer.createDataChannel('viewer')
peer.ontrack = event => document.querySelector('video').srcObject = new MediaStream([event.track])
let figures = {}
peer.ondatachannel = event => event.channel.onmessage = ({data}) => {
    figures = JSON.parse(data)
    if (figures.ended) {
        document.querySelector('video').srcObject = null
        peer.close()
        return show('The player has ended this.')
    }
    const {touches, tw, th, ...told} = figures
    show(Object.entries(told).map(([name, value]) => `${name} ${value}`).join('   '))
}
peer.onconnectionstatechange = () => { if (peer.connectionState === 'failed') show('The line is lost. Ask for the page again.') }

// What is clicked and typed goes to the game, one after the other. Of moves that wait only the last counts.
const waiting = []
let isSending = false
const send = async (path, body) => {
    if (body.action === 'move' && waiting.at(-1)?.[1].action === 'move') waiting.pop()
    waiting.push([path, body])
    if (isSending) return
    for (isSending = true; waiting.length;)  // one that gets lost must not hold up the others
        await ask(...waiting.shift(), {signal: AbortSignal.timeout(3000)}).catch(() => {})
    isSending = false
}
const video = document.querySelector('video')
const point = (event, action) => {
    const scale = Math.min(video.clientWidth / video.videoWidth, video.clientHeight / video.videoHeight)
    const share = (at, room, size) => (at - (room - size * scale) / 2) / (size * scale)
    const x = share(event.offsetX, video.clientWidth, video.videoWidth), y = share(event.offsetY, video.clientHeight, video.videoHeight)
    const isOutside = x < 0 || x > 1 || y < 0 || y > 1
    if (video.videoWidth && !(action === 'down' && (isOutside || figures.flown))) send('input/pointer', {action, x, y, ...action === 'scroll' && {notches: -Math.sign(event.deltaY)}})
}
let finger = null  // the last event of one that is down
video.onpointerdown = event => { video.setPointerCapture(event.pointerId); point(finger = event, 'down') }
video.onpointermove = event => { if (event.buttons) point(finger = event, 'move') }
video.onpointerup = event => { finger = null; point(event, 'up') }
video.onpointercancel = event => { finger = null; point(event, 'cancel') }
video.onwheel = event => { event.preventDefault(); point(event, 'scroll') }
video.oncontextmenu = () => false
const held = new Set
const nameOf = code => code.replace(/^(Key|Digit)/, '').replace(/^(Shift|Control|Alt|Bracket)(Left|Right)$/, '$2$1')
    .replace(/^Arrow(.*)/, '$1Arrow').replace('Equal', 'Equals').replace('Numpad', 'Keypad')
onkeydown = event => {
    if (event.metaKey || ['F5', 'F11', 'F12'].includes(event.key)) return
    event.preventDefault()
    const key = nameOf(event.code), isText = event.key.length === 1 && !event.ctrlKey
    held.add(key)
    send('input/key', {key, action: 'down', text: isText ? event.key : ''})
}
const letGo = key => { if (held.delete(key)) send('input/key', {key, action: 'up'}) }
onkeyup = event => letGo(nameOf(event.code))
onblur = () => held.forEach(letGo)
// Whoever says nothing for a moment is taken to be gone, and all that he held is let go.
setInterval(() => {
    if (isSending) return
    if (held.size) send('input/key', {action: 'hold', keys: [...held]})
    if (finger) point(finger, 'move')
}, 400)
addEventListener('pagehide', () => ask('webrtc-stop', {}, {keepalive: true}))
// Servers between networks may take long, or be gone: what they say later follows.
const late = []
let isAnswered = false
const tell = ({candidate, sdpMLineIndex}) => ask('webrtc-ice', {candidate, sdpMLineIndex}).catch(() => {})
peer.onicecandidate = ({candidate}) => { if (candidate?.candidate) isAnswered ? tell(candidate) : late.push(candidate) }
try {
    await peer.setLocalDescription()
    for (const latest = Date.now() + 1500; peer.iceGatheringState !== 'complete' && Date.now() < latest;)
        await new Promise(resolve => setTimeout(resolve, 20))
    const {sdp} = peer.localDescription
    await peer.setRemoteDescription(await ask('webrtc-offer', {sdp}))
    isAnswered = true
    late.filter(({candidate}) => !sdp.includes(candidate.split(' generation')[0])).forEach(tell)
} catch (error) { show(error.message) }
</script>
)";
}

}  // namespace game
