/*
 * Registers tasks out of their order, with a farewell limit of 200 ms, and reads the order of
 * release from one shared list.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { createStopping } from './stopping.ts'

test('the database closes last, after a bot that takes its time and without one that hangs', async () => {
  const { whenStopping, stopServices } = createStopping(200)
  const order: string[] = []
  whenStopping('database', () => void order.push('database'))
  whenStopping('ssh sessions', () => new Promise(() => order.push('a server that never answers')))
  // Ends after 50 of the 200 ms. Its error is only logged, so the later stages are still released.
  whenStopping('bots', async () => {
    await sleep(50)
    order.push('bot')
    throw new Error('It could not say goodbye.')
  })
  await stopServices()
  // Its stage is already gone from the map, so the task runs within this very call and needs no
  // wait before the list is compared.
  whenStopping('processes', () => void order.push('loaded too late'))
  expect(order).toEqual(['bot', 'a server that never answers', 'database', 'loaded too late'])
})
