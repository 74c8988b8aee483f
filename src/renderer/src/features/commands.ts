import type { Command } from '../components/command-palette/command.ts'
import { modeCommands } from '../components/command-palette/mode-commands.ts'
import { modelCommands } from '../components/command-palette/model-commands.ts'
import { promptCommands } from '../components/command-palette/prompt-commands.ts'
import { sessionCommands } from '../components/command-palette/session-commands.ts'
import { windowCommands } from '../components/command-palette/window-commands.ts'
import type { commandPalette as texts } from '../locales/en/layout/command-palette.ts'

interface CommandGroup {
  heading: keyof typeof texts
  /** Called each time the palette opens. A group without commands is not shown. */
  list(): Command[]
}

/** What the command palette offers, above the conversations. */
export const commandGroups: CommandGroup[] = [
  { heading: 'actions', list: windowCommands },
  { heading: 'switchModel', list: modelCommands },
  { heading: 'switchMode', list: modeCommands },
  { heading: 'currentSession', list: sessionCommands },
  { heading: 'quickPrompts', list: promptCommands },
]
