const {look, until, expect} = require('./tester')

look(async game => {
    const truck = await until('the truck', async () => (await game.ask('/watch/search?q=failureProneness'))[0])
    const parts = (await game.ask(`/inspect?instanceid=${truck.instanceId}`))
    const all = parts.map(({name}) => name).join()
    const invoke = (id, method, ...args) => game.ask(`/invoke?componentid=${id}&method=${method}`, args)
    const off = async () => (await game.ask(`/fields?componentid=${truck.componentId}&debug=true`)).map(({name, value}) => `${name}=${value}`).join()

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
})
