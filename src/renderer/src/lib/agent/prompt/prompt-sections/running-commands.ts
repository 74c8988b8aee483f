/*
 * Tells a run on which machine its commands take effect, and adds a hint on loading pages only
 * when the system names a browser.
 */
import type { PromptRun } from '../prompt-run.ts'
import rules from './running-commands.md?raw'

export const describeCommands = ({ system }: PromptRun): string => `<running_commands>
You can run terminal commands on ${system?.isServer ? 'the server' : "the user's machine"}.
${rules.trimEnd()}${system?.browser ? tellBrowser(system.browser) : ''}
</running_commands>`

/**
 * Begins with a line break because it is appended directly to the trimmed rules, as one more item
 * of their list.
 */
const tellBrowser = (browser: string) => `
- That a server answers 200 says nothing on what its page shows. Load it: \`"${browser}" --headless --dump-dom --enable-logging=stderr URL\`.`
