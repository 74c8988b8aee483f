/**
 * A server that is a folder of this machine: what the host is asked to do at `/srv/app` over its connection happens in
 * `~/server`. Nothing lies at `/srv/app` itself, so that a request which goes any other way finds nothing.
 */
import { fileURLToPath } from 'node:url'

/** What a session has that works there. */
export const onServer = { workingFolder: '/srv/app', sshConnectionId: 'folder' }

/** For `startApplication`: puts it in the place of the host's own module for connections. */
export const withFolderServer = { imports: [fileURLToPath(new URL('./stand-in.ts', import.meta.url))] }
