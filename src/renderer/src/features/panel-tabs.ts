import {
  ClipboardList,
  Clock,
  Database,
  FileOutput,
  FolderTree,
  ListChecks,
  type LucideIcon,
  Sparkles,
  Users,
} from 'lucide-react'
import { useArtifactCount } from '../components/workspace/artifacts/use-file-calls.ts'
import { useHasPlan, useRunningCommands, useSessionPlan } from '../components/workspace/session-state.ts'
import { useCronStore } from '../stores/job-store.ts'
import { useSettingsStore } from '../stores/settings-store.ts'
import { useTaskStore } from '../stores/task-store.ts'
import { useTeamStore } from '../stores/team-store.ts'
import type { RightPanelTab } from '../stores/ui-store.ts'
import { loadOnUse, type View } from './load-on-use.tsx'

export interface PanelTab {
  /** The name for `setRightPanelTab`, and the key of the label in "layout:rightPanel". */
  id: RightPanelTab
  icon: LucideIcon
  /** `loadOnUse(…)`. It lives only while its tab is chosen, and scrolls by itself when it has to. */
  component: View
  /** A hook: whether the tab is offered now. Without it, always. */
  useIsShown?(): boolean
  /** A hook: the number beside the label, which 0 leaves out. */
  useCount?(): number
}

/** The tabs of the right panel: "steps", "plan", "team", "files", "artifacts", "context", "skills", "cron". */
export const panelTabs: PanelTab[] = [
  {
    id: 'steps',
    icon: ListChecks,
    component: loadOnUse(
      async () => (await import('../components/workspace/steps/StepsPanel.tsx')).StepsPanel,
    ),
    useCount: () => useTaskStore((state) => state.tasks.length),
  },
  {
    id: 'plan',
    icon: ClipboardList,
    component: loadOnUse(async () => (await import('../components/workspace/plan/PlanPanel.tsx')).PlanPanel),
    useIsShown: useHasPlan,
    useCount: () => Number(useSessionPlan() !== undefined),
  },
  {
    id: 'team',
    icon: Users,
    component: loadOnUse(async () => (await import('../components/workspace/team/TeamPanel.tsx')).TeamPanel),
    useIsShown: () => useSettingsStore((state) => state.teamToolsEnabled),
    useCount: () => useTeamStore((state) => state.activeTeam?.members.length ?? 0),
  },
  {
    id: 'files',
    icon: FolderTree,
    component: loadOnUse(
      async () => (await import('../components/workspace/files/FilesPanel.tsx')).FilesPanel,
    ),
  },
  {
    id: 'artifacts',
    icon: FileOutput,
    component: loadOnUse(
      async () => (await import('../components/workspace/artifacts/ArtifactsPanel.tsx')).ArtifactsPanel,
    ),
    useCount: useArtifactCount,
  },
  {
    id: 'context',
    icon: Database,
    component: loadOnUse(
      async () => (await import('../components/workspace/context/ContextPanel.tsx')).ContextPanel,
    ),
    useCount: () => useRunningCommands().length,
  },
  {
    id: 'skills',
    icon: Sparkles,
    component: loadOnUse(
      async () => (await import('../components/workspace/tools/ToolsPanel.tsx')).ToolsPanel,
    ),
    useIsShown: () => useSettingsStore((state) => state.devMode),
  },
  {
    id: 'cron',
    icon: Clock,
    component: loadOnUse(async () => (await import('../components/jobs/CronPanel.tsx')).CronPanel),
    useCount: () => useCronStore((state) => state.jobs.filter(({ enabled }) => enabled).length),
  },
]
