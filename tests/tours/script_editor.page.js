// Writes a first mode as a player would: from a template, with completion, with a mistake, and with a line that breaks.
// tools/tours reads the service's port from its first line.
import { createRequire } from 'node:module'
import { once } from 'node:events'
import { serve } from '../../server/editor/service.js'

const { chromium } = createRequire(new URL('../../server/editor/package.json', import.meta.url))('playwright-core')
const pictures = process.argv[2]
const { games, server, address } = await serve(0)
console.log(server.address().port)

const until = async (what, condition) => {
    for (const latest = Date.now() + 60_000; !await condition(); await pause(100))
        if (Date.now() > latest) throw new Error(`Waited in vain for ${what}`)
}
const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
const expect = (truth, what) => { if (!truth) throw new Error(what) }

await until('the game', () => games.all.size)
const [game] = games.all.values()
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
const context = await browser.newContext({ viewport: { width: 1440, height: 860 } })
const page = await context.newPage()
page.setDefaultTimeout(60_000)
const errors = []
page.on('pageerror', error => errors.push(error.message))
// A list that has just opened takes no key yet, so that nobody chooses by mistake.
const take = async () => { await pause(300); await page.keyboard.press('Enter') }
const picture = name => page.screenshot({ path: `${pictures}/page_${name}.png` })

try {
    // Pair by the code that the game shows.
    await pause(2000)  // the tour takes a picture of it
    await page.goto(address)
    await page.fill('input', 'WRONG1')
    await page.click('button:has-text("Pair")')
    await page.waitForSelector('text=No game has this code.')
    await page.fill('input', game.code)
    await page.click('button:has-text("Pair")')
    await page.waitForSelector('.welcome')
    await picture('1_welcome')

    // Nobody writes scripts here, and the page says so.
    await page.click('.side >> text=Assistant')
    await page.fill('.assistant textarea', 'A race')
    await page.click('.assistant footer >> text=Write it')
    await page.waitForSelector('.answer >> text=AI help isn\'t available right now.')
    await picture('1_no_assistant')
    await page.click('.side >> text=Help & Docs')

    // A template is where one begins.
    await page.click('.welcome >> text=New game mode')
    await page.waitForSelector('.card')
    await picture('2_templates')
    await page.click('.card:has-text("Blank")')
    await page.fill('dialog input', 'My First Mode')
    await page.click('dialog >> button:has-text("Create")')
    await page.waitForSelector('.cm-content')

    // Completion knows what the game can do.
    await page.click('.cm-content')
    await page.keyboard.press('Control+End')
    await page.keyboard.type('\nOnSec', { delay: 30 })
    await page.waitForSelector('.cm-tooltip-autocomplete >> text=OnSecond')
    await take()
    await page.keyboard.type('Hud.Ban', { delay: 30 })
    await page.waitForSelector('.cm-tooltip-autocomplete >> text=Banner')
    await picture('3_completion')
    await take()
    await page.keyboard.type('(', { delay: 30 })
    await page.waitForSelector('.signature >> text=seconds')
    await page.keyboard.type('"TYPED IN THE PAGE"')
    await page.keyboard.press('End')
    await page.keyboard.type(';')

    // A mistake shows where it is.
    await page.keyboard.type('\nTrucks.Sped(Trucks.Player);')
    await page.waitForSelector('.cm-lintRange-error')
    await page.waitForSelector('.lower .error >> text=Sped')
    await picture('4_mistake')
    for (let i = 0; i < 'Trucks.Sped(Trucks.Player);'.length; i++) await page.keyboard.press('Backspace')
    await page.waitForSelector('text=No problems.')

    // A file beside the script: made, renamed, removed.
    await page.click('[title="More about My First Mode"]')
    await page.click('dialog >> text=Add a file')
    await page.click('dialog >> .card >> nth=0')
    await page.fill('dialog input', 'first')
    await page.click('dialog >> button:has-text("Create")')
    await page.click('[title^="More about first"]')
    await page.click('dialog >> text=Rename')
    await page.fill('dialog input', 'second')
    await page.click('dialog >> footer >> text=Rename')
    await page.waitForSelector('.file:has-text("second")')
    await picture('4_files')
    await page.click('[title^="More about second"]')
    await page.click('dialog >> text=Remove')
    await page.click('dialog >> footer >> text=Remove')
    await page.waitForSelector('.file:has-text("second")', { state: 'detached' })
    await page.click('.name:has-text("My First Mode")')

    // A statement is tried without a script around it.
    await page.click('.lower >> text=Console')
    await page.fill('.try input', '20 + 22')
    await page.press('.try input', 'Enter')
    await page.waitForSelector('.console >> text=42')
    await picture('4_console')
    await page.click('.lower >> text=Problems')

    // Save and drive, without a restart.
    await page.click('.controls >> text=Test')
    await page.waitForSelector('.status.playing')
    await pause(4000)
    await picture('5_testing')

    // The browser has no line: what is typed stays, also when the page is loaded anew.
    const change = async (from, to) => {
        await page.evaluate(() => getSelection().removeAllRanges())
        await page.click(`.cm-line:has-text("${from}")`)
        await page.keyboard.press('Home')
        await page.keyboard.press('Shift+End')
        await page.keyboard.type(`Hud.Banner("${to}");`)
    }
    await context.setOffline(true)
    await page.waitForSelector('.status.lost')
    await change('TYPED IN THE PAGE', 'CHANGED WHILE DRIVING')
    await picture('6_offline')
    await context.setOffline(false)
    await page.reload()
    await page.click('.name:has-text("My First Mode")')
    await page.waitForSelector('.cm-line:has-text("CHANGED WHILE DRIVING")')
    await page.waitForSelector('.tab.unsaved')
    await page.keyboard.press('Control+s')
    await page.waitForSelector('text=Your changes are in the game.')
    await pause(6000)

    // The game loses its line in the middle of a save, and takes the text when it is back.
    await change('CHANGED WHILE DRIVING', 'WELL DONE')
    game.socket.terminate()
    await page.keyboard.press('Control+s')
    await until('the save', async () => !await page.locator('.tab.unsaved').count())
    expect(!errors.length, errors.join('\n'))
    await pause(8000)
    await picture('7_end')
} catch (error) {
    await picture('failed')
    console.error(error.message.split('\n').slice(0, 3).join('\n'), error.stack.split('\n').find(line => line.includes('.page.js')))
    process.exitCode = 1
}
await browser.close()
process.exit()
