// Moves the compass of a template: in the page, then with live values from its running script, and then in the game.
import { pause, until, withPage } from './browser.js'

await withPage(async ({ page, picture, toured, enter, make, offered, toLineEnd }) => {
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
    await toLineEnd('left: ')
    await page.keyboard.type('<vyr:')
    await offered('vyr:Shape')
    await picture('3_offered')
    for (let letter = 0; letter < 5; letter++) await page.keyboard.press('Backspace')
    await page.click('.sides >> text=Design')

    // Adds an element, together with its style rules and its method.
    await page.click('.design >> text=Add')
    await picture('4_widgets')
    await page.click('.card:has-text("Speedometer")')
    await page.waitForSelector('.fields >> text=speedometer')

    // Answers come late, and the page doesn't wait for them. Still each change must reach the right element.
    const textOf = name => page.evaluate(async path => {
        const headers = { 'X-Session': localStorage.getItem('script-editor-session') }
        return (await (await fetch(`/api/file?path=${encodeURIComponent(path)}`, { headers })).json()).content
    }, `Level/Modes/Flags/${name}`)
    const holds = (name, part) => until(`"${part}" in ${name}`, async () => (await textOf(name)).includes(part))
    const same = (now, wanted) => { if (now !== wanted) throw new Error(`${now}\ninstead of\n${wanted}`) }
    // Repeated, since the element may not be drawn yet, or may be below others.
    const choose = (piece, x, y) => until(piece, async () => {
        const { x: left, y: top, width, height } = await page.locator('.stage').boundingBox()
        await page.mouse.click(left + width * x, top + height * y)
        return page.locator(`.fields b:has-text("${piece}")`).count()
    })
    const type = async text => {
        await page.click('.cm-content')
        await page.keyboard.press('Control+a')
        await page.keyboard.insertText(text)
        await page.keyboard.press('Control+s')
    }
    await page.click('[title="More about Flags"]')
    await page.click('dialog >> text=Add a file')
    await page.click('dialog >> .card >> nth=0')
    await page.fill('dialog input', 'panel')
    await page.click('dialog >> button:has-text("Create")')
    await page.waitForSelector('.tab.on:has-text("panel.uxml")')
    await page.waitForSelector(drawn)
    await page.route('**/api/ui/change', async route => {
        await pause(route.request().postDataJSON().attributes ? 900 : 200)
        await route.continue()
    })
    await choose('VisualElement', 0.5, 0.02)
    await page.fill('.fields label:has-text("Class") input', 'panel late')
    await page.click('.file:has-text("compass.uxml")')
    await holds('panel.uxml', 'class="panel late"')
    await holds('compass.uxml', 'name="compass"')

    await page.waitForSelector(drawn)
    await page.click('.design >> text=Add')
    await page.click('.pieces >> text=Icon')
    await page.waitForSelector('.fields b:has-text("Icon")')
    await page.fill('.fields label:has-text("Class") input', 'gone')
    await page.click('.fields >> text=Remove')
    await choose('compass', 0.2, 0.37)
    const left = async () => Number(/[" ]left: ([\d.]+)px/.exec(await textOf('compass.uxml'))[1]), before = await left()
    await page.focus('.stage')
    for (let i = 0; i < 10; i++) await page.keyboard.press('ArrowRight')
    await until('ten steps', async () => Math.abs(await left() - before - 10) < 0.5)
    same((await textOf('compass.uxml')).includes('<Icon'), false)
    await page.unroute('**/api/ui/change')

    // Adding an element must keep what the author has written, and can be undone.
    const sheet = '.a {\n    color: white;\n}\n\n.b {\n    color: white;\n}\n'
    await page.click('.file:has-text("panel.uss")')
    await type(sheet)
    await holds('panel.uss', '.b {')
    await page.click('[title="Close panel.uss"]')
    await page.click('.file:has-text("panel.uxml")')
    await page.waitForSelector(drawn)
    await page.click('.design >> text=Add')
    await page.click('.card:has-text("Speedometer")')
    await page.waitForSelector('.fields >> text=speedometer')
    same((await textOf('panel.uss')).slice(0, sheet.length), sheet)
    await page.click('.tabs.files >> text=panel.uss')
    await page.click('.cm-content')
    await page.keyboard.press('Control+z')
    await page.keyboard.press('Control+s')
    await until('the sheet as it was', async () => await textOf('panel.uss') === sheet)

    // In a document with a mistake, nothing can be selected.
    await page.click('.tabs.files >> text=panel.uxml')
    await page.click('.sides >> text=Code')
    await type('<UXML>\n<VisualElement>\n<Label text="A" />\n</UXML>\n')
    await page.click('.sides >> text=Design')
    await page.waitForSelector('.design .trouble:not(:empty)')
    await page.waitForSelector('.fields >> text=Click a piece')
    await picture('4_mistake')
    await page.click('[title="Close panel.uxml"]')
    await page.click('.file:has-text("compass.uxml")')
    await page.waitForSelector(drawn)

    // Shows live values, and makes a change that the driver sees at once.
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

    // Makes the same change in the game, which tells the page.
    await page.click('text=Arrange in the game')
    await page.click('.tabs.files >> text=panel.uss')
    await toured('4_driven')
    await page.click('.tabs.files >> text=compass.uxml')
    await page.click('.sides >> text=Code')
    await page.waitForSelector('.cm-line:has-text("width: ")')
    await picture('7_from_the_game')
    await page.click('.sides >> text=Design')
    await page.dblclick('.frame')
    await page.waitForSelector('.cm-line:has-text("void OnTurnRound()")')
    await picture('8_method')
    await page.keyboard.type('Hud.Banner("ARRANGED", 5);')
    await toLineEnd('void OnModeStart()')
    await page.keyboard.type(' Hud.Text("done", "ARRANGED");')
    await page.keyboard.press('Control+s')
    await toured('5_end')
})
