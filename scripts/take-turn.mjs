/**
 * Lets only one set-up of a folder run at a time: a second one waits until the first has ended, however it ends. The process
 * that listens at the address has the turn. The others are connected to it, and so notice its end.
 */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { lstatSync, renameSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Waits for the turn, and returns the function that ends it. */
export async function takeTurn(folder) {
  const id = createHash('sha256').update(`${process.getuid?.()} ${folder}`).digest('hex').slice(0, 16)
  const name = `zenthari-setup-${id}`
  const address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
  let hasTold = false
  const tell = () => {
    if (!hasTold) console.log('Another set-up is under way. Waiting for it…')
    hasTold = true
  }
  while (true) {
    const endTurn = await listen(address)
    if (endTurn) return endTurn
    const madeAt = timeOf(address)
    if (!(await waitForEnd(address, tell))) removeLeftBehind(address, madeAt)
  }
}

/** Undefined when somebody else has the address. */
async function listen(address) {
  const waiting = new Set()
  const server = createServer((socket) => waiting.add(socket.on('error', () => undefined)))
  try {
    await once(server.listen(address), 'listening')
  } catch (error) {
    if (error.code === 'EADDRINUSE') return undefined
    throw error
  }
  return () => {
    server.close()
    for (const socket of waiting) socket.destroy()
  }
}

/** Waits until the set-up that has the turn has ended, and returns whether there was one. */
function waitForEnd(address, tell) {
  return new Promise((resolve) => {
    let isThere = false
    const socket = connect(address, () => {
      isThere = true
      tell()
    })
    socket.on('error', () => undefined)
    socket.once('close', () => resolve(isThere))
  })
}

/**
 * Removes the address that a killed set-up has left behind. Another one that waits may have taken it by now, and keeps it.
 */
function removeLeftBehind(address, madeAt) {
  const aside = `${address}-${process.pid}`
  try {
    renameSync(address, aside)
  } catch (error) {
    if (error.code === 'ENOENT') return
    throw error
  }
  if (timeOf(aside) === madeAt) rmSync(aside)
  else renameSync(aside, address)
}

const timeOf = (path) => lstatSync(path, { bigint: true, throwIfNoEntry: false })?.mtimeNs
