/*
 * Takes tasks through the life of the collector: held during the start, begun in the order of
 * adding, begun at once when added later, dropped at the end.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createAfterStart } from './after-start.ts'

test('what begins after the start waits for it, survives the failure of others, and does not begin at the end', async () => {
  const { afterStart, beginTasks, dropTasks } = createAfterStart()
  const begun: string[] = []
  afterStart(() => {
    throw new Error('It found no network.')
  })
  // The promise never settles, so the jobs behind it begin only if no task is awaited.
  afterStart(() => new Promise(() => begun.push('a bot whose platform never answers')))
  afterStart(() => void begun.push('jobs'))
  await nextTurn()
  expect(begun).toEqual([])
  await beginTasks()
  afterStart(() => void begun.push('loaded later'))
  dropTasks()
  afterStart(() => void begun.push('loaded too late'))
  expect(begun).toEqual(['a bot whose platform never answers', 'jobs', 'loaded later'])
})
