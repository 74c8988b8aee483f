/*
 * Offers a menu in which the connected MCP servers can be switched on and off for agents. Servers,
 * statuses, tools and active ids all come from the MCP store; a toggle goes back to that store,
 * and the check marks, hint and count follow from the new ids.
 */
import { Cable, Settings } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { DropdownMenu } from '../../ui/Menu.tsx'
import type { ComposerToolProps } from './composer-tool-props.ts'
import { ToolButton } from './ToolButton.tsx'

/** Which of the connected MCP servers agents are offered. Without any there is nothing to choose. */
export function McpServersButton({ disabled }: ComposerToolProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  const servers = useMcpStore((state) => state.servers)
  const statuses = useMcpStore((state) => state.serverStatuses)
  const tools = useMcpStore((state) => state.serverTools)
  const activeIds = useMcpStore((state) => state.activeMcpIds)
  // Both are needed: a server that is switched off is left out even if its status still says
  // connected.
  const connected = servers.filter(({ id, enabled }) => enabled && statuses[id] === 'connected')
  if (!connected.length) return null
  // The active ids may name servers that are not connected. If a and b are active but only a is
  // connected, the button counts 1.
  const active = connected.filter(({ id }) => activeIds.includes(id))
  const hint = active.length
    ? `${t('activeMcpServers')} ${active.map(({ name }) => name).join(', ')}`
    : t('mcpLabel')
  return (
    <DropdownMenu
      side="top"
      entries={[
        { type: 'heading', label: t('availableMcps') },
        ...connected.map(({ id, name }) => ({
          type: 'check' as const,
          label: name,
          description: t('mcpToolCount', { count: tools[id]?.length ?? 0 }),
          checked: active.some((server) => server.id === id),
          keepsOpen: true,
          // Uses the store directly, as an action needs no subscription. The menu stays open, so
          // several servers can be switched in a row.
          onCheckedChange: () => useMcpStore.getState().toggleActiveMcp(id),
        })),
        { type: 'rule' },
        {
          label: t('configureMcpServers'),
          icon: <Settings />,
          onSelect: () => useUIStore.getState().openSettingsPage('mcp'),
        },
      ]}
    >
      <ToolButton
        hint={hint}
        icon={<Cable aria-hidden />}
        aria-label={hint}
        data-on={active.length > 0 || undefined}
        opens
        disabled={disabled}
      >
        {active.length > 0 && t('mcpCount', { count: active.length })}
      </ToolButton>
    </DropdownMenu>
  )
}
