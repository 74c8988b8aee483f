import type { ComponentType } from 'react'
import { FileChangeCard } from '../components/chat/file-change/FileChangeCard.tsx'
import { AskUserQuestionCard } from '../components/chat/question/AskUserQuestionCard.tsx'
import { DelegationCard } from '../components/chat/sub-agent/DelegationCard.tsx'
import { TaskCard } from '../components/chat/task/TaskCard.tsx'
import { TeamEventCard } from '../components/chat/team/TeamEventCard.tsx'
import type { ToolCardProps, ToolCards } from '../components/chat/tool-call/call-view.ts'

/** The cards for calls of certain tools. Calls of all other tools are shown as a line, and folded when they repeat. */
export const toolCards: ToolCards = new Map<string, ComponentType<ToolCardProps>>([
  ['Write', FileChangeCard],
  ['Edit', FileChangeCard],
  ['MultiEdit', FileChangeCard],
  ['Delete', FileChangeCard],
  ['TaskCreate', TaskCard],
  ['TaskUpdate', TaskCard],
  ['AskUserQuestion', AskUserQuestionCard],
  ['Task', DelegationCard],
  ['TeamCreate', TeamEventCard],
  ['SendMessage', TeamEventCard],
  ['TeamStatus', TeamEventCard],
  ['TeamDelete', TeamEventCard],
])
