/*
 * Shows the tools, resources and prompts of one server in three tabs. The lists come from the
 * store by server id and are brought into one common row shape, so that a single piece of markup
 * can draw all of them. The open tab belongs to the parent, which passes `kind` in and hears of
 * changes through `onKindChange`.
 */
import { FileText, MessageSquare, Wrench } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { Tabs } from '../../ui/Tabs.tsx'

/**
 * A row of any tab. The optional parts are drawn when they are present and not empty, so each kind
 * fills in just what it has.
 */
interface Entry {
  key: string
  name: string
  isCode?: boolean
  uri?: string
  description?: string | undefined
  args?: string | undefined
}

export type OfferKind = 'tools' | 'resources' | 'prompts'

export interface ServerOfferProps {
  id: string
  kind: OfferKind
  onKindChange(kind: OfferKind): void
}

/** What a connected server has for the agents. */
export function ServerOffer({ id, kind, onKindChange }: ServerOfferProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  // The list is undefined for a server without an entry. The fallback to `[]` stands below,
  // outside the selector: a selector that made a new array on each call would look like a changed
  // state to the store.
  const tools = useMcpStore((state) => state.serverTools[id])
  const resources = useMcpStore((state) => state.serverResources[id])
  const prompts = useMcpStore((state) => state.serverPrompts[id])

  // All three lists are built whatever tab is open, because each tab shows its count. Resources
  // are keyed by address rather than by name. Prompts are taken apart since their arguments are
  // objects: `[{ name: 'city' }, { name: 'days' }]` becomes `city, days`.
  const entries: Record<OfferKind, Entry[]> = {
    tools: (tools ?? []).map((tool) => ({ key: tool.name, isCode: true, ...tool })),
    resources: (resources ?? []).map((resource) => ({ key: resource.uri, ...resource })),
    prompts: (prompts ?? []).map(({ name, description, arguments: args }) => ({
      key: name,
      name,
      description,
      args: args?.map((argument) => argument.name).join(', '),
    })),
  }
  const emptyText = { tools: t('noTools'), resources: t('noResources'), prompts: t('noPrompts') }[kind]
  return (
    <Tabs
      label={t('title')}
      value={kind}
      onValueChange={onKindChange}
      tabs={[
        {
          value: 'tools',
          label: t('offer.tools'),
          icon: <Wrench aria-hidden />,
          count: entries.tools.length,
        },
        {
          value: 'resources',
          label: t('offer.resources'),
          icon: <FileText aria-hidden />,
          count: entries.resources.length,
        },
        {
          value: 'prompts',
          label: t('offer.prompts'),
          icon: <MessageSquare aria-hidden />,
          count: entries.prompts.length,
        },
      ]}
      className="mt-3 shrink-0 [&>.ui-tabs]:px-0"
    >
      <ul className="max-h-60 overflow-y-auto">
        {entries[kind].map(({ key, name, isCode, uri, description, args }) => (
          <li key={key} className="border-b border-line py-1.5 pr-2 last:border-0">
            <div className={isCode ? 'font-mono text-xs' : undefined}>{name}</div>
            {uri && <code className="block text-xs wrap-anywhere text-ink-faint">{uri}</code>}
            {description && <small className="line-clamp-2">{description}</small>}
            {args && <small>{t('offer.args', { args })}</small>}
          </li>
        ))}
      </ul>
      {!entries[kind].length && <p className="py-3 text-ink-faint">{emptyText}</p>}
    </Tabs>
  )
}
