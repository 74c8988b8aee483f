/**
 * Every table as a new file gets it. An older file keeps its tables and gains what it lacks, so the same
 * steps serve files of every age and the file needs no version number.
 */
import type { DatabaseSync } from 'node:sqlite'

/**
 * Brings a new file, an old one or a half rescued one to the same state, and may run on it any
 * number of times: what exists is skipped, and the last step touches only jobs without a maker.
 * The order matters. Tables come first, then the columns they lack, and only then the indexes and
 * the update, which name some of those columns. A rescue calls this after it has made the tables
 * that the damaged file describes, so those keep their own order of columns.
 */
export function updateSchema(db: DatabaseSync): void {
  // A table that exists is left as it is, even when its columns differ from those here. That is
  // why a column added to TABLES must also stand in LATER_COLUMNS, or older files never get it.
  db.exec(TABLES)
  // Names of tables and columns can't be bound as values, so they become part of the SQL. They
  // come from the constant list alone.
  for (const [table, column, type = 'TEXT'] of LATER_COLUMNS) {
    // SQLite has no IF NOT EXISTS for columns, and adding one twice is an error. The new column
    // goes to the end of the table, and rows from before read as NULL there, so it can't be NOT
    // NULL without a default. Some columns, such as output of cron_runs, are missing from TABLES
    // and reach even a new file through this step.
    if (!hasColumn(db, table, column)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`)
  }
  // An old sessions table may have gained plugin_id just now; before that, idx_sessions_plugin
  // could not be made.
  db.exec(INDEXES)
  db.exec(TRIGGERS)
  // Needs made_by and the plugin_id of sessions. A job with a plugin_id whose session_id is NULL,
  // as after its conversation was deleted, becomes 'chat': NULL IN (...) is never true, so the
  // CASE falls through to ELSE. With a session that has no plugin_id, the same job becomes
  // 'owner'.
  db.exec(JOB_MAKERS)
}

export function hasColumn(db: DatabaseSync, table: string, column: string): boolean {
  return db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined
}

/**
 * The types and NOT NULL also serve the rescue, which tells by them where a loose row belongs and
 * takes the first table that fits. A row of text, text, number, text is refused by cron_runs,
 * where the fourth column is a number, and fits bot_answers. Changing a type, or adding a table of
 * the same shape as another, can therefore send rescued rows elsewhere. The ON DELETE rules matter
 * there too: a row whose parent is lost is deleted, or loses the reference where the rule is SET
 * NULL.
 */
const TABLES = `
  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    mode TEXT NOT NULL DEFAULT 'chat',
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    working_folder TEXT,
    pinned INTEGER DEFAULT 0,
    icon TEXT,
    plugin_id TEXT,
    external_chat_id TEXT,
    chat_person TEXT,
    plan_id TEXT,
    provider_id TEXT,
    model_id TEXT,
    ssh_connection_id TEXT,
    plan_mode INTEGER,
    holds_chat INTEGER
  );
  CREATE TABLE IF NOT EXISTS messages (
    id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
    role TEXT NOT NULL,
    content TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    usage TEXT,
    sort_order INTEGER NOT NULL,
    source TEXT,
    provider_id TEXT,
    model_id TEXT,
    state TEXT
  );
  -- Empty but for messages that are growing.
  CREATE TABLE IF NOT EXISTS message_ends (
    message_id TEXT NOT NULL REFERENCES messages(id) ON DELETE CASCADE,
    start INTEGER NOT NULL,
    text TEXT NOT NULL,
    usage TEXT
  );
  -- What was said in each conversation, for the search, which fills in what is missing.
  CREATE TABLE IF NOT EXISTS session_texts (
    session_id TEXT PRIMARY KEY REFERENCES sessions(id) ON DELETE CASCADE,
    text TEXT
  );
  CREATE TABLE IF NOT EXISTS plans (
    id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
    title TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'drafting',
    file_path TEXT,
    content TEXT,
    spec_json TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS tasks (
    id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
    plan_id TEXT REFERENCES plans(id) ON DELETE SET NULL,
    subject TEXT NOT NULL,
    description TEXT NOT NULL DEFAULT '',
    active_form TEXT,
    status TEXT NOT NULL DEFAULT 'pending',
    owner TEXT,
    blocks TEXT DEFAULT '[]',
    blocked_by TEXT DEFAULT '[]',
    metadata TEXT,
    sort_order INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS cron_jobs (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    schedule_kind TEXT NOT NULL,
    schedule_at INTEGER,
    schedule_every INTEGER,
    schedule_expr TEXT,
    schedule_tz TEXT DEFAULT 'UTC',
    prompt TEXT NOT NULL,
    agent_id TEXT,
    model TEXT,
    working_folder TEXT,
    session_id TEXT REFERENCES sessions(id) ON DELETE SET NULL,
    delivery_mode TEXT DEFAULT 'desktop',
    delivery_target TEXT,
    enabled INTEGER DEFAULT 1,
    delete_after_run INTEGER DEFAULT 0,
    max_iterations INTEGER DEFAULT 15,
    last_fired_at INTEGER,
    fire_count INTEGER DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    plugin_id TEXT,
    plugin_chat_id TEXT
  );
  CREATE TABLE IF NOT EXISTS cron_runs (
    id TEXT PRIMARY KEY,
    job_id TEXT NOT NULL REFERENCES cron_jobs(id) ON DELETE CASCADE,
    started_at INTEGER NOT NULL,
    finished_at INTEGER,
    status TEXT DEFAULT 'running',
    tool_call_count INTEGER DEFAULT 0,
    output_summary TEXT,
    error TEXT
  );
  -- Empty but for what bots have still to answer, and to deliver.
  CREATE TABLE IF NOT EXISTS bot_questions (
    id TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
    plugin_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    content TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS bot_answers (
    id TEXT PRIMARY KEY,
    plugin_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    content TEXT NOT NULL
  );
  -- Unused since SSH connections moved to ssh.json; kept so that every file has the same tables.
  CREATE TABLE IF NOT EXISTS ssh_groups (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    sort_order INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS ssh_connections (
    id TEXT PRIMARY KEY,
    group_id TEXT REFERENCES ssh_groups(id) ON DELETE SET NULL,
    name TEXT NOT NULL,
    host TEXT NOT NULL,
    port INTEGER NOT NULL DEFAULT 22,
    username TEXT NOT NULL,
    auth_type TEXT NOT NULL DEFAULT 'password',
    encrypted_password TEXT,
    private_key_path TEXT,
    encrypted_passphrase TEXT,
    startup_command TEXT,
    default_directory TEXT,
    proxy_jump TEXT,
    keep_alive_interval INTEGER DEFAULT 60,
    sort_order INTEGER NOT NULL DEFAULT 0,
    last_connected_at INTEGER,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
`

/** Columns that older files may lack, in the order in which they came. */
const LATER_COLUMNS: [table: string, column: string, type?: 'INTEGER'][] = [
  ['sessions', 'icon'],
  ['sessions', 'plugin_id'],
  ['sessions', 'external_chat_id'],
  ['sessions', 'plan_id'],
  ['sessions', 'provider_id'],
  ['sessions', 'model_id'],
  ['sessions', 'ssh_connection_id'],
  ['cron_jobs', 'plugin_id'],
  ['cron_jobs', 'plugin_chat_id'],
  ['cron_jobs', 'session_id'],
  ['cron_runs', 'output'],
  ['cron_runs', 'result'],
  ['cron_runs', 'notice'],
  ['cron_runs', 'is_last', 'INTEGER'],
  ['messages', 'source'],
  ['messages', 'provider_id'],
  ['messages', 'model_id'],
  ['messages', 'state'],
  ['sessions', 'plan_mode', 'INTEGER'],
  ['cron_jobs', 'made_by'],
  ['sessions', 'chat_person'],
  ['cron_runs', 'working_folder'],
  ['cron_runs', 'steps'],
  ['sessions', 'holds_chat', 'INTEGER'],
  ['cron_runs', 'is_lost', 'INTEGER'],
  ['cron_jobs', 'plugin_sender_id'],
]

/**
 * The first index gives the messages of one conversation already in their order, without sorting.
 * Those on columns that refer to another table also spare SQLite a search through the whole table
 * when a parent row is deleted. The two with a WHERE hold just the few rows that match, and SQLite
 * uses them only for queries whose own condition implies that one, such as status = 'running'.
 */
const INDEXES = `
  CREATE INDEX IF NOT EXISTS idx_messages_session ON messages(session_id, sort_order);
  CREATE INDEX IF NOT EXISTS idx_message_ends ON message_ends(message_id);
  CREATE INDEX IF NOT EXISTS idx_sessions_plugin ON sessions(plugin_id);
  CREATE INDEX IF NOT EXISTS idx_sessions_external_chat ON sessions(external_chat_id);
  CREATE INDEX IF NOT EXISTS idx_session_texts_missing ON session_texts(session_id) WHERE text IS NULL;
  CREATE INDEX IF NOT EXISTS idx_plans_session ON plans(session_id);
  CREATE INDEX IF NOT EXISTS idx_tasks_session ON tasks(session_id);
  CREATE INDEX IF NOT EXISTS idx_tasks_plan ON tasks(plan_id);
  CREATE INDEX IF NOT EXISTS idx_cron_runs_job ON cron_runs(job_id, started_at);
  CREATE INDEX IF NOT EXISTS idx_cron_runs_started ON cron_runs(started_at);
  CREATE INDEX IF NOT EXISTS idx_cron_runs_running ON cron_runs(id) WHERE status = 'running';
  CREATE INDEX IF NOT EXISTS idx_ssh_connections_group ON ssh_connections(group_id);
  CREATE INDEX IF NOT EXISTS idx_cron_jobs_session ON cron_jobs(session_id);
`

/**
 * Jobs of earlier versions don't say who made them. Those that report to a chat were planned there, unless their
 * conversation still exists and is one of the owner's own.
 */
const JOB_MAKERS = `
  UPDATE cron_jobs SET made_by = CASE
    WHEN plugin_id IS NULL OR session_id IN (SELECT id FROM sessions WHERE plugin_id IS NULL) THEN 'owner'
    ELSE 'chat'
  END WHERE made_by IS NULL;
`

/** Any change of a message removes the text that the search has of its conversation, as that no longer says the same. */
const TRIGGERS = `
  CREATE TRIGGER IF NOT EXISTS message_added AFTER INSERT ON messages
  BEGIN DELETE FROM session_texts WHERE session_id = new.session_id; END;
  CREATE TRIGGER IF NOT EXISTS message_changed AFTER UPDATE OF content ON messages
  BEGIN DELETE FROM session_texts WHERE session_id = new.session_id; END;
  CREATE TRIGGER IF NOT EXISTS message_removed AFTER DELETE ON messages
  BEGIN DELETE FROM session_texts WHERE session_id = old.session_id; END;
`
