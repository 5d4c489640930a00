const {execFileSync, spawn} = require('node:child_process')
const {once} = require('node:events')
const {dirname} = require('node:path')
const {look, until, expect} = require('./tester')
const {chromium} = require('../../server/editor/node_modules/playwright-core')

look(async game => {
    if ((await game.fetchIt('/webrtc-quality')).status === 501) return console.log('This machine has no GStreamer')
    const {name} = await game.ask('/'), service = dirname(process.env.GRAVELMAW_QA_REPORTS)
    await until('the game at its service', () => execFileSync('server/qa/ask', [service], {encoding: 'utf8'}).includes(name))
    const watch = spawn('server/qa/watch', [service, name], {stdio: ['ignore', 'pipe', 'inherit']})
    const browser = await chromium.launch({executablePath: '/usr/bin/chromium', args: ['--no-sandbox']})
    try {
        const url = String((await once(watch.stdout, 'data'))[0]).trim()
        expect((await fetch(new URL('/', url))).status === 404, 'nobody gets in without the whole address')
        const page = await browser.newPage({viewport: {width: 854, height: 504}})
        const opened = page.goto(url, {timeout: 120_000})
        await until('the player to let him in', async () => {
            // Repeated, since a dialog accepts no clicks while it opens.
            await game.fetchIt('/action', {action: 'click', name: 'confirm'})
            return (await game.fetchIt('/action', {action: 'exists', name: 'chip', seconds: 3, required: true})).ok
        })
        await opened
        await until('a film', () => page.evaluate(() => document.querySelector('video')?.videoWidth > 0).catch(() => false))
        await page.screenshot({path: `${game.pictures}/browser.png`})

        // Visitors can hide the interface, but not the button that sends them away, and only for a while.
        const visit = (path, body = '') => JSON.parse(execFileSync('server/qa/ask', [service, name, path, body], {encoding: 'utf8'}))
        visit('/scene-camera/start')
        visit('/scene-camera/ui', '{"visible":false}')
        const isHidden = async () => (await game.ask('/scene-camera/state')).uiHidden
        expect(await isHidden(), 'no interface')
        await game.picture('/capture?scale=1', 'hidden.jpg')

        const peers = async () => (await game.ask('/webrtc-quality')).peers
        expect(await peers() === 1, 'somebody watches')
        await game.ask('/action', {action: 'click', name: 'chip'})  // the button TAP TO DISCONNECT
        expect(!await isHidden(), 'the interface is back')
        await until('the end of the film', async () => await peers() === 0)
        await until('why', () => page.evaluate(() => document.querySelector('#figures').textContent === 'The player has ended this.'))
    } finally {
        watch.kill()
        await browser.close()
    }
})
