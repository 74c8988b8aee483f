/**
 * What was said in each conversation, as one text: the table `session_texts`. A change of its messages removes a
 * conversation's row, so none is ever out of date.
 */
import type { DatabaseSync } from 'node:sqlite'
import { withoutReminders } from '#shared/reminders.ts'

export const BETWEEN_MESSAGES = '\u001e'

/** The conversations without a text. */
export const MISSING_TEXTS = `
  SELECT id FROM sessions WHERE id NOT IN (SELECT session_id FROM session_texts)
  UNION ALL SELECT session_id FROM session_texts WHERE text IS NULL`

/**
 * Gathering ends when no more texts than this are missing: conversations go on changing meanwhile, and a search reads the
 * last few itself.
 */
const FEW = 5

export function gatherTexts(db: DatabaseSync): void {
  const addRows = db.prepare(`INSERT OR IGNORE INTO session_texts (session_id) ${MISSING_TEXTS}`)
  const findEmpty = db.prepare('SELECT session_id AS id FROM session_texts WHERE text IS NULL')
  const fill = db.prepare('UPDATE session_texts SET text = ? WHERE session_id = ?')
  const gatherMissing = () => {
    addRows.run()
    const empty = findEmpty.all()
    // Each change of a conversation removes its row. So a row that is still there after its messages were read gets the
    // newest text.
    for (const { id } of empty) fill.run(readText(db, String(id)), String(id))
    return empty.length
  }
  while (gatherMissing() > FEW);
}

export function readText(db: DatabaseSync, sessionId: string): string {
  const messages = db.prepare(
    "SELECT content FROM messages WHERE session_id = ? AND role <> 'system' ORDER BY sort_order",
  )
  const texts: string[] = []
  for (const { content } of messages.iterate(sessionId)) {
    const text = saidIn(String(content))
    if (text) texts.push(text)
  }
  return texts.join(BETWEEN_MESSAGES)
}

/** What the user reads in a message: no thinking, no tool's input or result, no reminder. */
function saidIn(stored: string): string {
  const texts = textsOf(parse(stored))
  // SQLite takes a zero character for the end of a text. In the name of a file from a Mac, accents are characters of their
  // own, which `normalize` joins with their letters.
  return withoutReminders(texts.join('\n')).replaceAll('\0', ' ').trim().normalize()
}

/** Stored content that is no JSON is the text itself. */
function parse(stored: string): unknown {
  try {
    return JSON.parse(stored)
  } catch {
    return stored
  }
}

function textsOf(content: unknown): string[] {
  if (typeof content === 'string') return [content]
  if (!Array.isArray(content)) return []
  return content.flatMap((block) =>
    ['text', 'failure'].includes(block?.type) && typeof block.text === 'string' ? [block.text] : [],
  )
}
