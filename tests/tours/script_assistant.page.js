// Lets the assistant write a game mode, like a player who can't write code. The model's answers are in
// script_assistant.model.js.
import { withPage } from './browser.js'

await withPage(async ({ page, picture, toured, enter }) => {
    const ask = async (what, words) => {
        await page.click(`.offers >> text=${what}`)
        await page.fill('.assistant textarea', words)
        await page.click('.assistant footer >> .primary')
    }

    await enter()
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
    await toured('1_written')
    await picture('3_driven')

    await page.uncheck('.screen input')
    await ask('Change Speed Run', 'Greet me otherwise')
    await page.click('.answer >> text=Take it')
    await page.waitForSelector('.cm-line:has-text("CHANGED FOR YOU")')
    await page.waitForSelector('.answer >> text=It is in your level.')
    await ask('Explain it', 'How do I win?')
    await page.waitForSelector('.answer strong >> text=300')
    await picture('4_explained')

    // Pretends that the game is gone while the assistant works.
    await page.route('**/api/ai*', route => route.request().method() === 'POST' ? route.fulfill({ status: 202, json: {} }) : isLost(route))
    await ask('Explain it', 'And now?')
    await page.waitForSelector('.status.lost')
    await page.click('.assistant >> text=Cancel')
    await page.waitForSelector('.answer >> text=The request was cancelled.')
    await page.waitForSelector('.assistant footer >> .primary:enabled')
    await toured('2_changed')
    await page.unroute('**/api/ai*')
    await page.click('.controls >> text=Stop')
    await toured('3_back')  // waits, since the browser must tell the game before it is closed
}, { locale: 'es-419' })
