/** The one connection to `data.db`; every statement runs synchronously on the host's event loop. */
import { closeSync, constants, mkdirSync, openSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync, type StatementSync } from 'node:sqlite'
import { errorMessage } from '#shared/error-message.ts'
import { reportDamage } from '../damaged-files.ts'
import { getDataDir, ONLY_FOR_THE_USER } from '../data-directory.ts'
import { type Sentence, StartError } from '../start-error.ts'
import { finishRescue, rescueFile } from './rescue/rescue.ts'
import { updateSchema } from './schema.ts'
import { inTransaction } from './transaction.ts'

export const databaseFile = () => join(getDataDir(), 'data.db')

/** Opens without waiting: a named pipe in the place of the file would hold up the start until somebody reads it. */
const OPENED_OR_MADE = constants.O_WRONLY | constants.O_CREAT | (constants.O_NONBLOCK ?? 0)

let connection: DatabaseSync | undefined
const statements = new Map<string, StatementSync>()

/** Opens the file at first use, and again after `closeDb`. */
export function getDb(): DatabaseSync {
  connection ??= openDb()
  return connection
}

export function closeDb(): void {
  statements.clear()
  connection?.close()
  connection = undefined
}

/** Compiles each SQL text once and keeps it, so values have to be passed as parameters. */
export function prepare(sql: string): StatementSync {
  const known = statements.get(sql)
  if (known) return known
  const statement = getDb().prepare(sql)
  statements.set(sql, statement)
  return statement
}

/** When `work` finds the database damaged, the file is rescued and the work done again on what is left. */
export function survivingDamage<Result>(work: () => Result): Result {
  try {
    return work()
  } catch (error) {
    if (!mendDamage(error)) throw error
    return work()
  }
}

/** Rescues the file when the error says that it is damaged. Answers whether another attempt is worth it. */
export const mendDamage = (error: unknown): boolean => isDamage(error) && rescueOpenFile()

function rescueOpenFile(): boolean {
  closeDb()
  try {
    return rescue(databaseFile())
  } catch (error) {
    // The disk may be full. The next request that meets the damage tries again.
    console.error('[DB] The damaged file could not be rescued:', error)
    return false
  }
}

function rescue(file: string): boolean {
  const keptAs = rescueFile(file)
  if (keptAs) reportDamage({ content: 'conversations', keptAs })
  return keptAs !== undefined
}

function openDb(): DatabaseSync {
  const file = databaseFile()
  try {
    mkdirSync(getDataDir(), { recursive: true, mode: 0o700 })
    finishRescue(file)
    // SQLite would delete the log beside an empty file, and all that only the log still holds.
    if (!sizeOf(file) && sizeOf(`${file}-wal`)) rescue(file)
    try {
      return openFile(file)
    } catch (error) {
      if (!isDamage(error) || !rescue(file)) throw error
      return openFile(file)
    }
  } catch (error) {
    throw new StartError(explainDatabaseFailure(file, error), { cause: error })
  }
}

function openFile(file: string): DatabaseSync {
  // The file is made here and not by SQLite, since what SQLite puts beside it gets the same permissions.
  closeSync(openSync(file, OPENED_OR_MADE, ONLY_FOR_THE_USER))
  // Waits up to two seconds while a backup or a database browser holds the file, so that no message is lost for that.
  const db = new DatabaseSync(file, { timeout: 2000 })
  try {
    prepareFile(db)
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0
}

function prepareFile(db: DatabaseSync): void {
  const readVersion = () => db.prepare('PRAGMA schema_version').get()?.schema_version
  inTransaction(db, () => {
    const before = readVersion()
    updateSchema(db)
    // Damage must show now, not as an empty list of sessions. The messages are looked through only before a change of the
    // schema is committed, since that keeps the user waiting. Otherwise their damage shows when they are read.
    db.exec('SELECT * FROM sessions')
    if (readVersion() !== before) db.exec('SELECT session_id, COUNT(*) FROM messages GROUP BY session_id')
  })
  const { journal_mode: mode } = db.prepare('PRAGMA journal_mode = WAL').get() ?? {}
  db.exec('PRAGMA foreign_keys = ON')
  // A change that was reported as stored has to survive a power cut. `storeChange` waits until the log is on disk. Without a
  // log, as on some network drives, SQLite itself has to wait for the disk.
  db.exec(`PRAGMA synchronous = ${mode === 'wal' ? 'NORMAL' : 'FULL'}`)
}

function isDamage(error: unknown): boolean {
  return kindOf(error) === 'damaged'
}

/** Gives the error a code like those of failures with files, by which the page finds the user's words. */
export const nameFailure = (error: unknown) => Object.assign(error as Error, { code: kindOf(error) })

function kindOf(error: unknown): string | undefined {
  const { code, errcode = 0 } = error as NodeJS.ErrnoException & { errcode?: number }
  // The low byte is the kind of the failure, the rest its circumstances.
  return code === 'ERR_SQLITE_ERROR' ? SQLITE_FAILURES[errcode & 0xff] : code
}

function explainDatabaseFailure(file: string, error: unknown): Sentence {
  switch (kindOf(error)) {
    case 'damaged':
      return [
        `Your conversations in ${file} cannot be read because the file is damaged: put a backup copy in its place, or move it to another folder to start with an empty list.`,
        `${file} 已损坏，其中的会话无法读取。请换上备份的副本，或把它移到其他文件夹，从空列表开始。`,
      ]
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return [
        `Zenthari may not write to ${file}: give your user account the right to change this file and its folder, then start again.`,
        `Zenthari 没有写入 ${file} 的权限。请让你的账户可以修改该文件及其所在的文件夹，然后重新启动。`,
      ]
    case 'ENOSPC':
      return [
        `There is no space left to open ${file}: free some space on this disk, then start again.`,
        `磁盘空间不足，无法打开 ${file}。请释放一些空间，然后重新启动。`,
      ]
    case 'EBUSY':
      return [
        `Another program is using ${file}: close it, then start again.`,
        `${file} 正被另一个程序使用。请关闭该程序，然后重新启动。`,
      ]
    default:
      return [
        `Zenthari could not open ${file} (${errorMessage(error)}): see to the cause, then start again.`,
        `Zenthari 无法打开 ${file}（${errorMessage(error)}）。请排除原因，然后重新启动。`,
      ]
  }
}

const SQLITE_FAILURES: Record<number, string> = {
  5: 'EBUSY',
  6: 'EBUSY',
  8: 'EACCES',
  11: 'damaged',
  13: 'ENOSPC',
  14: 'EACCES',
  26: 'damaged',
}
