/*
 * Gives each work mode its title, description and suggestions as keys of `messageList`, not as
 * finished text. A misspelt key, or a mode of `WorkMode` without an entry, therefore fails type
 * checking.
 */
import type { messageList } from '../../../locales/en/chat/message-list.ts'
import type { WorkMode } from '../../../stores/ui-store.ts'

interface ModeContent {
  title: keyof typeof messageList
  description: keyof typeof messageList
  suggestions: (keyof typeof messageList)[]
}

export const modeContent: Record<WorkMode, ModeContent> = {
  chat: {
    title: 'startConversation',
    description: 'startConversationDesc',
    suggestions: ['explainAsync', 'compareRest', 'writeRegex'],
  },
  tavrin: {
    title: 'startTavrin',
    description: 'startTavrinDesc',
    suggestions: ['summarizeProject', 'findBugs', 'addErrorHandling'],
  },
  code: {
    title: 'startCoding',
    description: 'startCodingDesc',
    suggestions: ['buildCli', 'createRestApi', 'writeScript'],
  },
}
