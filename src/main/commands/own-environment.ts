/**
 * The environment in which the user has started this application, without what npm has added for that: neither its variables,
 * which nvm refuses to work with, nor its folders in PATH, where a Node of another version comes first.
 */
import { delimiter } from 'node:path'
import { APPLICATION } from '../installation.ts'

export function ownEnvironment(): NodeJS.ProcessEnv {
  const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !name.startsWith('npm_')))
  const folders = (process.env.PATH ?? '').split(delimiter)
  return { ...env, PATH: folders.filter((folder) => !folder.startsWith(APPLICATION)).join(delimiter) }
}
