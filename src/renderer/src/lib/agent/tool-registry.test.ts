import { expect, test } from 'vitest'
import type { ToolContext, ToolHandler } from '../tools/tool-types.ts'
import { createToolRegistry } from './tool-registry.ts'

const context = {} as ToolContext

function tool(name: string, execute: ToolHandler['execute'] = async () => name): ToolHandler {
  return { definition: { name, description: '', inputSchema: { type: 'object' } }, execute }
}

test('tools keep their place when replaced, and go to the end when registered anew', async () => {
  const registry = createToolRegistry()
  for (const name of ['Read', 'Write', 'LS']) registry.register(tool(name))
  registry.register(tool('Read', async () => 'the second'))
  registry.unregister('Write')
  registry.register(tool('Write'))
  expect(registry.getNames()).toEqual(['Read', 'LS', 'Write'])
  expect(await registry.execute('Read', {}, context)).toBe('the second')
})

test('whatever goes wrong in a tool is an answer that the model can read', async () => {
  const registry = createToolRegistry()
  registry.register(tool('Throws', () => Promise.reject(new Error('No such file'))))
  registry.register(tool('ThrowsText', () => Promise.reject('text')))
  const answers = ['Throws', 'ThrowsText', 'Missing'].map((name) => registry.execute(name, {}, context))
  expect(await Promise.all(answers)).toEqual([
    '{"error":"No such file"}',
    '{"error":"text"}',
    '{"error":"Unknown tool: Missing"}',
  ])
  // What nobody knows is not run unasked.
  expect(['Throws', 'Missing'].map((name) => registry.checkRequiresApproval(name, {}, context))).toEqual([
    false,
    true,
  ])
})
