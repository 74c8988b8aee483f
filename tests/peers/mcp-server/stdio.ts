/** An MCP server that speaks over its standard streams, which the application starts as a program. */
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { createServer } from './offer.ts'

console.log('This line is no message.')
// Keeps the program running after the end of its input, so that the application has to end it.
setInterval(() => undefined, 60_000)
await createServer().connect(new StdioServerTransport())
