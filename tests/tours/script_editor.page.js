// Writes a first game mode like a player: from a template, with completion, with a mistake, and with a connection that
// breaks.
import { pause, until, withPage } from './browser.js'

await withPage(async ({ page, context, games, game, address, picture, toured, make, offered, toLineEnd }) => {
    // Waits before it presses Enter, since a list that has just opened ignores keys, so that nobody chooses by mistake.
    const take = async () => { await pause(300); await page.keyboard.press('Enter') }

    // Pair by the code that the game shows.
    await toured('1_pairing')
    await page.goto(address)
    await page.fill('input', 'WRONG1')
    await page.click('button:has-text("Pair")')
    await page.waitForSelector('text=No game has this code.')
    await page.fill('input', game.code)
    await page.click('button:has-text("Pair")')
    await page.waitForSelector('.welcome')
    await picture('1_welcome')

    // This server has no assistant, and the page says so.
    await page.click('.side >> text=Assistant')
    await page.fill('.assistant textarea', 'A race')
    await page.click('.assistant footer >> text=Write it')
    await page.waitForSelector('.answer >> text=AI help isn\'t available right now.')
    await picture('1_no_assistant')
    await page.click('.side >> text=Help & Docs')

    // The help finds a call that was copied from a script.
    await page.fill('[aria-label="Search help"]', 'Match.Points(truck)')
    await page.waitForSelector('.help code:has-text("Match.Points(")')
    await page.fill('[aria-label="Search help"]', '')

    // The guide leads from one chapter to another.
    await page.click('.help summary:has-text("Guide")')
    await page.click('.help a:has-text("saved values")')
    await page.waitForFunction(() => {
        const heading = [...document.querySelectorAll('.help h2')].find(each => each.textContent === 'Saved values')
        const { x, y } = heading.getBoundingClientRect()
        return document.elementFromPoint(x + 5, y + 5) === heading
    })
    await picture('1_guide')
    await page.click('.help summary:has-text("Guide")')

    await make('Blank', 'My First Mode')

    // Completion offers what scripts can do in the game.
    await page.click('.cm-content')
    await page.keyboard.press('Control+End')
    await page.keyboard.type('\nOnSec', { delay: 30 })
    await offered('OnSecond')
    await take()
    await page.keyboard.type('Hud.Ban', { delay: 30 })
    await offered('Banner')
    await picture('3_completion')
    await take()
    await page.keyboard.type('(', { delay: 30 })
    await page.waitForSelector('.signature >> text=seconds')
    await page.keyboard.type('"TYPED IN THE PAGE"')
    await toLineEnd()

    // A missing semicolon is reported on its own line, not at the next word.
    const line = await page.textContent('.cm-lineNumbers .cm-activeLineGutter')
    await page.waitForSelector(`.lower .error:has-text("Line ${line}") >> text=Expected ';'`)
    await page.keyboard.type(';')

    // A mistake is marked in the text.
    await page.keyboard.type('\nTrucks.Sped(Trucks.Player);')
    await page.waitForSelector('.cm-lintRange-error')
    await page.waitForSelector('.lower .error >> text=Sped')
    await picture('4_mistake')
    for (let i = 0; i < 'Trucks.Sped(Trucks.Player);'.length; i++) await page.keyboard.press('Backspace')
    await page.waitForSelector('text=No problems.')

    // Creates, renames and removes a file that belongs to the script.
    await page.click('[title="More about My First Mode"]')
    await page.click('dialog >> text=Add a file')
    await page.click('dialog >> .card >> nth=0')
    await page.fill('dialog input', 'first')
    await page.click('dialog >> button:has-text("Create")')
    await page.waitForSelector('.stage img[alt=""]:not(.backdrop)[src]')
    if (await page.locator('.design .trouble:not(:empty)').count()) throw new Error('A new document is not sound.')
    await page.click('[title="More about first.uxml"]')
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

    // Completion offers the names of the level's objects.
    await page.click('.cm-content')
    await page.keyboard.press('Control+End')
    await page.keyboard.type('\nSceneObject start;\nvoid OnGo() { start = World.Find("', { delay: 30 })
    await page.waitForSelector('.cm-tooltip-autocomplete li')
    await picture('4_objects')
    await page.keyboard.press('Escape')
    await page.keyboard.type('A"); }')
    await page.keyboard.press('Control+s')

    // Runs a single statement without a script.
    await page.click('.lower >> text=Console')
    await page.fill('.try input', '20 + 22')
    await page.press('.try input', 'Enter')
    await page.waitForSelector('.console >> text=42')
    await picture('4_console')
    await page.click('.lower >> text=Problems')

    // Saves while the level is tested. The change applies without a restart.
    await page.click('.controls >> text=Test')
    await page.waitForSelector('.status.playing')
    await toured('2_test_drive')
    await picture('5_testing')

    const writeOver = async (from, line) => {
        await page.evaluate(() => getSelection().removeAllRanges())
        await page.click(`.cm-line:has-text("${from}")`)
        await page.keyboard.press('Home')
        await page.keyboard.press('Shift+End')
        await page.keyboard.type(line)
    }
    const change = (from, to) => writeOver(from, `Hud.Banner("${to}");`)

    // A script with an endless loop is switched off, and the page explains what to do.
    await writeOver('TYPED IN THE PAGE', 'while (true);')
    await page.keyboard.press('Control+s')
    await page.waitForSelector('.lower .error >> text=Look for a loop')
    await picture('5_endless')
    await change('while (true)', 'TYPED IN THE PAGE')
    await page.keyboard.press('Control+s')
    await page.waitForSelector('text=No problems.')

    // The browser is offline: the typed text is kept, also when the page is loaded again.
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
    await toured('3_changed')

    // Another page changes the file while somebody types here. The page must ask before it replaces either text.
    await change('CHANGED WHILE DRIVING', 'TYPED HERE')
    await page.evaluate(async path => {
        const headers = { 'Content-Type': 'application/json', 'X-Session': localStorage.getItem('script-editor-session') }
        const { content } = await (await fetch(`/api/file?path=${encodeURIComponent(path)}`, { headers })).json()
        const body = JSON.stringify({ path, content: content.replace('CHANGED WHILE DRIVING', 'TYPED ELSEWHERE') })
        await fetch('/api/file', { method: 'PUT', headers, body })
    }, await page.getAttribute('.tab.on', 'title'))
    await page.keyboard.press('Control+s')
    await page.waitForSelector('dialog >> text=Two versions')
    await picture('6_two_versions')
    await page.click('dialog >> footer >> text=The game\'s')
    await page.waitForSelector('.cm-line:has-text("TYPED ELSEWHERE")')

    // The game's connection breaks while a text is saved. The game must get it when it is back.
    await change('TYPED ELSEWHERE', 'ALMOST DONE')
    game.socket.terminate()
    await page.keyboard.press('Control+s')
    await until('the save', async () => !await page.locator('.tab.unsaved').count())

    // The same, but the author closes the page before the game is back.
    games.welcome = socket => socket.terminate()
    game.socket.terminate()
    await change('ALMOST DONE', 'WELL DONE')
    await page.keyboard.press('Control+s')
    await page.waitForSelector('text=It gets this when it is back')
    await picture('7_away')
    await page.close()
    delete games.welcome
    await toured('4_end')
})
