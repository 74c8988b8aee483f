/*
 * Takes a limiter with two places through one long scenario: three callers queue behind the first
 * two, one of them gives up, and each release admits the next in line. The steps build on each
 * other, because the counts at any point depend on the places taken and freed before. It ends by
 * showing that a failing task gives its place back.
 */
import { expect, test } from 'vitest'
import { ConcurrencyLimiter } from './concurrency-limiter.ts'

test('places go round in the order of the queue, and whoever gives up leaves it', async () => {
  const limiter = new ConcurrencyLimiter(2)
  const held: string[] = []
  const stop = new AbortController()
  const enter = (name: string, signal?: AbortSignal) => limiter.acquire(signal).then(() => held.push(name))
  const waiting = [enter('a'), enter('b'), enter('c'), enter('d', stop.signal), enter('e')]
  // The expectation is attached before the abort, so the rejection already has a handler when it
  // comes.
  const given = expect(waiting[3]).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' })
  stop.abort()
  await given

  limiter.release()
  // The free place is taken within the call, before anyone else can ask.
  expect([limiter.activeCount, limiter.waitingCount]).toEqual([2, 1])
  // The signal is already aborted, so acquire throws before the task starts; the error 'late'
  // would mean that the task had run.
  await expect(limiter.run(() => Promise.reject(new Error('late')), stop.signal)).rejects.toThrow('Aborted')
  limiter.release()
  await Promise.all([waiting[2], waiting[4]])
  expect(held).toEqual(['a', 'b', 'c', 'e'])

  // Only c and e hold places by now, so the third release is one too many and the count has to
  // stop at 0.
  for (let release = 0; release < 3; release++) limiter.release()
  expect(limiter.activeCount).toBe(0)
  await expect(limiter.run(() => Promise.reject(new Error('failed')))).rejects.toThrow('failed')
  expect(limiter.activeCount).toBe(0)
})
