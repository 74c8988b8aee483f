/*
 * Joins the texts of a conversation, one module for each part of it, into the area that is looked
 * up with `ns: 'chat'`. The name of a group is the first step of a key: answerFailure builds
 * `bots.${reason}`, so the reason `unanswered` leads to the text of that name in `bots`. Nested
 * texts need the longer path, such as `answer.cutOff.length`.
 */
import { answer } from './chat/answer.ts'
import { assistantMessage } from './chat/assistant-message.ts'
import { bots } from './chat/bots.ts'
import { composer } from './chat/composer.ts'
import { error } from './chat/error.ts'
import { fileChange } from './chat/file-change.ts'
import { input } from './chat/input.ts'
import { messageList } from './chat/message-list.ts'
import { permission } from './chat/permission.ts'
import { question } from './chat/question.ts'
import { skills } from './chat/skills.ts'
import { subAgent } from './chat/sub-agent.ts'
import { teamEvent } from './chat/team-event.ts'
import { thinking } from './chat/thinking.ts'
import { todo } from './chat/todo.ts'
import { toolCall } from './chat/tool-call.ts'
import { toolGroup } from './chat/tool-group.ts'
import { userMessage } from './chat/user-message.ts'
import { waiting } from './chat/waiting.ts'

/**
 * The name of each import is also its key, so renaming an import breaks lookups that spell the old
 * name.
 */
export const enChat = {
  answer,
  bots,
  composer,
  input,
  permission,
  question,
  toolCall,
  subAgent,
  teamEvent,
  todo,
  thinking,
  messageList,
  skills,
  userMessage,
  waiting,
  assistantMessage,
  toolGroup,
  fileChange,
  error,
}
