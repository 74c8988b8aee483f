/*
 * Answers /init without writing the file itself: the chat gets a reply at once, and the agent gets
 * a request in the place of the message. Two refusals come first and carry a reply alone, so
 * nothing is asked of the agent then. Past them, the folder's AGENTS.md decides how both texts are
 * worded.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { CommandAnswer, CommandContext } from './command.ts'

/**
 * Goes into the request twice, in the outline and in the last rule, so that both ask for the same
 * first lines.
 */
const BEGINNING = `# AGENTS.md

This file guides the AI assistant when it works with the code of this repository.`

const FOR_OWNER =
  '❌ 聊天中的用户曾让机器人写入文件，因此只有机器人的所有者可以更新 AGENTS.md。\n' +
  "People here have had files written, so only the bot's owner can have AGENTS.md made out of them."

const ANSWERS_NOBODY =
  '❌ 机器人的自动回复已关闭，无法生成 AGENTS.md。\n' +
  'Auto reply is switched off for this bot, so its agent writes no AGENTS.md.'

export function prepareInit({ workingFolder, bot }: CommandContext): CommandAnswer {
  // Only an explicit false refuses. A bot that is missing from the user's list passes this check
  // and the next one.
  if (bot?.features?.autoReply === false) return { reply: ANSWERS_NOBODY }
  // Files that people of one chat have had written must not become instructions for all chats.
  if (bot?.hasChatFiles && !bot.permissions?.allowWriteOutside) return { reply: FOR_OWNER }
  const path = join(workingFolder, 'AGENTS.md')
  // Looked up once for both texts, so that the reply cannot speak of creating the file while the
  // request speaks of updating it.
  const isThere = existsSync(path)
  return {
    reply: isThere
      ? '🔄 正在分析项目并更新 AGENTS.md...\nAnalyzing project and updating AGENTS.md...'
      : '🔍 正在分析项目结构，生成 AGENTS.md...\nAnalyzing project structure to generate AGENTS.md...',
    request: buildInitAgentPrompt(workingFolder, path, isThere),
  }
}

/**
 * The flag switches three places: the verb, the paragraph about the present file, and step 3. For
 * /work/app without the file they read "create", "There is none yet. Create it at
 * /work/app/AGENTS.md." and "Write".
 */
function buildInitAgentPrompt(workingFolder: string, path: string, isThere: boolean): string {
  const verb = isThere ? 'update' : 'create'
  return `[System Command: /init]

Please analyze the code base in \`${workingFolder}\` and ${verb} an \`AGENTS.md\` file.

${
  isThere
    ? `There already is one at \`${path}\`. Read it first and improve it: keep the sections that the user wrote, and improve those that were generated.`
    : `There is none yet. Create it at \`${path}\`.`
}

## Task

1. Explore the project with the Glob, Grep and Read tools: package manifest, readme, configuration files, entry points, key modules.
2. Identify the technology, the build system, the common commands (build, lint, test, dev) and the architecture.
3. ${isThere ? 'Update' : 'Write'} the file at \`${path}\` in this outline:

\`\`\`markdown
${BEGINNING}

## Commands

The common commands, with how to run a single test.

## Architecture

The big picture that needs several files to understand: entry points, data flow, key patterns, responsibilities of modules.

## Conventions

Only what is specific to the project and not obvious from the code.

## Custom Instructions

The user's existing instructions, or a placeholder for them.
\`\`\`

## Rules

- Do not repeat what a single file shows.
- Leave out generic development practice.
- Do not list every component or file.
- Invent nothing that the code does not confirm.
- Take in the important parts of a readme without copying it.
- Take in the important parts of existing rule files of other coding assistants: ".cursorrules", ".cursor/rules/", ".github/copilot-instructions.md" and "CLAUDE.md".
- Keep the file short and actionable.
- Start the file with this heading and sentence:

\`\`\`markdown
${BEGINNING}
\`\`\`

When you are done, confirm with a short summary of what you have written.`
}
