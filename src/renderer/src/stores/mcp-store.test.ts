/*
 * Runs the store against a started application, and lets a refresh of all servers overlap with a
 * connection that fails.
 */
import { expect, test } from 'vitest'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

test('why a server cannot be connected is told, also when its state was asked for a moment before', async () => {
  const app = await startApplicationForPage()
  try {
    const { useMcpStore } = await import('./mcp-store.ts')
    const { addServer, refreshAllServers, connectServer } = useMcpStore.getState()
    const id = await addServer({ name: 'Desk', enabled: true, transport: 'stdio', command: 'none' })
    // The refresh starts first and sees no state for this id; 'connecting' then differs from that,
    // so its answer is dropped here.
    await Promise.all([refreshAllServers(), connectServer(id)])
    const { serverStatuses, serverErrors } = useMcpStore.getState()
    expect(serverStatuses[id]).toBe('error')
    expect(serverErrors[id]?.error).toContain('none')
  } finally {
    await app.close()
  }
})
