/*
 * Puts the translate page together: a header with the way back, the choice of mode and the model,
 * and below it one of the two layouts. Without a usable model, a hint that leads to the provider
 * settings stands in their place. The page element also takes dropped files, through handlers that
 * are spread onto it and that turn files away while a translation runs. Mode and texts lie in
 * stores, so closing the page loses neither.
 */
import { ArrowLeft, Bot, Languages, Settings, Zap } from 'lucide-react'
import { type DragEvent, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useProviderStore } from '../../stores/provider-store.ts'
import { useTranslateStore } from '../../stores/translate-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'
import { SegmentedControl } from '../ui/RadioGroup.tsx'
import { AgentMode } from './AgentMode.tsx'
import { dropDocument } from './documents.ts'
import { ModelPicker } from './ModelPicker.tsx'
import { SimpleMode } from './SimpleMode.tsx'
import './translate.css'

/** Translates texts and documents. The texts outlive the page, and so does a translation under way. */
export function TranslatePage() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  const isAgent = useTranslateStore((state) => state.agentMode)
  // Both switches have to be on: a provider that is enabled but has all its models switched off
  // does not count.
  const hasModel = useProviderStore(({ providers }) =>
    providers.some(({ enabled, models }) => enabled && models.some((model) => model.enabled)),
  )
  const page = useRef<HTMLElement>(null)
  // Puts the cursor into the source field once, when the page opens. Without a model there is no
  // field, and the optional calls let that pass.
  useEffect(() => page.current?.querySelector('textarea')?.focus(), [])

  return (
    <main ref={page} className="ui-page translate" {...useDocumentDrop()}>
      <header>
        <IconButton
          label={t('back')}
          tooltipSide="right"
          icon={<ArrowLeft />}
          onClick={useUIStore.getState().closeTranslatePage}
        />
        <div>
          <h1 className="truncate">{t('title')}</h1>
          <p className="truncate">{t('subtitle')}</p>
        </div>
        <SegmentedControl
          aria-label={t('mode')}
          value={isAgent ? 'agent' : 'simple'}
          onValueChange={(mode) => useTranslateStore.getState().setAgentMode(mode === 'agent')}
          options={[
            { value: 'simple', label: t('modeSimple'), hint: t('modeSimpleDesc'), icon: <Zap aria-hidden /> },
            { value: 'agent', label: t('modeAgent'), hint: t('modeAgentDesc'), icon: <Bot aria-hidden /> },
          ]}
        />
        <ModelPicker disabled={!hasModel} />
      </header>
      {hasModel ? isAgent ? <AgentMode /> : <SimpleMode /> : <NoModel />}
    </main>
  )
}

function NoModel() {
  const { t } = useTranslation('layout', { keyPrefix: 'translatePage' })
  return (
    <EmptyState
      className="m-auto pb-24"
      icon={<Languages aria-hidden />}
      title={t('noProviders')}
      description={t('noProvidersHint')}
      action={
        <Button
          variant="primary"
          icon={<Settings aria-hidden />}
          onClick={() => useUIStore.getState().openSettingsPage('provider')}
        >
          {t('openProviderSettings')}
        </Button>
      }
    />
  )
}

/** A document may fall anywhere on the page, but not into the middle of a translation. */
function useDocumentDrop() {
  const isTranslating = useTranslateStore((state) => state.isTranslating)
  const [isOver, setOver] = useState(false)
  // During a drag the browser tells the types but not yet the files, so the type is what can be
  // asked. Dragged text does not match, and dropping it into the field works as usual.
  const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files')
  return {
    'data-over': (isOver && !isTranslating) || undefined,
    onDragOver(event: DragEvent) {
      if (!holdsFiles(event)) return
      // `preventDefault` allows the drop: without it the browser would not hand the files over.
      event.preventDefault()
      // The drag is still claimed during a translation, but the pointer shows that nothing can be
      // dropped.
      if (isTranslating) event.dataTransfer.dropEffect = 'none'
      setOver(true)
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // The event also comes when the pointer moves from one element of the page to another, and
      // the mark would flicker if each of them counted. `relatedTarget` is where the pointer goes:
      // inside the page the mark stays, and with null, as when it leaves the window, the mark
      // goes.
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false)
    },
    onDrop(event: DragEvent) {
      setOver(false)
      if (!holdsFiles(event)) return
      // Prevented even while translating, or the browser might open the file in place of the app.
      event.preventDefault()
      // The files are copied into an array at once, since the browser gives access to the dragged
      // data only while the event is handled.
      if (!isTranslating) void dropDocument([...event.dataTransfer.files])
    },
  }
}
