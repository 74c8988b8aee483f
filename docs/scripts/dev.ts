/** Next's own development server, which would otherwise report to its maker how it is used. */
process.env.NEXT_TELEMETRY_DISABLED = '1'
process.argv.push('dev')
await import('next/dist/bin/next')
