/** Started by the shell that `guard.ts` keeps, when the host is gone: ends the commands given by their numbers. */
import { endCommands } from './end-commands.ts'

await endCommands(process.argv.slice(2).map(Number), 1500)
