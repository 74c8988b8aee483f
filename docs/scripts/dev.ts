/** Next's own development server, which would otherwise report to its maker how it is used. */
import { argv, env } from 'node:process'

env.NEXT_TELEMETRY_DISABLED = '1'
argv.push('dev')
await import('next/dist/bin/next')
