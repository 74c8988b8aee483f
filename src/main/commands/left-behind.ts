/** Started by the shell that `guard.ts` keeps, when the host is gone: ends what its commands have left running. */
import { endCommands } from './end-commands.ts'

const [mark = '', ...leaders] = process.argv.slice(2)
await endCommands({ leaders: leaders.map(Number), mark, sparesWindows: true }, 1500)
