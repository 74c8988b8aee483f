import type { Done, Failed } from '../answers.ts'

/** Key-value access to one JSON file of the data directory; its values are the stores' own business. */
export interface KeyValueFile {
  /** The value under `key`, or the whole object without one. */
  get(key?: string): unknown
  /** An undefined `value` removes the key. */
  set(args: { key: string; value: unknown }): Done | Failed
}

/** `settings.json` */
export interface SettingsFile extends KeyValueFile {}

/** `sub-agents.json`: what they have done, which may be many megabytes. */
export interface SubAgentFile extends KeyValueFile {}

/** `config.json` */
export interface ConfigStore extends KeyValueFile {}
