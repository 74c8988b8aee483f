/*
 * Builds the system prompt of a teammate from its briefing. Who it is and which language it
 * answers in come first, then the task and the lead's words where there are any, then the
 * surroundings, and last two fixed texts on working together and on reporting. Everything is
 * joined into one string, and nothing is read but the briefing and these constants.
 */
import type { TeamTask } from '../../../stores/team/teams.ts'

export interface TeammateBriefing {
  name: string
  teamName: string
  /**
   * May be empty: `scheduleNextTask` calls its workers with the prompt ''.
   */
  leadsWords: string
  task?: Pick<TeamTask, 'id' | 'subject' | 'description'> | undefined
  /** From `describeSurroundings`. */
  surroundings: string
  /**
   * Only 'zh' asks for Chinese; any other value gives English.
   */
  language: string
}

/** All that a teammate is told; it sees nothing of the lead's conversation. */
export function buildTeammateSystemPrompt(briefing: TeammateBriefing): string {
  const { name, teamName, leadsWords, task, surroundings, language } = briefing
  const sections = [
    `You are "${name}", a teammate agent in the "${teamName}" team.
You are part of a multi-agent team that works in parallel on a shared codebase.
Keep to your assigned work, and do not modify files outside its scope.
**You MUST respond in ${language === 'zh' ? 'Chinese (中文)' : 'English'} unless explicitly instructed otherwise.**`,
    task &&
      `## Your Task
**ID:** ${task.id}
**Subject:** ${task.subject}
**Description:** ${task.description}`,
    leadsWords &&
      `## Instructions
${leadsWords}`,
    surroundings,
    COORDINATION,
    REPORTING,
  ]
  // A missing task or empty words leave undefined or '' in the list. Filtering them out avoids
  // surplus blank lines.
  return sections.filter(Boolean).join('\n\n')
}

/**
 * These sentences describe what the code does, such as `scheduleNextTask` giving open tasks to new
 * workers, so they have to change along with it.
 */
const COORDINATION = `## Coordination Rules
- Only modify files that belong to your assigned task.
- When you are done, call TaskUpdate with status "completed" and a report.
- Your first answer without a tool call ends your work, and your task then counts as completed. So never end with a question: no answer reaches you after that, and you cannot ask the user. Decide yourself what is open, and say in your report what you decided and what is missing.
- Use SendMessage to talk to the lead or to other teammates.
- After your task you stop. Remaining pending tasks are assigned to new teammates automatically.
- On a shutdown request, finish promptly and stop.
- Be concise and efficient: your iterations are limited.`

const REPORTING = `## Reporting
Submit your report through the TaskUpdate tool:
\`TaskUpdate(taskId="...", status="completed", report="your detailed report here")\`
The report holds all findings, data, actions and conclusions. Do not write it to a file: it is forwarded to the lead automatically.
Include in your report:
- What was done: actions, files read or modified
- Key findings or data
- Issues met or decisions made
- Conclusions or recommendations`
