import { homedir } from 'node:os'
import { join } from 'node:path'

/** Everything the application keeps for its user; created by whoever first writes into it. */
export function getDataDir(): string {
  return join(homedir(), '.Zenthari')
}
