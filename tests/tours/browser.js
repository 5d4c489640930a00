// Helpers for the programs that accompany tours: the service, the game that connects to it, and a browser with the script
// editor's page.
//     await withPage(async ({ page, toured }) => { ... await toured('1_driven') })
// tools/tours reads the service's port from the first line of output, and prints errors.
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { serve } from '../../server/editor/service.js'

const { chromium } = createRequire(new URL('../../server/editor/package.json', import.meta.url))('playwright-core')

const patience = Number(process.env.patience ?? 1)  // the factor for all time limits. It is higher with a sanitizer

export const pause = ms => new Promise(resolve => setTimeout(resolve, ms))
export const until = async (what, condition) => {
    for (const latest = Date.now() + 300_000 * patience; !await condition(); await pause(100))
        if (Date.now() > latest) throw new Error(`Waited in vain for ${what}`)
}

// Waits until the tour has taken the picture with this name. So both stay in step, however busy the machine is.
const toured = name => until(`the tour's ${name}`, () => existsSync(`${process.argv[2]}/${name}.png`))

async function pairedGame() {
    const { games, server, address } = await serve(0)
    console.log(server.address().port)
    await until('the game', () => games.all.size)
    const [game] = games.all.values()
    return { games, game, address }
}

// The game itself serves the page here, and there is no desktop on which it could open a browser.
async function gameAlone() {
    console.log('local')
    const said = () => existsSync(`${process.argv[2]}/log`) && /this is not opened: (\S+)\n/.exec(readFileSync(`${process.argv[2]}/log`, 'utf8'))?.[1]
    await until('the game', said)
    return { game: {}, address: new URL(said()).origin, invitation: said() }
}

export async function withPage(play, { alone, ...look } = {}) {
    const { games, game, address, invitation } = await (alone ? gameAlone() : pairedGame())
    const browser = await chromium.launch({ executablePath: '/usr/bin/chromium', args: ['--no-sandbox'] })
    const context = await browser.newContext({ viewport: { width: 1440, height: 860 }, ...look })
    const page = await context.newPage()
    page.setDefaultTimeout(120_000 * patience)
    const errors = []
    page.on('pageerror', error => errors.push(error.message))
    // On a busy machine, the list of completions comes later than the typed letters, and sometimes has to be requested
    // again.
    const offered = word => until(`the word ${word}`, () => page.locator(`.cm-tooltip-autocomplete >> text=${word}`).first().waitFor({ timeout: 5000 })
        .then(() => true, () => page.keyboard.press('Control+Space').then(() => false)))
    // The first End stops where the line is wrapped, and that depends on the machine's fonts.
    const toLineEnd = async line => {
        if (line) await page.click(`.cm-line:has-text("${line}")`)
        for (let i = 0; i < 2; i++) await page.keyboard.press('End')
    }
    const picture = name => page.screenshot({ path: `${process.argv[2]}/page_${name}.png` })
    const enter = async () => {
        await page.goto(`${address}/?code=${game.code}`)
        await page.waitForSelector('.welcome')
    }
    // Creates a script from a template.
    const make = async (template, name) => {
        await page.click('.welcome >> text=New game mode')
        await page.click(`.card:has-text("${template}")`)
        await page.fill('dialog input', name)
        await page.click('dialog >> button:has-text("Create")')
        await page.waitForSelector('.cm-content')
    }
    try {
        await play({ page, context, games, game, address, invitation, picture, toured, enter, make, offered, toLineEnd })
        if (errors.length) throw new Error(errors.join('\n'))
    } catch (error) {
        await picture('failed')
        console.error(error.message.split('\n').slice(0, 3).join('\n'), error.stack.split('\n').find(line => line.includes('.page.js')))
        process.exitCode = 1
    }
    await browser.close()
    process.exit()
}
