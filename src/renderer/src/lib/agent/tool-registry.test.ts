/*
 * Checks the tool registry with stub tools, on a fresh registry in each test, so that nothing
 * leaks in from the shared `toolRegistry`. One test covers the order of names, the other what a
 * caller gets back when a tool fails, is unknown or returns text that looks like a failure.
 */
import { expect, test } from 'vitest'
import { failure, toError } from '../../base/ipc/or-failed.ts'
import type { ToolContext, ToolHandler } from '../tools/tool-types.ts'
import { createToolRegistry } from './tool-registry.ts'

/**
 * Empty will do, since the stubs ignore it and the registry only hands it on.
 */
const context = {} as ToolContext

function tool(name: string, execute: ToolHandler['execute'] = async () => name): ToolHandler {
  return { definition: { name, description: '', inputSchema: { type: 'object' } }, execute }
}

// This order is that of a Map: setting a key that is present keeps its place, while deleting and
// setting it again puts it last.
test('tools keep their place when replaced, and go to the end when registered anew', async () => {
  const registry = createToolRegistry()
  for (const name of ['Read', 'Write', 'LS']) registry.register(tool(name))
  registry.register(tool('Read', async () => 'the second'))
  registry.unregister('Write')
  registry.register(tool('Write'))
  expect(registry.getNames()).toEqual(['Read', 'LS', 'Write'])
  expect(await registry.execute('Read', {}, context)).toEqual({ content: 'the second' })
})

/**
 * The error appears twice: as JSON text for the model, and with its reason for the user.
 */
const failed = (reason: string, error: string) => ({
  content: JSON.stringify({ error }),
  failure: { reason, error },
})

test('whatever goes wrong in a tool is an answer that the model can read, and says why for its user', async () => {
  const registry = createToolRegistry()
  registry.register(tool('Throws', () => Promise.reject(new Error('No such file'))))
  registry.register(tool('ThrowsText', () => Promise.reject('text')))
  // Errors that carry a reason or a code keep it; a plain Error or a thrown string becomes
  // 'other'.
  const noTask = failure('noTask', 'Task "9" not found')
  registry.register(tool('KnowsWhy', () => Promise.reject(noTask)))
  const missing = toError({ error: 'ENOENT: no such file', code: 'ENOENT' })
  registry.register(tool('KnowsCode', () => Promise.reject(missing)))
  const answers = ['Throws', 'ThrowsText', 'KnowsWhy', 'KnowsCode', 'Missing'].map((name) =>
    registry.execute(name, {}, context),
  )
  // A single rejected call would make `Promise.all` reject, so this also shows that `execute`
  // resolves each time.
  expect(await Promise.all(answers)).toEqual([
    failed('other', 'No such file'),
    failed('other', 'text'),
    failed('noTask', 'Task "9" not found'),
    failed('ENOENT', 'ENOENT: no such file'),
    failed('noTool', 'Unknown tool: Missing'),
  ])
  // A file may hold an object with an `error`: that is no failure of the call.
  const file = '{"error":"Fehler","save":"Speichern"}'
  registry.register(tool('Read', async () => file))
  expect(await registry.execute('Read', {}, context)).toEqual({ content: file })
  // A call to an unknown tool does not run unasked.
  expect(['Throws', 'Missing'].map((name) => registry.checkRequiresApproval(name, {}, context))).toEqual([
    false,
    true,
  ])
})
