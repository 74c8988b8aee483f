/** Node's own HTTP without `fetch`, which a plain import of it brings along: 40 ms at every start, and 13 MB. */
export const { Agent, createServer, globalAgent, request } = process.getBuiltinModule('node:http')
