/*
 * Answers a pattern and a folder with the matching paths as JSON.
 */
import { globSync } from 'node:fs'
import { answerWith } from './run-program.ts'

await answerWith(([pattern = '', cwd = '']) => JSON.stringify(globSync(pattern, { cwd })))
