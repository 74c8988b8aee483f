import {
  BookOpen,
  BrainCircuit,
  Cable,
  Globe,
  type LucideIcon,
  Puzzle,
  Server,
  Settings,
  WandSparkles,
} from 'lucide-react'
import { loadOnUse, type View } from './load-on-use.tsx'

export interface SettingsPanel {
  /** The name for `openSettingsPage`. The menu shows the text "title" under this name. */
  id: 'general' | 'memory' | 'provider' | 'plugin' | 'mcp' | 'model' | 'websearch' | 'skillsmarket' | 'about'
  /** Without one the menu leaves the panel out. */
  icon?: LucideIcon
  /** `loadOnUse(…)`. It begins with a `PanelHeading`. */
  component: View
  /** Has lists of its own that scroll, where the others scroll as a whole in a narrow column. */
  fillsPage?: boolean
}

/** The panels of the settings page, in the order of the ids above, which is that of the menu. */
export const settingsPanels: SettingsPanel[] = [
  {
    id: 'general',
    icon: Settings,
    component: loadOnUse(
      async () => (await import('../components/settings/general/GeneralPanel.tsx')).GeneralPanel,
    ),
  },
  {
    id: 'memory',
    icon: BookOpen,
    component: loadOnUse(
      async () => (await import('../components/settings/memory/MemoryPanel.tsx')).MemoryPanel,
    ),
  },
  {
    id: 'provider',
    icon: Server,
    component: loadOnUse(
      async () => (await import('../components/settings/provider/ProviderPanel.tsx')).ProviderPanel,
    ),
    fillsPage: true,
  },
  {
    id: 'plugin',
    icon: Puzzle,
    component: loadOnUse(
      async () => (await import('../components/settings/bots/PluginPanel.tsx')).PluginPanel,
    ),
    fillsPage: true,
  },
  {
    id: 'mcp',
    icon: Cable,
    component: loadOnUse(async () => (await import('../components/settings/mcp/McpPanel.tsx')).McpPanel),
    fillsPage: true,
  },
  {
    id: 'model',
    icon: BrainCircuit,
    component: loadOnUse(
      async () => (await import('../components/settings/model/ModelPanel.tsx')).ModelPanel,
    ),
  },
  {
    id: 'websearch',
    icon: Globe,
    component: loadOnUse(
      async () => (await import('../components/settings/web-search/WebSearchPanel.tsx')).WebSearchPanel,
    ),
  },
  {
    id: 'skillsmarket',
    icon: WandSparkles,
    component: loadOnUse(
      async () =>
        (await import('../components/settings/skills-market/SkillsMarketPanel.tsx')).SkillsMarketPanel,
    ),
  },
  {
    id: 'about',
    component: loadOnUse(
      async () => (await import('../components/settings/about/AboutPanel.tsx')).AboutPanel,
    ),
  },
]

/** Whoever asks for a panel that is not there gets the first one, never an empty page. */
export const findSettingsPanel = (id: string) =>
  settingsPanels.find((panel) => panel.id === id) ?? settingsPanels[0]
