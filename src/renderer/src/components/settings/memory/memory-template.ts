/** What a missing file is offered to begin with. */
export const DEFAULT_GLOBAL_MEMORY_TEMPLATE = `# MEMORY.md

This file stores global durable memory shared across Zenthari sessions.

## Stable Preferences

- Record preferences here that should persist across projects.

## Durable Decisions

- Record decisions and workflow habits here that are worth reusing.

## Long-lived Context

- Record long-term facts and defaults here (non-sensitive only).

## Do Not Store

- Secrets, API keys or credentials.
- Temporary debugging notes or one-off task context.
`
