/*
 * Puts the composer together: notices on top, then a drop area with the queued messages, the
 * attachments, the text field and the bar of buttons. The draft is kept under the conversation's
 * id; the handlers here pass changeDraft only the part that changes, and useDraft brings the
 * result back for rendering. useComposer supplies the field's ref, sending, and the functions that
 * add images and lines, which the drop area, field and toolbar share.
 */
import { useTranslation } from 'react-i18next'
import { useUIStore } from '../../../stores/ui-store.ts'
import type { WorkingFolder } from '../../folder-dialog/working-folder.ts'
import { AttachedImages } from './AttachedImages.tsx'
import { ComposerNotices } from './ComposerNotices.tsx'
import { ComposerToolbar } from './ComposerToolbar.tsx'
import './composer.css'
import { DropArea } from './DropArea.tsx'
import { hasContent } from './draft.ts'
import { changeDraft, NEW_CONVERSATION, useDraft } from './drafts.ts'
import { goOnInList } from './go-on-in-list.ts'
import { LongTexts } from './LongTexts.tsx'
import { MessageField } from './MessageField.tsx'
import { QueuePanel } from './QueuePanel.tsx'
import { SendButtons } from './SendButtons.tsx'
import { SkillChip } from './SkillChip.tsx'
import { type ComposerState, useComposer } from './use-composer.ts'

interface InputAreaProps extends Pick<ComposerState, 'onSend'> {
  /** Null where the message begins a conversation. */
  sessionId: string | null
  /** Called as the user types, so that what the answer needs can be read ahead. */
  onWrite?(): void
  /** Given while something works for the conversation, even if it is only the team. */
  onStop?: (() => void) | undefined
  /** Absent in the mode "Chat", which needs no folder. */
  onSelectFolder?: (() => void) | undefined
  /**
   * While it is missing, nothing can be sent in the modes that use tools.
   */
  workingFolder?: WorkingFolder | undefined
  isStreaming?: boolean
}

/** Where the user writes. The draft belongs to the conversation, not to this view. */
export function InputArea(props: InputAreaProps) {
  // A conversation that has not begun has no id yet, so its draft is kept under one fixed key.
  const id = props.sessionId ?? NEW_CONVERSATION
  // The id is also the React key: another conversation mounts a new Composer, so no local state or
  // ref is carried over.
  return <Composer key={id} id={id} {...props} />
}

function Composer({ id, ...props }: InputAreaProps & { id: string }) {
  const { sessionId, onWrite, onSend, onStop, onSelectFolder, workingFolder, isStreaming = false } = props
  const { t } = useTranslation('chat')
  const usesTools = useUIStore((state) => state.mode !== 'chat')
  // Blocks sending in two places: useComposer gets it for the sends it handles, and SendButtons to
  // disable the button.
  const needsFolder = usesTools && !workingFolder
  const draft = useDraft(id)
  const { field, send, showSent, addImages, insertLines } = useComposer(id, {
    isStreaming,
    canSend: !needsFolder,
    onSend,
  })
  const stop = () => {
    // The Stop button disappears with the run, and would take the focus with it.
    field.current?.focus()
    // Optional because `stop` exists even without onStop. SendButtons gets it only if there is
    // something to stop.
    onStop?.()
  }

  return (
    <section className="ui-column" aria-label={t('composer.title')}>
      <ComposerNotices
        sessionId={sessionId}
        needsFolder={needsFolder}
        workingFolder={workingFolder}
        onSelectFolder={onSelectFolder}
      />
      <DropArea onImages={addImages} onPaths={insertLines}>
        {sessionId && (
          <QueuePanel
            sessionId={sessionId}
            onDone={() => field.current?.focus()}
            onOvertaken={(text) => insertLines([text])}
          />
        )}
        {usesTools && draft.skill && (
          <SkillChip name={draft.skill} onRemove={() => changeDraft(id, { skill: null })} />
        )}
        <AttachedImages
          images={draft.images}
          onRemove={(gone, event) => {
            // Asked before the draft changes, while the clicked button is still in the list. If
            // the focus cannot stay in the list, the field takes it, so that keyboard users do not
            // lose their place.
            const staysInList = goOnInList(event)
            changeDraft(id, { images: draft.images.filter((image) => image !== gone) })
            if (!staysInList) field.current?.focus()
          }}
        />
        <LongTexts
          texts={draft.longTexts}
          onRemove={(gone, event) => {
            const staysInList = goOnInList(event)
            // Removed by position, not by content: of two equal texts, only the chosen one goes.
            changeDraft(id, { longTexts: draft.longTexts.filter((_, index) => index !== gone) })
            if (!staysInList) field.current?.focus()
          }}
        />
        <MessageField
          ref={field}
          value={draft.text}
          onValueChange={(text) => {
            changeDraft(id, { text })
            onWrite?.()
          }}
          onSend={send}
          onShowSent={showSent}
          onImages={addImages}
          onLongText={(text) => changeDraft(id, { longTexts: [...draft.longTexts, text] })}
        />
        <div className="composer-bar">
          <ComposerToolbar
            isStreaming={isStreaming}
            workingFolder={workingFolder}
            onSelectFolder={onSelectFolder}
            onImages={addImages}
            onSelectSkill={(skill) => {
              // The draft holds one skill, so a new choice replaces the last one.
              changeDraft(id, { skill })
              field.current?.focus()
            }}
          />
          <SendButtons
            sessionId={sessionId}
            draft={draft}
            canSend={!needsFolder && hasContent(draft)}
            isStreaming={isStreaming}
            onSend={send}
            onStop={onStop && stop}
          />
        </div>
      </DropArea>
    </section>
  )
}
