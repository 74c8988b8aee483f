/*
 * Builds what a model is told about the Task tool: its description and the schema of its input,
 * each with or without teammates. Both builders take the same `hasTeams`, and a caller has to pass
 * one value to both, or the text would offer a way to call that the schema refuses. The results
 * hold the agents as they were at the time of the call. The two shapes of input share the fields
 * that mean the same in both.
 */
import type { JsonSchema } from '../../base/api/provider.ts'
import type { SubAgentDefinition } from '../agent/sub-agents/registry.ts'
import { text } from './define-tool.ts'

/** Says nothing of teammates while teams are switched off: a model would try what it reads. */
export function buildTaskDescription(agents: SubAgentDefinition[], hasTeams: boolean): string {
  // Brings its own line break, so that a line left out leaves no empty line behind.
  const ofTeams = (line: string) => (hasTeams ? `\n${line}` : '')
  // The note on teammates comes last, as number 6, so the others stay numbered from 1 to 5 without
  // it.
  return `Launch a new agent to handle complex, multi-step tasks autonomously.

The Task tool launches specialized agents that handle complex tasks on their own. Each agent type has its own capabilities and tools.

Available agent types (use the corresponding name as "subagent_type"):
${agents.map(({ name, description }) => `- ${name}: ${description}`).join('\n')}

When to use the Task tool:
- When a task matches the description of an agent: pick the best subagent_type.
- For broad exploration and deep research, in place of many sequential Glob, Grep and Read calls.${ofTeams('- When you work with a team: spawn teammates with run_in_background=true.')}

When NOT to use the Task tool:
- To read a known file path, use Read or Glob.
- To find a specific class definition such as "class Foo", use Glob.
- To search within one file or a set of 2-3 files, use Read.

Usage notes:
1. Launch several tasks concurrently whenever possible.
2. The agent returns one message, which the user does not see. Send the user a text summary of it.
3. Each invocation is stateless: the prompt has to hold everything that the agent needs to know, including what the user and AGENTS.md ask of such work.
4. The agent's output should generally be trusted.
5. Say clearly whether the agent is to write code or only to do research.${ofTeams('6. run_in_background=true spawns a teammate that runs independently and sends its results back via SendMessage. Your turn ends after spawning, and you are notified when teammates finish.')}`
}

const DESCRIPTION = text('A short (3-5 word) description of the task')
const PROMPT = text('The task for the agent to perform')
/**
 * Neither shape requires it, so a call may leave it out.
 */
const MODEL = text('Optional model override for this agent.')

/**
 * With teams there are two ways to call the tool. Model servers get one schema for both, and the tool itself checks which
 * fields belong together.
 */
export function buildTaskSchema(agentNames: string[], hasTeams: boolean): JsonSchema {
  // No call fits both shapes, as `oneOf` demands: this one requires `subagent_type` and the other
  // `run_in_background`, and each refuses the field of the other as an additional one.
  const subAgent = {
    type: 'object',
    properties: {
      subagent_type: {
        type: 'string',
        // Some servers refuse a list without entries, and with it every request.
        ...(agentNames.length > 0 && { enum: agentNames }),
        description: 'The type of specialized agent to use for this task',
      },
      description: DESCRIPTION,
      prompt: PROMPT,
      model: MODEL,
    },
    required: ['subagent_type', 'description', 'prompt'],
    additionalProperties: false,
  }
  return hasTeams ? { type: 'object', oneOf: [subAgent, TEAMMATE] } : subAgent
}

/**
 * Stands below its use, which works because it is read only when the schema is built, after the
 * module has loaded.
 */
const TEAMMATE = {
  type: 'object',
  properties: {
    description: DESCRIPTION,
    prompt: PROMPT,
    run_in_background: {
      type: 'boolean',
      const: true,
      description:
        'Set to true to run this agent in the background as a teammate. Requires an active team (TeamCreate).',
    },
    name: text('Name for the spawned teammate agent (required in background mode)'),
    team_name: text('Team name for spawning. Uses current team context if omitted.'),
    model: MODEL,
    task_id: text('Optional task ID to assign to the teammate immediately'),
  },
  required: ['description', 'prompt', 'run_in_background', 'name'],
  additionalProperties: false,
}
