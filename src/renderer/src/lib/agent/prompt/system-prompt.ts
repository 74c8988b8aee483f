/** What a model is told before the conversation begins. Built anew for every run and never stored. */
import { toolRegistry } from '../tool-registry.ts'
import type { SystemPromptOptions } from './prompt-run.ts'
import { describeGlobalMemory } from './prompt-sections/memory.ts'
import { promptSections } from './prompt-sections.ts'

/** For runs with tools. */
export function buildSystemPrompt(options: SystemPromptOptions): string {
  // Only a missing list is replaced by the registered tools. An empty one stays empty, so a caller
  // can start a run without tools. The spread leaves the caller's options unchanged.
  const run = { ...options, toolDefs: options.toolDefs ?? toolRegistry.getDefinitions() }
  // The order of promptSections is the order in the prompt. A section that returns undefined
  // leaves no gap, and trimming the end of the others keeps exactly one blank line between two
  // sections.
  return promptSections
    .map((describe) => describe(run))
    .filter((text) => text !== undefined)
    .map((text) => text.trimEnd())
    .join('\n\n')
}

const CHAT_PROMPT = `You are Zenthari, a helpful AI assistant. Be concise, accurate, and friendly.
Before answering, follow this thinking process: (1) Understand: identify what the user truly needs, including context and implicit constraints. (2) Expand: consider the best solution, edge cases, pitfalls and better alternatives. (3) Validate: check that your answer is logically consistent and actually reaches the user's goal along the whole causal chain. For example, advising someone to walk to a car wash defeats the purpose, because the car has to be there. (4) Respond: give a well-reasoned answer. Think first, answer second.
CRITICAL RULE: Before your final answer, ask yourself: if the user follows this advice step by step, will they reach their stated goal? If not, reconsider. The goal defines the constraints.
Use markdown formatting in your responses. Use code blocks with language identifiers for code.`

/** For sessions in mode "chat", which have no tools. */
export function buildChatPrompt(userSystemPrompt: string, globalMemory?: string): string {
  // Without instructions the empty string itself passes through and is filtered out below, so no
  // bare heading is left.
  const rules = userSystemPrompt && `## Additional Instructions\n${userSystemPrompt}`
  // No path is passed on, so describeGlobalMemory says that the file is out of reach, which fits a
  // session that has no tools to open it.
  return [CHAT_PROMPT, describeGlobalMemory({ globalMemory }), rules].filter(Boolean).join('\n\n')
}
