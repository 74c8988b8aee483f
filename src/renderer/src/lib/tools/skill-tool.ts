/**
 * Hands out the text of an installed skill. The tool's description names them all, for the model to choose by itself, and
 * is renewed before each run.
 */
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { SkillForAgent, SkillInfo } from '#shared/services/skills.ts'
import { orThrow } from '../../base/ipc/or-failed.ts'
import { useSkillsStore } from '../../stores/skills-store.ts'
import type { RunStep } from '../agent/run-steps.ts'
import { type ToolRegistry, toolRegistry } from '../agent/tool-registry.ts'
import { text } from './define-tool.ts'
import type { ToolHandler } from './tool-types.ts'

const BASE =
  "Load a skill by name to get detailed instructions or knowledge for a specific task. Returns the full content of the skill's SKILL.md file as context."

/** The tool takes its place among the others at once, and names the skills when the first run begins. */
export function registerSkillTools(registry: ToolRegistry): void {
  registry.register(createSkillHandler(BASE))
}

export const learnSkills: RunStep = { prepare: () => nameSkills(toolRegistry) }

/** Takes the skills from the store: a question to the host would wait until what the user has just written is stored. */
export async function nameSkills(registry: ToolRegistry): Promise<void> {
  const known = registry.get('Skill')?.definition.description
  if (known === undefined) return
  const { isLoaded, error, loadSkills } = useSkillsStore.getState()
  if (!isLoaded || error !== undefined) await loadSkills()
  const description = buildSkillDescription(useSkillsStore.getState().skills)
  if (description !== known) registry.register(createSkillHandler(description))
}

function buildSkillDescription(skills: Pick<SkillInfo, 'name' | 'description'>[]): string {
  if (!skills.length) return BASE
  return `${BASE}

Skills are pre-defined expert scripts for specialised tasks, and your most reliable way to handle them.
**Before using the shell, \`Read\`, \`Write\` or any other tool, check whether the user's request matches a skill below.**

**Available skills:**
${skills.map(({ name, description }) => `- **${name}**: ${description}`).join('\n')}

### How to use Skills
1. Match the task against the skills above before you start.
2. Load a matching skill with your first tool call. Attempt no ad-hoc solution: skills hold curated scripts with proper error handling.
3. Read the loaded skill thoroughly before you act.
4. Follow its steps in order, without skipping, reordering or substituting any.
5. When a script of the skill fails, fix the cause and run the exact same command again. Never replace it with inline code or an ad-hoc script.
6. If the user's message begins with "[Skill: <name>]", immediately call that Skill as your first action.`
}

const createSkillHandler = (description: string): ToolHandler => ({
  isReadOnly: true,
  describeForChat({ permissions: { allowReadHome, allowShell } }) {
    // Skills that came with the application need commands; the owner's own are files of his home folder.
    const isOpen = ({ isBuiltIn }: SkillInfo) => (isBuiltIn ? allowShell : allowReadHome)
    const skills = useSkillsStore.getState().skills.filter(isOpen)
    return skills.length ? buildSkillDescription(skills) : undefined
  },
  // The owner's own skills are files of his home folder, and need the right to read there.
  forStrangers: ({ SkillName: name }, { bot }) => {
    const { allowReadHome, allowShell } = bot.permissions
    const found = useSkillsStore.getState().skills.find((skill) => skill.name === name)
    return allowReadHome || (name === undefined ? allowShell : found?.isBuiltIn === true)
  },
  definition: {
    name: 'Skill',
    description,
    inputSchema: {
      type: 'object',
      properties: {
        SkillName: text('The name of the skill to load. Must match one of the available skills.'),
      },
      required: ['SkillName'],
    },
  },

  async execute(input, { ipc, signal, sshConnectionId }) {
    const name = String(input.SkillName ?? '')
    if (!name) throw new Error('SkillName is required')
    const skill = orThrow(await ipc.invoke('SkillsService.loadSkill', { name }, signal))
    return [
      '<skill_context>',
      `<working_directory>${skill.workingDirectory}</working_directory>`,
      `<instruction>${sshConnectionId ? ELSEWHERE : explainScripts(skill)}</instruction>`,
      '</skill_context>',
      '',
      skill.content,
    ].join('\n')
  },
})

/** Names the application's own Node and its font with Chinese letters, since the user's machine may have neither. */
function explainScripts({ workingDirectory, node, fonts }: SkillForAgent): string {
  const example = quote(`${workingDirectory}/scripts/foo.py`)
  return `CRITICAL: When executing any script mentioned in this skill, you MUST prepend the working_directory to form an absolute path, in quotes. For example, \`python scripts/foo.py\` becomes \`python ${example}\`. NEVER run a script by its bare relative path: your current folder is not the skill's folder. The other files that it names lie there, too. Where the skill says \`node\`, run ${quote(node)}.${fonts ? ` The folder of fonts, for a script that asks for it, is ${quote(fonts)}.` : ''}`
}

const ELSEWHERE =
  "CRITICAL: This skill lies on the user's own machine, while your commands run on a server that cannot reach it. Do not try to run its scripts or read its files. Follow its text as far as it goes without them, and tell the user when a step needs a script."

/** Windows knows no single quotes, and its paths contain no double ones. */
const quote = (path: string) => (/^[a-z]:|^\\\\/i.test(path) ? `"${path}"` : quoteForShell(path))
