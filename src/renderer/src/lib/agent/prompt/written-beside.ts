/** Files and folders that the user means without naming them: those that he had before him as he wrote. */
import { isReplaced } from '../../../base/api/context.ts'
import type { PlaceOfWork, WrittenBeside } from '../../../base/api/messages.ts'
import { reminderOf } from '../../../base/api/reminders.ts'
import { pathFrom } from '../../../base/ipc/fs-path.ts'
import type { Session } from '../../../stores/chat/session.ts'
import { findSession } from '../../../stores/chat/state.ts'
import { isQuestion } from '../../../stores/chat/transcript.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { normalizePath, resolveToolPath } from '../../tools/tool-paths.ts'
import { describeLeftBehind } from '../left-behind.ts'
import { listAtDesk } from '../side.ts'

/** The files that are open or selected right now. */
export function seeBeside(sessionId: string): WrittenBeside | undefined {
  const session = findSession(useChatStore.getState(), sessionId)
  const place = session && placeOf(session)
  if (!place) return undefined
  const { selectedFiles, previewPanelState } = useUIStore.getState()
  // Files of another machine are left out, since the agent would look for them on the machine where it works.
  const isElsewhere = previewPanelState && previewPanelState.sshConnectionId !== place.sshConnectionId
  return { openFiles: isElsewhere ? [] : selectedFiles, sshConnectionId: place.sshConnectionId }
}

/** Undefined for a chat, where no agent works. */
export const placeOf = ({ mode, workingFolder, sshConnectionId }: Session): PlaceOfWork | undefined =>
  mode === 'chat' ? undefined : { workingFolder, sshConnectionId }

/** The lines on open files, an earlier working folder and work left behind, for the context of the last question. */
export function describeBeside(sessionId: string): string[] {
  const session = findSession(useChatStore.getState(), sessionId)
  if (!session) return []
  const questions = session.messages.filter((message) => isQuestion(message) && !isReplaced(message))
  const asked = questions.at(-1)
  const { beside: own, leftBehind } = (asked && reminderOf(asked)) ?? {}
  // Questions from a bot's chat are worked on in another folder.
  const earlier = listAtDesk(session, questions.slice(0, -1)).flatMap(
    (question) => reminderOf(question)?.workedIn ?? [],
  )
  return [
    ...describeMove(session, earlier.at(-1)),
    ...(leftBehind ? [describeLeftBehind(leftBehind, session.workingFolder)] : []),
    // A report of a teammate comes without open files.
    ...(asked?.source === 'team' ? [] : describeOpenFiles(session, own ?? seeBeside(sessionId))),
  ]
}

function describeOpenFiles(session: PlaceOfWork, beside: WrittenBeside | undefined): string[] {
  if (!beside?.openFiles.length || beside.sshConnectionId !== session.sshConnectionId) return []
  const { openFiles } = beside
  return [
    `- Selected Files: ${openFiles.length} file${openFiles.length > 1 ? 's' : ''}`,
    ...openFiles.map((path) => `  - ${pathFrom(session.workingFolder, path)}`),
  ]
}

/**
 * The system prompt names only the current folder, where a model would look for an "a.txt" from earlier. The question itself
 * is about the current folder: a user who sees that it was the wrong one chooses another and has the question answered
 * again.
 */
function describeMove(session: PlaceOfWork, left: PlaceOfWork | undefined): string[] {
  if (!session.workingFolder || !left?.workingFolder || isSamePlace(left, session)) return []
  const isOtherMachine = left.sshConnectionId !== session.sshConnectionId
  const [now, before] = [session, left].map((place) => nameFolder(place, isOtherMachine))
  return [
    `- The working folder is ${now} now. Before this message, it was ${before}: relative paths from then refer to that folder.`,
  ]
}

const isSamePlace = (one: PlaceOfWork, other: PlaceOfWork) =>
  one.sshConnectionId === other.sshConnectionId && toWholePath(one) === toWholePath(other)

/** Earlier versions stored a working folder as it was typed, such as "~/app". */
const toWholePath = (place: PlaceOfWork) =>
  normalizePath(resolveToolPath(place.workingFolder, { sshConnectionId: place.sshConnectionId }))

function nameFolder({ workingFolder, sshConnectionId }: PlaceOfWork, withMachine: boolean): string {
  if (!withMachine) return `\`${workingFolder}\``
  const server = useSshStore.getState().connections.find(({ id }) => id === sshConnectionId)
  const machine = sshConnectionId ? `the server "${server?.name ?? sshConnectionId}"` : "the user's machine"
  return `\`${workingFolder}\` on ${machine}`
}
