// Arranges the compass of a template: on the page, with the values that its script has meanwhile, and then in the game.
import { pause, withPage } from './browser.js'

await withPage(async ({ page, picture, toured, enter, make }) => {
    await enter()
    await make('Flag Hunt', 'Flags')
    await page.click('.file:has-text("compass.uxml")')
    const drawn = '.stage img[alt=""]:not(.backdrop)[src]'
    await page.waitForSelector(drawn)
    await picture('1_designed')

    // A piece is moved, with the mouse.
    const drag = async (selector, x, y) => {
        const box = await page.locator(selector).boundingBox()
        await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2)
        await page.mouse.down()
        await page.mouse.move(box.x + box.width / 2 + x, box.y + box.height / 2 + y, { steps: 8 })
        await page.mouse.up()
    }
    const stage = await page.locator('.stage').boundingBox()
    await page.mouse.click(stage.x + stage.width / 2, stage.y + stage.height * 0.87)
    await page.waitForSelector('.fields >> text=compass')
    await picture('2_chosen')
    await drag('.frame', -stage.width * 0.3, -stage.height * 0.5)
    await page.click('.sides >> text=Code')
    await page.waitForSelector('.cm-line:has-text("left: ")')
    await picture('3_code')
    await page.click('.sides >> text=Design')

    // Something is added, with its rules and its method.
    await page.click('.design >> text=Add')
    await picture('4_widgets')
    await page.click('.card:has-text("Speedometer")')
    await page.waitForSelector('.fields >> text=speedometer')

    // Live values, and a change that the driver sees at once.
    await page.click('.controls >> text=Test')
    await page.waitForSelector('.status.playing')
    await page.waitForSelector('.design >> text=Live values')
    await pause(3000)
    await picture('5_live')
    await page.click('.design >> text=Add')
    await page.click('.pieces >> text=Button')
    await page.fill('.fields label:has-text("Text") input', 'TURN ROUND')
    await page.press('.fields label:has-text("Text") input', 'Enter')
    await toured('1_changed_on_the_page')
    await picture('6_changed')

    // The same in the game, which tells the page.
    await page.click('text=Arrange in the game')
    await toured('4_driven')
    await page.click('.sides >> text=Code')
    await page.waitForSelector('.cm-line:has-text("width: ")')
    await picture('7_from_the_game')
    await page.click('.sides >> text=Design')
    await page.dblclick('.frame')
    await page.waitForSelector('.cm-line:has-text("void OnTurnRound()")')
    await picture('8_method')
    await page.keyboard.type('Hud.Banner("ARRANGED", 5);')
    await page.click('.cm-line:has-text("void OnModeStart()")')
    await page.keyboard.press('End')
    await page.keyboard.type(' Hud.Text("done", "ARRANGED");')
    await page.keyboard.press('Control+s')
    await toured('5_end')
})
