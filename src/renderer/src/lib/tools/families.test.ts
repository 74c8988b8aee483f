/*
 * Starts the application, registers the tool families and compares their names with a fixed order,
 * in which the tools for bots and web search come last. Names outside that list are left out of
 * the comparison.
 */
import { expect, test } from 'vitest'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

/** Models are offered the tools in this order, and a cached prompt begins with them. */
const ORDER = [
  ['TaskCreate', 'TaskGet', 'TaskUpdate', 'TaskList'],
  ['Read', 'Write', 'Edit', 'MultiEdit', 'LS', 'Glob', 'Grep', 'Bash'],
  ['Skill', 'OpenPreview', 'AskUserQuestion', 'EnterPlanMode', 'SavePlan', 'ExitPlanMode'],
  ['CronAdd', 'CronUpdate', 'CronRemove', 'CronList', 'Notify'],
  ['Task', 'TeamCreate', 'SendMessage', 'TeamStatus', 'TeamDelete'],
].flat()

test('every family takes its place, however many there are, and the first ones are there at once', async () => {
  const app = await startApplicationForPage()
  const { toolRegistry } = await import('../agent/tool-registry.ts')
  const { registerAllTools } = await import('./families.ts')
  const registered = registerAllTools()
  // The first call is not awaited yet, so this holds only if no family before Bash returns a
  // promise.
  expect(toolRegistry.has('Bash')).toBe(true)
  await registerAllTools()
  // The second call returned at once, so only this promise says that every family is there.
  await registered
  const names = toolRegistry.getNames()
  const ofBots = names.filter((name) => toolRegistry.get(name)?.ofBots)
  const known = [...ORDER, ...ofBots, 'WebSearch']
  expect(names.filter((name) => known.includes(name))).toEqual(known)
  await app.close()
})
