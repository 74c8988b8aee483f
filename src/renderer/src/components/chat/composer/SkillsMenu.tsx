/*
 * Draws the composer's plus button, its menu with three submenus, and up to two badges beside it.
 * A chosen skill goes up to the caller through `onSelectSkill`, while bots and MCP servers are
 * switched on and off in their own stores. Menu and badges derive their lists through the same two
 * hooks, `useEnabledBots` and `useConnectedServers`, so a count in a submenu matches its badge.
 * Opening the menu starts a reload of all three lists, and the entries redraw as the stores
 * change.
 */
import { Cable, Command, Plus, Puzzle, Settings, Sparkles } from 'lucide-react'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { withNote } from '../../../locales/combine.ts'
import { usePluginStore } from '../../../stores/bot-store.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { useSkillsStore } from '../../../stores/skills-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { useDescription } from '../../skills/use-description.ts'
import { Badge, type Tone } from '../../ui/Badge.tsx'
import { DropdownMenu } from '../../ui/Menu.tsx'
import type { MenuEntry } from '../../ui/menu-entries.ts'
import { Tooltip } from '../../ui/Tooltip.tsx'
import { focusComposer } from './composer-field.ts'
import type { ComposerToolProps } from './composer-tool-props.ts'
import { ToolButton } from './ToolButton.tsx'

/**
 * A menu with skills for the next message, and with the bots and MCP servers whose tools agents are offered with every
 * message.
 */
export function SkillsMenu({ disabled, onSelectSkill }: ComposerToolProps) {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  // True from the choice of a skill until the closing menu hands back the focus. A ref is enough,
  // since nothing drawn depends on it.
  const hasChosen = useRef(false)
  // The flag is set here, before the choice is passed on, so that the close handler below finds
  // it. Bots and servers do not set it: after ticking one of them, the menu's own focus handling
  // applies.
  const skills = useSkillEntries((name) => {
    hasChosen.current = true
    onSelectSkill(name)
  })
  const bots = useBotEntries()
  const servers = useServerEntries()
  // The menu opens with the lists that are known, and they are loaded anew meanwhile.
  const load = (isOpen: boolean) => {
    // The handler is called for closing too, and only opening should load.
    if (!isOpen) return
    void useSkillsStore.getState().loadSkills()
    void useMcpStore.getState().loadServers()
    usePluginStore
      .getState()
      .readPlugins()
      .catch((error) => console.error('[Bots] The bots could not be listed:', error))
  }
  return (
    <>
      <DropdownMenu
        side="top"
        onOpenChange={load}
        onCloseAutoFocus={(event) => {
          // Closed without a choice, for example with Escape, the menu places the focus itself.
          if (!hasChosen.current) return
          // Once a skill is chosen, the user goes on with the message.
          hasChosen.current = false
          // Without this, the menu's own focus handling would compete with `focusComposer` for the
          // focus.
          event.preventDefault()
          focusComposer()
        }}
        entries={[
          { type: 'heading', label: t('addToChat') },
          { type: 'rule' },
          { label: t('commandsLabel'), icon: <Command />, disabled: true, onSelect: () => undefined },
          { type: 'rule' },
          skills,
          { type: 'rule' },
          bots,
          { type: 'rule' },
          servers,
        ]}
      >
        <ToolButton
          hint={t('addActions')}
          icon={<Plus aria-hidden />}
          aria-label={t('addActions')}
          disabled={disabled}
        />
      </DropdownMenu>
      <ActivePluginsBadge />
      <ActiveMcpsBadge />
    </>
  )
}

function useSkillEntries(onSelectSkill: ComposerToolProps['onSelectSkill']): MenuEntry {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  const { skills, isLoaded, error } = useSkillsStore()
  const describe = useDescription()
  // Stands in for the skills only while the list is empty, so skills that are already known stay
  // visible during a reload. Before the first load it says that loading is under way; after that
  // it gives the error, or the skills folder if there was none.
  const why = isLoaded
    ? { label: t('noSkills'), description: error ?? '~/.Zenthari/skills/' }
    : { label: t('loadingSkills') }
  // With at least one skill, the last item of `entries` is `false` instead of an entry, so the
  // menu has to skip such values. The bot and server submenus rely on the same.
  return {
    type: 'submenu',
    label: t('skillsLabel'),
    icon: <Sparkles />,
    entries: [
      { type: 'heading', label: t('availableSkills') },
      ...skills.map((skill) => ({
        label: skill.name,
        description: describe(skill.description),
        onSelect: () => onSelectSkill(skill.name),
      })),
      !skills.length && { ...why, disabled: true, onSelect: () => undefined },
    ],
  }
}

/**
 * Selects the stored arrays as they are and filters them outside the selectors, because a selector
 * that filtered would return a new array each time and look like a change.
 */
