/** Texts from before Unicode, which agents read and change as they do all others. */
import { isUtf8 } from 'node:buffer'
import { decodeText } from '#shared/decode-text.ts'
import { encodeText } from '#shared/encode-text.ts'

export interface OldText {
  text: string
  /** Unless it is UTF-8, or cannot be told. */
  encoding?: string | undefined
}

export function readOldText(bytes: Buffer): OldText {
  const text = bytes.toString()
  if (isUtf8(bytes) || text.includes('\0')) return { text }
  const old = decodeText(Uint8Array.from(bytes).buffer)
  // One broken sign among others that are UTF-8 makes no other encoding of the whole.
  const isBroken = old?.encoding === 'windows-1252' && /[^\0-\x7f\ufffd]/.test(text)
  return old?.encoding && !isBroken ? old : { text }
}

export function writeOldText(text: string, encoding: string): Buffer {
  const bytes = encodeText(text, encoding)
  if (bytes) return Buffer.from(bytes)
  throw new Error(
    `This file is no UTF-8 but ${encoding}, which lacks a sign of the new text. Leave that out, or convert the file first.`,
  )
}
