/** What is said, and proposed, to someone who has not written anything yet. */
import type { messageList } from '../../../locales/en/chat/message-list.ts'
import type { WorkMode } from '../../../stores/ui-store.ts'

/**
 * Keys, not text: the page translates them while rendering, so the hints follow the chosen
 * language.
 */
type TextKey = keyof typeof messageList

interface ModeHints {
  title: TextKey
  description: TextKey
  suggestions: TextKey[]
  /** Once a working folder is chosen. */
  folderSuggestions?: TextKey[]
}

/**
 * `Record` demands an entry for every `WorkMode`, so the page can destructure the result without a
 * check. Within a list, the order is that of the buttons, and a key may not repeat, since it
 * identifies its list item.
 */
export const modeHints: Record<WorkMode, ModeHints> = {
  chat: {
    title: 'startConversation',
    description: 'startConversationDesc',
    suggestions: ['explainAsync', 'compareRest', 'writeRegex'],
  },
  tavrin: {
    title: 'startTavrin',
    description: 'startTavrinDesc',
    suggestions: ['reviewCodebase', 'addTests', 'refactorError'],
    folderSuggestions: ['summarizeProject', 'findBugs', 'addErrorHandling'],
  },
  code: {
    title: 'startCoding',
    description: 'startCodingDesc',
    suggestions: ['buildCli', 'createRestApi', 'writeScript'],
    folderSuggestions: ['addFeature', 'writeTestsExisting', 'optimizePerformance'],
  },
}
