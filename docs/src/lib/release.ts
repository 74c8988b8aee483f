import { version } from '../../../package.json'
import { setupName, UPDATE_FOLDER, UPDATE_SERVER } from '../../../src/shared/update-server.ts'

/** The set-up of the newest release. There is one for Windows; while no server is named, there is none. */
export const windowsSetup = UPDATE_SERVER && `${UPDATE_SERVER}${UPDATE_FOLDER}${setupName(version)}`
