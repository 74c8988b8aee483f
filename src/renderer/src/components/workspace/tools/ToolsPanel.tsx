/** For developers: all that agents can call. */
import { Brain, Sparkles, Users, Wrench } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { subAgentRegistry } from '../../../lib/agent/sub-agents/registry.ts'
import { toolRegistry } from '../../../lib/agent/tool-registry.ts'
import { withNote } from '../../../locales/combine.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { viewOf } from '../../chat/tool-call/tool-views.tsx'
import { Badge } from '../../ui/Badge.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { SectionHeader } from '../SectionHeader.tsx'
import { ToolItem } from './ToolItem.tsx'
import { groupTools } from './tool-groups.ts'

/**
 * Sorts the registered tools into built-in ones and those for leading a team, and lists the
 * sub-agents between them. The registries are read afresh on each render and nothing here
 * subscribes to them, so a change in them shows up only when something else renders the panel.
 */
export function ToolsPanel() {
  const { t } = useTranslation('tavrin')
  // Follows all settings, since some of them also decide which tools there are.
  const { devMode } = useSettingsStore()
  // Comes after the hooks, which React needs to be called in the same order on each render, and
  // before the registries are read, so nothing is collected for a hidden panel.
  if (!devMode) return null

  // The flag is read from the registered tool, which is looked up by name. A name that the
  // registry doesn't know gives undefined and so counts as not of the team.
  const isOfTeam = ({ name }: { name: string }) => toolRegistry.get(name)?.leadsTeam
  const tools = toolRegistry.getDefinitions()
  // `Task` is left out by name, as the sub-agents have a section of their own. Given `Task`, a
  // plain tool and one with `leadsTeam`, this list holds just the plain one and `teamTools` the
  // last.
  const builtIn = tools.filter((tool) => tool.name !== 'Task' && !isOfTeam(tool))
  const teamTools = tools.filter(isOfTeam)
  const subAgents = subAgentRegistry.getAll()
  // Either list is enough to show the panel. With sub-agents alone, the built-in section still
  // appears, with a count of 0.
  if (!builtIn.length && !subAgents.length)
    return <EmptyState icon={<Sparkles />} title={t('tools.noTools')} />
  // Chips differ by section: required parameters for built-in tools, allowed tools for sub-agents,
  // none for team tools. A schema whose `required` is missing or not an array gives no chips. A
  // `maxIterations` of 0 passes false as `end`, so no limit is shown.
  return (
    <>
      <section className="workspace-section">
        <SectionHeader icon={<Wrench />} label={t('tools.builtInTools')} count={builtIn.length} />
        {groupTools(builtIn).map(([group, Icon, members]) => (
          <div key={group}>
            <h4 className="workspace-heading flex items-center gap-1.5">
              <Icon aria-hidden className="size-3.5" />{' '}
              {withNote(t(`tools.${group}`), String(members.length))}
            </h4>
            <ul>
              {members.map(({ name, description, inputSchema }) => (
                <ToolItem
                  key={name}
                  name={name}
                  description={description}
                  tags={<ApprovalTag name={name} />}
                  chips={Array.isArray(inputSchema.required) ? inputSchema.required : []}
                />
              ))}
            </ul>
          </div>
        ))}
      </section>
      {subAgents.length > 0 && (
        <section className="workspace-section">
          <SectionHeader
            icon={<Brain />}
            label={t('tools.taskSubAgents')}
            count={subAgents.length}
            tone="agent"
          />
          <ul>
            {subAgents.map(({ name, description, maxIterations, allowedTools }) => (
              <ToolItem
                key={name}
                name={name}
                description={description}
                tags={<Badge tone="agent">{t('tools.agent')}</Badge>}
                end={maxIterations > 0 && t('tools.maxIter', { count: maxIterations })}
                chips={allowedTools}
              />
            ))}
          </ul>
        </section>
      )}
      {teamTools.length > 0 && (
        <section className="workspace-section">
          <SectionHeader icon={<Users />} label={t('tools.teamTools')} count={teamTools.length} tone="info" />
          <ul>
            {teamTools.map(({ name, description }) => (
              <ToolItem
                key={name}
                name={name}
                description={description}
                tags={
                  <>
                    <Badge tone="info">{t('tools.teamLabel')}</Badge>
                    <ApprovalTag name={name} />
                  </>
                }
              />
            ))}
          </ul>
        </section>
      )}
    </>
  )
}

/**
 * Marks a tool whose view has a risk other than low. The result is false for the others, which
 * React renders as nothing.
 */
function ApprovalTag({ name }: { name: string }) {
  const { t } = useTranslation('tavrin')
  // The defaults cover two cases: a tool without a view, and a view that names no risk. Both count
  // as low and get no badge.
  const { risk = 'low', tone } = viewOf(name) ?? {}
  return risk !== 'low' && <Badge tone={tone}>{t('tools.approval')}</Badge>
}
