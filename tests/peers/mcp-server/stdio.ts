/** A program that speaks over its standard streams, started by the application. */
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { createServer } from './offer.ts'

console.log('This line is no message.')
// It must be ended: the end of its input does not do it.
setInterval(() => undefined, 60_000)
await createServer().connect(new StdioServerTransport())
