/*
 * Runs storeChange on a real database in a temporary home and checks which changes are kept when
 * one of several fails. `outcomes` starts them in the same turn of the event loop, before
 * setImmediate commits, so they share one transaction. Both tests use the same database, where
 * rows of the first remain.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'

const home = await mkdtemp(join(tmpdir(), 'zenthari-test-'))
process.env.HOME = process.env.USERPROFILE = home
process.env.USERPROFILE = home
/**
 * Loaded after the home is set, so that not even the loading can touch the user's own data.
 */
const { storeChange } = await import('./changes.ts')
const { closeDb, getDb } = await import('./database.ts')
const { createSession, listSessions } = await import('./sessions.ts')
afterAll(async () => {
  closeDb()
  await rm(home, { recursive: true })
})

const create = (id: string) => () =>
  createSession({ id, title: id, mode: 'chat', createdAt: 1, updatedAt: 1 })
const outcomes = async (...changes: (() => void)[]) =>
  (await Promise.allSettled(changes.map(async (change) => storeChange(change)))).map(({ status }) => status)
const stored = () => listSessions().map(({ id }) => id)

test('of changes that are stored together only the one that fails is undone', async () => {
  // The second insert repeats an id that is taken, so the first one has to be undone with it.
  const half = () => {
    create('half')()
    create('first')()
  }
  expect(await outcomes(create('first'), half, create('last'))).toEqual([
    'fulfilled',
    'rejected',
    'fulfilled',
  ])
  expect(stored().toSorted()).toEqual(['first', 'last'])
})

test('when the disk undoes them all, none counts as stored but those that came later', async () => {
  const undoAll = () => {
    // Acts like an error at which SQLite rolls back everything. When `kept` arrives, joinGroup
    // finds no transaction, so the old group fails with `lost` in it and a new one begins.
    getDb().exec('ROLLBACK')
    throw new Error('disk full')
  }
  const ends = await outcomes(create('lost'), undoAll, create('kept'))
  expect(ends).toEqual(['rejected', 'rejected', 'fulfilled'])
  expect(stored()).toContain('kept')
  expect(stored()).not.toContain('lost')
})
