import type { Readable } from 'node:stream'
import { readAtMost } from '../at-most.ts'

const MB = 1024 * 1024

/** The whole body of an answer. */
export const readBody = (body: Readable, most: number): Promise<Buffer<ArrayBuffer>> =>
  readAtMost(body, most, () =>
    Object.assign(new Error(`The answer is larger than ${most / MB} MB.`), { code: 'EFBIG' }),
  )
