const {look, until, expect} = require('./tester')

look(async game => {
    const truck = await until('the truck', async () => (await game.ask('/watch/search?q=failureProneness'))[0])
    const invoke = (id, method, ...args) => game.ask(`/invoke?componentid=${id}&method=${method}`, args)

    const methods = await game.ask(`/methods?componentid=${truck.componentId}`)
    expect(methods.some(({name, parameters}) => name === 'RaiseFailure' && /TruckFailureId failure/.test(parameters)), `calls name what they take: ${JSON.stringify(methods)}`)
    await invoke(truck.componentId, 'RemoveWheel', 0)
    expect((await invoke(truck.componentId, 'NeedsRepair')).result === true, 'a wheel is off')
    await invoke(truck.componentId, 'RaiseFailure', 'TireDeflate', 1)
    await game.picture('/capture?scale=1', '1_broken.jpg')
    await invoke(truck.componentId, 'Repair')
    expect((await invoke(truck.componentId, 'NeedsRepair')).result === false, 'all is whole again')
    await game.picture('/capture?scale=1', '2_mended.jpg')

    const [neon] = await game.ask('/watch/search?q=m_neonLightsEnabled')
    await game.ask(`/apply?componentid=${neon.componentId}`, {m_neonLightsEnabled: !neon.value})
    await invoke(neon.componentId, 'ApplyPropertyChanges')
    await game.picture('/capture?scale=1', '3_neon.jpg')

    const {components} = await game.ask(`/memory/references?id=${truck.componentId}`)
    expect(components.some(({via}) => via.endsWith('itself')), `somebody points to the truck's damage: ${JSON.stringify(components)}`)
})
