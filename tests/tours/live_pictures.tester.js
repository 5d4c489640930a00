const {look, until, expect, pause} = require('./tester')
const {chromium} = require('../../server/editor/node_modules/playwright-core')

look(async game => {
    if ((await game.fetchIt('/webrtc-quality')).status === 501) {
        console.log('This machine has no GStreamer: there are single pictures')
        await game.picture('/capture', 'single.jpg')
        return
    }
    const {url} = await game.ask('/live', '')
    const browser = await chromium.launch({executablePath: '/usr/bin/chromium', args: ['--no-sandbox']})
    try {
        const page = await browser.newPage({viewport: {width: 854, height: 504}})
        await page.goto(url)
        const seen = () => page.evaluate(() => {
            const video = document.querySelector('video'), canvas = document.createElement('canvas')
            canvas.width = 16, canvas.height = 9
            if (!video.videoWidth) return {width: 0}
            canvas.getContext('2d').drawImage(video, 0, 0, 16, 9)
            return {width: video.videoWidth, pixels: [...canvas.getContext('2d').getImageData(0, 0, 16, 9).data].join()}
        })
        const first = await until('a film', async () => { const now = await seen(); return now.width && now })
        await until('a picture that moves', async () => (await seen()).pixels !== first.pixels)
        await until('the figures', () => page.evaluate(() => /fps/.test(document.querySelector('#figures').textContent)))
        await page.screenshot({path: `${game.pictures}/browser.png`})

        // Keys and clicks reach the game.
        const does = async action => expect((await game.ask('/action', action)).ok, JSON.stringify(action))
        await page.locator('video').focus()
        // Repeated, since the page gives up if a busy game doesn't answer soon.
        const arrives = (what, send, then) => until(what, async () => {
            await send()
            return (await game.fetchIt('/action', {action: then, text: 'RESUME RUN', seconds: 3})).ok
        })
        await arrives('a key', () => page.keyboard.press('Escape'), 'waitfor')
        await pause(500)
        await page.screenshot({path: `${game.pictures}/browser_paused.png`})
        await arrives('a click', () => page.mouse.click(427, 170), 'waitfornot')
        // Makes the film smaller and slower over the same connection, then shows the tester's own camera.
        await game.ask('/webrtc-quality', {width: 320, height: 180, fps: 10})
        await until('a smaller film', async () => (await seen()).width < 330)
        await game.ask('/scene-camera/start', '')
        await game.ask('/scene-camera/fly', {forward: -40, up: 30})
        await game.ask('/scene-camera/look', {deltaY: -67})
        await game.ask('/webrtc-quality', {width: 720, height: 404, fps: 30})
        // The size is smaller when memory is short.
        await until('a larger film', async () => (await seen()).width > (await game.ask('/webrtc-quality')).edge - 10)
        await pause(500)
        await page.screenshot({path: `${game.pictures}/browser_flown.png`})

        expect((await fetch(url)).status === 401, 'the page opens once')
        expect((await game.fetchIt('/webrtc-offer', {sessionId: 'x', sdp: 'nonsense'})).status === 400, 'a damaged offer')
        expect((await game.fetchIt('/webrtc-offer', {sdp: 'v=0'})).status === 400, 'an offer of nobody')
        await page.close({runBeforeUnload: false})
        await until('an empty room', async () => (await game.ask('/webrtc-quality')).peers === 0)
    } finally { await browser.close() }
})
