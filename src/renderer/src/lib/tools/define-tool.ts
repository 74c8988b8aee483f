import type { ToolContext, ToolHandler } from './tool-types.ts'

/** A tool that answers at once with an object, which the model reads as JSON. Without `required` no input has to be there. */
export function defineTool(
  name: string,
  description: string,
  properties: Record<string, object>,
  required: string[] | undefined,
  run: (input: Record<string, unknown>, context: ToolContext) => object,
  traits: Partial<ToolHandler> = {},
): ToolHandler {
  return {
    ...traits,
    definition: {
      name,
      description,
      inputSchema: { type: 'object', properties, ...(required && { required }) },
    },
    execute: async (input, context) => JSON.stringify(run(input, context)),
  }
}

/** The schema of an input that is a text. */
export const text = (description: string) => ({ type: 'string', description })

/** Some models write numbers as texts. */
export function readNumber(input: unknown): number | undefined {
  const number = Number(input ?? Number.NaN)
  return Number.isFinite(number) ? number : undefined
}
