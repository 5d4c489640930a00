// Opens the page that the game itself serves, and tries to reach it like a stranger.
import { request } from 'node:http'
import { networkInterfaces } from 'node:os'
import { withPage } from './browser.js'

const answerTo = (address, headers) => new Promise(resolve => {
    const asked = request(`${address}/api/tree`, { headers, timeout: 5000 }, answer => resolve(answer.resume().statusCode))
    asked.on('error', () => resolve('nobody')).on('timeout', () => asked.destroy()).end()
})
const expect = (truth, what) => { if (!truth) throw new Error(what) }

await withPage(async ({ page, picture, toured, address, invitation, make }) => {
    expect(await answerTo(address, {}) === 403, 'Other users of this machine can change the scripts')
    expect(await answerTo(address, { Origin: 'https://stranger.example.org' }) === 403, 'It answers other pages')
    expect(await answerTo(address, { Host: 'stranger.example.org' }) === 403, 'It answers to other names')
    const port = new URL(address).port
    for (const { address: own, family, internal } of Object.values(networkInterfaces()).flat())
        if (!internal && family === 'IPv4') expect(await answerTo(`http://${own}:${port}`, {}) === 'nobody', 'It answers other machines')

    await page.goto(`${invitation}#Level%2FModes%2FBlank.cs`)  // the address that the button "Edit the code" opens
    await page.waitForSelector('.tab.on:has-text("Blank")')
    expect((await (await fetch(invitation)).text()).startsWith('Open this page from the game'), 'An invitation holds twice')
    await page.goto('about:blank')
    await page.goto(address)
    await page.waitForSelector('.welcome')
    await make('Blank', 'Mine')
    await page.click('.cm-content')
    await page.keyboard.press('Control+End')
    await page.keyboard.type('\nvoid Update() { Hud.Text("a", "FROM THIS MACHINE"); }')
    await page.waitForSelector('text=No problems.')
    await page.click('.controls >> text=Test')
    await toured('driven')
    await picture('1')

    // The mode gets another name in the game, after something was typed here. That must reach the mode all the same.
    await page.click('.name:has-text("Blank")')
    await page.click('.tab.on:has-text("Blank")')
    await page.click('.cm-content')
    await page.keyboard.press('Control+End')
    await page.keyboard.type('\nvoid LateUpdate() { Hud.Text("b", "KEPT UNDER IT", "bottom-left"); }')
    await page.waitForSelector('.tab.unsaved')
    await page.click('.controls >> text=Stop')
    await page.waitForSelector('.tab.on:has-text("New Name")')
    await page.click('.controls >> text=Test')
    await toured('renamed')
}, { alone: true })
