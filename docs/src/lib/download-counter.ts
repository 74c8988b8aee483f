/** Counts the downloads of skills. The data folder lies outside of the build, which would take the counts along. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { DATA_FOLDER } from './settings.ts'

interface SkillDownloadRecord {
  skillId: string
  skillName: string
  category: string
  downloadCount: number
  lastDownloadedAt: number | null
}

interface CategoryTotal {
  category: string
  totalDownloads: number
  skillCount: number
}

let db: DatabaseSync | undefined

export function getDb(): DatabaseSync {
  if (db) return db
  mkdirSync(DATA_FOLDER, { recursive: true })
  const opened = new DatabaseSync(join(DATA_FOLDER, 'skills.db'), { timeout: 1000 })
  // Waiting for the disk with each count would hold up every other answer; a power cut costs the last counts at most.
  opened.exec(`
    PRAGMA journal_mode = WAL;
    PRAGMA synchronous = NORMAL;
    CREATE TABLE IF NOT EXISTS skills_downloads (
      id TEXT PRIMARY KEY,
      skill_id TEXT NOT NULL UNIQUE,
      skill_name TEXT NOT NULL,
      category TEXT NOT NULL,
      download_count INTEGER DEFAULT 0,
      last_downloaded_at INTEGER,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_skills_downloads_category ON skills_downloads (category);
    CREATE INDEX IF NOT EXISTS idx_skills_downloads_count ON skills_downloads (download_count DESC);
  `)
  db = opened
  return db
}

/** One statement, so that servers that share the folder lose no count either. */
export function recordSkillDownload(skillId: string, skillName: string, category: string): void {
  const now = Date.now()
  getDb()
    .prepare(`
      INSERT INTO skills_downloads VALUES (:id, :skillId, :skillName, :category, 1, :now, :now, :now)
      ON CONFLICT (skill_id) DO UPDATE SET
        download_count = download_count + 1, last_downloaded_at = :now, updated_at = :now
    `)
    .run({ id: `${skillId}-${now}`, skillId, skillName, category, now })
}

export function getSkillsDownloads(): SkillDownloadRecord[] {
  return getDb()
    .prepare(`
      SELECT skill_id AS skillId, skill_name AS skillName, category, download_count AS downloadCount,
        last_downloaded_at AS lastDownloadedAt
      FROM skills_downloads ORDER BY download_count DESC, updated_at DESC
    `)
    .all() as unknown as SkillDownloadRecord[]
}

export function getCategoryStats(): CategoryTotal[] {
  return getDb()
    .prepare(`
      SELECT category, SUM(download_count) AS totalDownloads, COUNT(*) AS skillCount
      FROM skills_downloads GROUP BY category ORDER BY totalDownloads DESC
    `)
    .all() as unknown as CategoryTotal[]
}