function useEnabledBots() {
  const plugins = usePluginStore((state) => state.plugins)
  const activeIds = usePluginStore((state) => state.activePluginIds)
  const enabled = plugins.filter((plugin) => plugin.enabled)
  // An active id counts only while its bot is enabled: with A and B enabled and the ids A and C
  // active, the result is A alone. The id of C is left in the store, so C counts again once it is
  // enabled.
  return { enabled, active: enabled.filter(({ id }) => activeIds.includes(id)) }
}

function useBotEntries(): MenuEntry {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  // `active` holds the same objects as `enabled`, which is why `active.includes(bot)` can decide
  // the tick by identity. Copying the bots in between would clear every tick.
  const { enabled, active } = useEnabledBots()
  return {
    type: 'submenu',
    label: t('pluginsLabel'),
    icon: <Puzzle />,
    count: active.length,
    entries: [
      { type: 'heading', label: t('availablePlugins') },
      ...enabled.map((bot) => ({
        type: 'check' as const,
        label: bot.name,
        description: bot.type,
        checked: active.includes(bot),
        keepsOpen: true,
        // Ignores the new value that the menu reports; the store flips the bot by its id.
        onCheckedChange: () => usePluginStore.getState().toggleActivePlugin(bot.id),
      })),
      !enabled.length && {
        label: t('noPlugins'),
        description: t('configureInSettings'),
        disabled: true,
        onSelect: () => undefined,
      },
      { type: 'rule' },
      {
        label: t('configurePlugins'),
        icon: <Settings />,
        onSelect: () => useUIStore.getState().openSettingsPage('plugin'),
      },
    ],
  }
}

function useConnectedServers() {
  const servers = useMcpStore((state) => state.servers)
  const statuses = useMcpStore((state) => state.serverStatuses)
  const activeIds = useMcpStore((state) => state.activeMcpIds)
  // A server needs both the setting and a live connection. One without a known status is left out,
  // and one that loses its connection vanishes from menu and badge, though its id stays among the
  // active ones here.
  const connected = servers.filter(({ id, enabled }) => enabled && statuses[id] === 'connected')
  return { connected, active: connected.filter(({ id }) => activeIds.includes(id)) }
}

function useServerEntries(): MenuEntry {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  // Tools are looked up by server id; a server without an entry is shown with 0 tools.
  const tools = useMcpStore((state) => state.serverTools)
  const { connected, active } = useConnectedServers()
  return {
    type: 'submenu',
    label: t('mcpLabel'),
    icon: <Cable />,
    count: active.length,
    entries: [
      { type: 'heading', label: t('availableMcps') },
      ...connected.map((server) => ({
        type: 'check' as const,
        label: server.name,
        description: t('mcpToolCount', { count: tools[server.id]?.length ?? 0 }),
        checked: active.includes(server),
        keepsOpen: true,
        onCheckedChange: () => useMcpStore.getState().toggleActiveMcp(server.id),
      })),
      !connected.length && {
        label: t('noMcps'),
        description: t('configureMcps'),
        disabled: true,
        onSelect: () => undefined,
      },
      { type: 'rule' },
      {
        label: t('configureMcpServers'),
        icon: <Settings />,
        onSelect: () => useUIStore.getState().openSettingsPage('mcp'),
      },
    ],
  }
}

function ActivePluginsBadge() {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  const { active } = useEnabledBots()
  const text = t('pluginCount', { count: active.length })
  return <ActiveBadge tone="accent" title={t('activePlugins')} names={active} text={text} />
}

function ActiveMcpsBadge() {
  const { t } = useTranslation('chat', { keyPrefix: 'skills' })
  const { active } = useConnectedServers()
  const tools = useMcpStore((state) => state.serverTools)
  const text = t('mcpCount', { count: active.length })
  // The badge's text counts servers, and the tools appear only in the hint: two servers with 3 and
  // 5 tools give a count of 2, with 3 and 5 noted behind their names.
  const names = active.map(({ id, name }) => ({
    name: withNote(name, t('mcpToolCount', { count: tools[id]?.length ?? 0 })),
  }))
  return <ActiveBadge tone="info" title={t('activeMcpServers')} names={names} text={text} />
}

interface ActiveBadgeProps {
  tone: Tone
  title: string
  names: { name: string }[]
  text: string
}

function ActiveBadge({ tone, title, names, text }: ActiveBadgeProps) {
  if (!names.length) return null
  // Serves as tooltip and as accessible name, since the visible text holds just a count. As an
  // image, the badge is read out by this label instead of its text.
  const hint = `${title} ${names.map(({ name }) => name).join(', ')}`
  return (
    <Tooltip content={hint}>
      <Badge tone={tone} live role="img" aria-label={hint}>
        {text}
      </Badge>
    </Tooltip>
  )
}
