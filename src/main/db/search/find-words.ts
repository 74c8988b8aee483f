import type { DatabaseSync } from 'node:sqlite'
import type { FoundWords } from '#shared/services/db.ts'
import { BETWEEN_MESSAGES, MISSING_TEXTS, readText } from './session-texts.ts'

/** How much of a message is shown before and behind what was found. */
const BEFORE = 20
const BEHIND = 30
/** Chinese, Japanese and Korean letters are twice as wide: with 20 of them before the words, these would be out of sight. */
const WIDE = /[\u1100-\u11ff\u2e80-\ud7af\uf900-\ufaff\uff01-\uff60]/
/** SQLite refuses a pattern of 50,000 bytes. */
const LONGEST_WORDS = 5000

/** Finds the words in all conversations, and answers the first place in each. */
export function findWords(db: DatabaseSync, searched: string): FoundWords[] {
  const words = searched.slice(0, LONGEST_WORDS).normalize()
  const place = new RegExp(RegExp.escape(words), 'i')
  // Both queries have to see the same state of the database.
  db.exec('BEGIN')
  const found = findPieces(db, words)
  for (const { id } of db.prepare(MISSING_TEXTS).all()) {
    found.push({ sessionId: String(id), text: readText(db, String(id)) })
  }
  db.exec('COMMIT')
  return found.flatMap(({ sessionId, text }) => {
    const snippet = cutSnippet(text, place)
    return snippet === undefined ? [] : [{ sessionId, snippet }]
  })
}

/** SQLite cuts the pieces out itself: all of the texts would fill hundreds of megabytes here. */
function findPieces(db: DatabaseSync, words: string): { sessionId: string; text: string }[] {
  const spellings = spell(words)
  const places = spellings.map(() => 'nullif(instr(lower(text), ?), 0)')
  const conditions = spellings.map(() => "text LIKE ? ESCAPE '\\'")
  const find = db.prepare(`
    SELECT session_id AS id, substr(text, max(1, coalesce(${places.join()}, 1) - ?), ?) AS text
    FROM session_texts WHERE ${conditions.join(' OR ')}`)
  const rows = find.all(
    ...spellings,
    BEFORE + 1,
    BEFORE + words.length + BEHIND + 2,
    ...spellings.map((spelling) => `%${spelling.replace(/[\\%_]/g, '\\$&')}%`),
  )
  return rows.map(({ id, text }) => ({ sessionId: String(id), text: String(text) }))
}

/** How the words may be written, since SQLite ignores capitals only in English letters. */
function spell(words: string): string[] {
  const small = words.toLowerCase()
  const spellings = [words, small, small.slice(0, 1).toUpperCase() + small.slice(1), small.toUpperCase()]
  return [...new Set(spellings.map((spelling) => spelling.replace(/[A-Z]/g, (sign) => sign.toLowerCase())))]
}

/** The words with what stands around them, within one message. */
function cutSnippet(text: string, place: RegExp): string | undefined {
  const match = place.exec(text)
  if (!match) return undefined
  const start = text.lastIndexOf(BETWEEN_MESSAGES, match.index) + 1
  const next = text.indexOf(BETWEEN_MESSAGES, match.index)
  const end = next < 0 ? text.length : next
  const isWide = WIDE.test(text.slice(Math.max(start, match.index - BEFORE), match.index))
  const from = Math.max(start, match.index - (isWide ? BEFORE / 2 : BEFORE))
  const to = Math.min(end, match.index + match[0].length + BEHIND)
  return `${from > start ? '...' : ''}${text.slice(from, to).replace(/\r?\n/g, ' ')}${to < end ? '...' : ''}`
}
