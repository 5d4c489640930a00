// Has a mode written, as a player would who knows no code. The model is script_assistant.model.js.
import { createRequire } from 'node:module'
import { serve } from '../../server/editor/service.js'

const { chromium } = createRequire(new URL('../../server/editor/package.json', import.meta.url))('playwright-core')
const pictures = process.argv[2]
const { games, server, address } = await serve(0)
console.log(server.address().port)

const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
while (!games.all.size) await pause(100)
const [game] = games.all.values()
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
const page = await browser.newPage({ viewport: { width: 1440, height: 860 }, locale: 'es-419' })
page.setDefaultTimeout(120_000)
const picture = name => page.screenshot({ path: `${pictures}/page_${name}.png` })
const errors = []
page.on('pageerror', error => errors.push(error.message))

const ask = async (what, words) => {
    await page.click(`.offers >> text=${what}`)
    await page.fill('.assistant textarea', words)
    await page.click('.assistant footer >> .primary')
}

try {
    await page.goto(`${address}/?code=${game.code}`)
    await page.waitForSelector('.welcome')
    await page.click('text=Say what you want')
    await page.check('.screen input')
    await ask('New game mode', 'Who is fast enough first wins')
    await page.click('.question >> text=300 km/h')
    await picture('0_asked')
    await page.click('.answer >> text=Go on')
    await page.waitForSelector('.steps >> text=Compiling')
    await picture('1_writing')
    await page.waitForSelector('.answer >> text=Reach 300 km/h before the time is up.')
    await picture('2_written')
    const isLost = route => route.fulfill({ status: 502, json: { error: 'The game can\'t be reached.' } })
    await page.route('**/api/file', isLost)
    await page.click('.answer >> text=Take it')
    await page.waitForSelector('.toast.error')
    await page.unroute('**/api/file')
    await page.click('.answer >> text=Take it')
    await page.waitForSelector('.answer >> text=It is in your level.')
    if (await page.locator('.name:has-text("Speed Run")').count() !== 1) throw new Error('It was made twice.')
    await page.waitForSelector('text=No problems.')
    await page.click('.controls >> text=Test')
    await page.waitForSelector('.status.playing')
    await pause(3000)
    await picture('3_driven')

    await page.uncheck('.screen input')
    await ask('Change Speed Run', 'Greet me otherwise')
    await page.click('.answer >> text=Take it')
    await page.waitForSelector('.cm-line:has-text("CHANGED FOR YOU")')
    await page.waitForSelector('.answer >> text=It is in your level.')
    await ask('Explain it', 'How do I win?')
    await page.waitForSelector('.answer strong >> text=300')
    await picture('4_explained')

    // The game goes while it works.
    await page.route('**/api/ai*', route => route.request().method() === 'POST' ? route.fulfill({ status: 202, json: {} }) : isLost(route))
    await ask('Explain it', 'And now?')
    await page.waitForSelector('.status.lost')
    await page.click('.assistant >> text=Cancel')
    await page.waitForSelector('.answer >> text=The request was cancelled.')
    await page.waitForSelector('.assistant footer >> .primary:enabled')
    if (errors.length) throw new Error(errors.join('\n'))
    await pause(8000)
} catch (error) {
    await picture('failed')
    console.error(error.message.split('\n').slice(0, 3).join('\n'), error.stack.split('\n').find(line => line.includes('.page.js')))
    process.exitCode = 1
}
await browser.close()
process.exit()
