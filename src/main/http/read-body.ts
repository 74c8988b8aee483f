import type { Readable } from 'node:stream'
import { type Room, readAtMost } from '../at-most.ts'

const MB = 1024 * 1024

/** The whole body of an answer. Several that arrive together may share their room. */
export const readBody = (body: Readable, most: number | Room): Promise<Buffer<ArrayBuffer>> =>
  readAtMost(body, most, () => {
    const limit = typeof most === 'number' ? most : most.most
    return Object.assign(new Error(`The answer is larger than ${limit / MB} MB.`), { code: 'EFBIG' })
  })
