/** One thing that the agent has started, with more room than the conversation has for it. */
import { Bot, FileText, SquareTerminal, X } from 'lucide-react'
import { AnimatePresence } from 'motion/react'
import { useTranslation } from 'react-i18next'
import { type DetailPanelContent, useUIStore } from '../../../stores/ui-store.ts'
import { PageBoundary } from '../../errors/PageBoundary.tsx'
import { useRoom } from '../../layout/room.ts'
import { FadeIn } from '../../motion/presets.tsx'
import { IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelHeader } from '../../ui/PanelHeader.tsx'
import { SubAgentDetailView } from './SubAgentDetailView.tsx'
import { TerminalDetailView } from './TerminalDetailView.tsx'
import '../workspace.css'

/**
 * The type of the store's content is read twice: here for icon and title, and in DetailView for
 * what stands below. A new type has to be added in both places, or it falls through to the general
 * title and the empty note.
 */
export function DetailPanel() {
  const { t } = useTranslation('layout')
  const content = useUIStore((state) => state.detailPanelContent)
  const width = useRoom(({ widths }) => widths.detail)
  // With `as const` each pair stays a tuple, so that Icon keeps the type of a component and title
  // that of a string.
  const [Icon, title] =
    content?.type === 'subagent'
      ? ([Bot, t('detailPanel.subAgent')] as const)
      : content?.type === 'terminal'
        ? ([SquareTerminal, t('detailPanel.terminal')] as const)
        : ([FileText, t('detailPanel.details')] as const)
  // The fade is keyed by the type alone: changing from a sub-agent to a command lets the old view
  // leave before the new one enters, while going from one command to another swaps without a fade.
  // The header stays outside PageBoundary, so closing the panel does not depend on the view
  // within.
  return (
    <aside className="workspace-panel" style={{ width }} aria-label={title}>
      <PanelHeader icon={<Icon />} title={title}>
        <IconButton
          label={t('detailPanel.closePanel')}
          icon={<X />}
          onClick={useUIStore.getState().closeDetailPanel}
        />
      </PanelHeader>
      <AnimatePresence mode="wait" initial={false}>
        <FadeIn key={content?.type ?? 'none'} className="workspace-view">
          <PageBoundary>
            <DetailView content={content} />
          </PageBoundary>
        </FadeIn>
      </AnimatePresence>
    </aside>
  )
}

/** The runs of sub-agents share one view, so that what is unfolded there stays; each command has its own. */
function DetailView({ content }: { content: DetailPanelContent | null }) {
  const { t } = useTranslation('layout')
  // There is no key here, so another toolUseId reaches the mounted view as a changed prop, and the
  // view itself must notice it.
  if (content?.type === 'subagent') return <SubAgentDetailView toolUseId={content.toolUseId} />
  // The key mounts a new view for each process, so local state such as a half-typed input does not
  // pass to another command.
  if (content?.type === 'terminal')
    return <TerminalDetailView key={content.processId} processId={content.processId} />
  // Reached when the content is null, as well as for a type not handled above.
  return <EmptyState icon={<FileText />} title={t('detailPanel.noContent')} />
}
