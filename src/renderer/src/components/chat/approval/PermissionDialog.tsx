import { Bot, CalendarClock, Shield, ShieldAlert } from 'lucide-react'
import { AlertDialog } from 'radix-ui'
import { Fragment, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toolRegistry } from '../../../lib/agent/tool-registry.ts'
import type { ToolCallState } from '../../../stores/agent/tool-calls.ts'
import { FolderSign } from '../../folder-dialog/FolderSign.tsx'
import { useMachineName } from '../../folder-dialog/use-machine-name.ts'
import type { WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { Badge } from '../../ui/Badge.tsx'
import { Button } from '../../ui/Button.tsx'
import { Collapsible } from '../../ui/Collapsible.tsx'
import { Keys } from '../../ui/Keys.tsx'
import { isComposing } from '../../ui/typing-keys.ts'
import { useDialogLayer } from '../../ui/use-dialog-layer.ts'
import { textOf } from '../tool-call/tool-input.ts'
import { viewOf } from '../tool-call/tool-views.tsx'
import { useFieldNames } from '../tool-call/use-field-names.ts'
import { useToolLabel } from '../tool-call/use-tool-label.ts'
import './approval.css'
import { usePause } from '../../../hooks/use-pause.ts'
import { showHidden } from './show-hidden.ts'
import { useLetters } from './use-letters.ts'

const RISKS = {
  high: { tone: 'danger', badge: 'danger', label: 'permission.dangerous' },
  medium: { tone: 'warning', badge: undefined, label: 'permission.caution' },
  low: { tone: undefined, badge: undefined, label: 'permission.readsOnly' },
} as const

/** Groups of tools whose effect depends on the working folder, which the question then names. */
const GROUPS_OF_FOLDER = ['fileSystem', 'search', 'shell']

export interface PermissionDialogProps {
  /** The call to ask about. The dialog is open as long as there is one. */
  toolCall: ToolCallState | undefined
  /** The conversation that asks, when it is not the one on screen. */
  conversation?: string | undefined
  onAllow(): void
  onDeny(): void
  /** Escape: denies the call, and ends the run of the conversation on screen. */
  onStop(): void
}

/** Asks about one call. Only an answer closes it: neither a click beside it nor anything typed before it was seen. */
export function PermissionDialog({ toolCall, conversation, onAllow, onDeny, onStop }: PermissionDialogProps) {
  const { t } = useTranslation(['chat', 'common'])
  const isOpen = toolCall !== undefined
  const layer = useDialogLayer(isOpen)
  const isReady = usePause(toolCall?.id)
  const takesLetters = useLetters(toolCall?.id, isReady) && isReady
  const content = useRef<HTMLDivElement>(null)
  // While the dialog fades out, it still shows the call that it asked about.
  const [shown, setShown] = useState({ toolCall, conversation })
  const isOutdated = toolCall !== shown.toolCall || conversation !== shown.conversation
  if (toolCall && isOutdated) setShown({ toolCall, conversation })

  // Moves the focus to each further call. The first one gets it in `onOpenAutoFocus`, when the dialog can hold it: before
  // that, a page that changes behind it would take the focus away.
  const id = toolCall?.id
  useLayoutEffect(() => {
    if (id !== undefined) focusQuestion(content.current)
  }, [id])

  useEffect(() => {
    if (!isReady) return
    const answer = (press: KeyboardEvent) => {
      const { activeElement } = document
      const isMeant = activeElement === document.body || content.current?.contains(activeElement)
      const letters = takesLetters && { y: onAllow, n: onDeny }
      const run = isMeant && { ...letters, escape: onStop }[readKey(press)]
      if (!run) return
      press.preventDefault()
      run()
    }
    addEventListener('keydown', answer, true)
    return () => removeEventListener('keydown', answer, true)
  }, [isReady, takesLetters, onAllow, onDeny, onStop])

  const need = shown.toolCall?.requiresApproval
  // When a sub-agent or teammate asks, Escape also stops those who work beside it.
  const ends = shown.toolCall?.askedBy ? 'denyAndStopAll' : 'denyAndStop'
  const whatStops = shown.conversation ? 'denyOnly' : ends
  const risk = shown.toolCall && viewOf(shown.toolCall.name)?.risk
  return (
    <AlertDialog.Root open={isOpen}>
      <AlertDialog.Portal>
        <AlertDialog.Overlay className="ui-scrim">
          <AlertDialog.Content
            ref={content}
            className="ui-dialog"
            data-size="lg"
            {...layer}
            onEscapeKeyDown={(event) => event.preventDefault()}
            onOpenAutoFocus={(event) => {
              // The focus goes to the text: a button would be pressed by a user who is still typing.
              event.preventDefault()
              // The focus is moved here, since a menu or dialog that was open before holds it until now.
              focusQuestion(content.current)
            }}
          >
            {shown.toolCall && (
              <Question key={shown.toolCall.id} {...shown} toolCall={shown.toolCall}>
                <AlertDialog.Title className="approval-title" data-tone={risk && RISKS[risk].tone}>
                  <ShieldAlert aria-hidden />
                  {t('permission.title')}
                </AlertDialog.Title>
              </Question>
            )}
            <div className="ui-dialog-footer">
              <p className="approval-note">
                {t(need === 'each time' ? 'permission.eachTime' : 'permission.rememberTool')} <br />
                <Keys keys="Esc" /> {t(`permission.${whatStops}`)}
                {need !== 'each time' && (
                  <>
                    {' · '}
                    <Keys keys="Ctrl+Shift+A" /> {t('permission.autoApproveAll')}
                  </>
                )}
              </p>
              <Button disabled={!isReady} aria-keyshortcuts={takesLetters ? 'N' : undefined} onClick={onDeny}>
                {t('common:action.deny')} <KeyCap name="N" isOn={takesLetters} />
              </Button>
              <Button
                variant="primary"
                disabled={!isReady}
                aria-keyshortcuts={takesLetters ? 'Y' : undefined}
                onClick={onAllow}
              >
                {t('common:action.allow')} <KeyCap name="Y" isOn={takesLetters} />
              </Button>
            </div>
          </AlertDialog.Content>
        </AlertDialog.Overlay>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  )
}

/** The key that was pressed; empty for a held key, one that an input method uses, and a shortcut such as Ctrl+Y. */
function readKey(press: KeyboardEvent): string {
  const isShortcut = press.ctrlKey || press.metaKey || press.altKey
  return press.repeat || isShortcut || isComposing(press) ? '' : press.key.toLowerCase()
}

/** The letter that answers the question, faint while it does nothing. */
const KeyCap = ({ name, isOn }: { name: string; isOn: boolean }) => (
  <span aria-hidden className={isOn ? 'ml-1' : 'ml-1 opacity-40'}>
    <Keys keys={name} />
  </span>
)

interface QuestionProps {
  toolCall: ToolCallState
  conversation: string | undefined
  children: ReactNode
}

/**
 * Focuses the text of the question. With each new call, a screen reader then reads it out, and keys typed meanwhile do
 * nothing.
 */
const focusQuestion = (dialog: HTMLElement | null) =>
  dialog?.querySelector<HTMLElement>('[role="document"]')?.focus()

function Question({
  toolCall: { name, input, askedBy, workingFolder },
  conversation,
  children,
}: QuestionProps) {
  const { t } = useTranslation('chat')
  const { group = '', isReadOnly } = toolRegistry.get(name) ?? {}
  const view = viewOf(name)
  const label = useToolLabel(name)
  const Icon = view?.icon ?? Shield
  const purpose = group === 'shell' && showHidden(textOf(input.description))
  const summary = view?.ask?.(input, t)
  const { facts, rest } = view?.tell?.(input) ?? { facts: '', rest: input }
  return (
    <div tabIndex={-1} role="document" className="approval">
      {children}
      <AlertDialog.Description asChild>
        <div className="contents">
          {(askedBy || conversation) && (
            <p className="approval-asker">
              {askedBy && (
                <Badge tone="agent">
                  <Bot aria-hidden />
                  {t('permission.askedBy', { name: showHidden(askedBy) })}
                </Badge>
              )}
              {conversation && (
                <span className="truncate">
                  {t('permission.askedIn', { title: showHidden(conversation) })}
                </span>
              )}
            </p>
          )}
          <div className="approval-tool" data-tone={view?.tone}>
            <Icon aria-hidden />
            <span className="truncate">{view ? t(`permission.toolLabels.${view.label}`) : label}</span>
            {view && <code className="truncate">{name}</code>}
            {view && <Badge tone={RISKS[view.risk].badge}>{t(RISKS[view.risk].label)}</Badge>}
          </div>
          {facts && (
            <p className="approval-facts">
              <CalendarClock aria-hidden />
              {showHidden(facts)}
            </p>
          )}
          {view?.allows && <p>{t(`permission.${view.allows}`)}</p>}
          {purpose && <p className="approval-purpose">{t('permission.purpose', { purpose })}</p>}
          {summary && (
            <Subject>
              <pre>{showHidden(summary)}</pre>
            </Subject>
          )}
          {workingFolder && GROUPS_OF_FOLDER.includes(group) && <ApprovalFolder {...workingFolder} />}
        </div>
      </AlertDialog.Description>
      {summary ? (
        <Collapsible
          title={t('permission.showFullInput')}
          defaultOpen={group === 'fileSystem' && !isReadOnly}
        >
          <FullInput input={input} isOwn={view !== undefined} />
        </Collapsible>
      ) : (
        <FullInput input={rest} isOwn={view !== undefined} />
      )}
    </div>
  )
}

/** The folder in which the call works, with its machine: on a server, others may depend on what a command does there. */
function ApprovalFolder({ path, sshConnectionId }: WorkingFolder) {
  const machine = useMachineName(sshConnectionId)
  return (
    <p className="approval-folder">
      <FolderSign sshConnectionId={sshConnectionId} />
      {machine && <b>{machine}:</b>}
      <span className="path" title={showHidden(path)}>
        <bdi>{showHidden(path)}</bdi>
      </span>
    </p>
  )
}

/** The text that the user decides on. A note says when its end is out of sight, since that may be what matters. */
function Subject({ children }: { children: ReactNode }) {
  const { t } = useTranslation('chat')
  const box = useRef<HTMLDivElement>(null)
  const [hasMore, setMore] = useState(false)
  const look = () => {
    const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = box.current ?? {}
    setMore(scrollHeight - scrollTop - clientHeight > 1)
  }
  useLayoutEffect(look, [])
  return (
    <>
      <div ref={box} className="approval-subject" onScroll={look}>
        {children}
      </div>
      {hasMore && <p className="approval-more">{t('permission.more')}</p>}
    </>
  )
}

/** The input field by field. Text keeps its lines, and no value can look as if it were a field of its own. */
function FullInput({ input, isOwn }: { input: Record<string, unknown>; isOwn: boolean }) {
  const nameOf = useFieldNames(isOwn)
  return (
    <Subject>
      <dl className="approval-input">
        {Object.entries(input).map(([name, value]) => (
          <Fragment key={name}>
            <dt>{nameOf(name)}</dt>
            <dd>{showHidden(typeof value === 'string' ? value : JSON.stringify(value, null, 2))}</dd>
          </Fragment>
        ))}
      </dl>
    </Subject>
  )
}
