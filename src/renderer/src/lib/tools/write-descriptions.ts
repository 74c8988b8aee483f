/** What models are told of the tools that write files. */
export const WRITE_DESCRIPTION = `Writes a file to the local filesystem.

Usage:
- This tool overwrites the file if there is already one at the given path. Its line ends and byte-order mark stay.
- For an existing file you MUST use the Read tool first to learn its contents; this tool fails otherwise.
- ALWAYS prefer editing existing files. NEVER write new files unless they are required.
- NEVER create documentation files (*.md) or README files unless the user asks for them.
- Use emojis only when the user asks for them.
- A CSV file that people open in Excel begins with \\uFEFF where it has other than English letters.`

/**
 * The text is a contract with the model about how the Edit tool behaves, so a change to that
 * behaviour has to be told here as well. Line breaks in the template are part of the text. As for
 * the prefix: where Read shows spaces, 12, a tab and then two spaces before `return`, old_string
 * begins with those two spaces, not with the number or the tab.
 */
export const EDIT_DESCRIPTION = `Performs exact string replacements in files.

Usage:
- Use the Read tool at least once in the conversation before editing; this tool errors otherwise.
- When the text comes from Read output, keep the exact indentation (tabs and spaces) that follows the line number prefix. The prefix has the format: spaces + line number + tab. Never copy any part of it into old_string or new_string.
- ALWAYS prefer editing existing files. NEVER write new files unless they are required.
- Use emojis only when the user asks for them.
- The edit FAILS if old_string is not unique in the file. Give more surrounding context to make it unique, or use replace_all to change every instance.
- Use replace_all to rename something across the whole file, such as a variable.`

/**
 * The order matters: with the edits a to b and then b to c, the text "a" ends as "c", and an edit
 * that looks for "a" after the first one finds nothing, which undoes the first one too. The tool
 * of the same name in the translation buffer is told otherwise in its own description, as it skips
 * an edit whose text is not found, keeps the others and answers with warnings. An empty old_string
 * has a meaning of its own here, since as the first edit it creates the file, so the advice on
 * unique texts does not apply to it.
 */
export const MULTI_EDIT_DESCRIPTION = `Makes several find-and-replace edits to one file in one operation. It is built on the Edit tool; prefer it over Edit when you have several edits to make to the same file.

Before using this tool:
1. Read the file with the Read tool to understand its contents and context.
2. Verify that the directory path is correct.

Give the following:
1. file_path: the path of the file to change
2. edits: an array of edit operations, each with:
   - old_string: the text to replace (must match the file exactly, including all whitespace and indentation)
   - new_string: the text to replace it with
   - replace_all: replace every occurrence of old_string (optional, default false)

IMPORTANT:
- The edits are applied in the given order, each to the result of the one before.
- All edits must be valid: if any of them fails, none is applied.

CRITICAL REQUIREMENTS:
1. Every edit has to meet the requirements of the Edit tool.
2. The edits are atomic: either all succeed or none is applied.
3. Plan the edits so that they do not conflict with each other.

WARNING:
- The tool fails if an old_string does not match the file exactly.
- The tool fails if an old_string equals its new_string.
- Earlier edits must not change the text that later edits look for.

When making edits:
- Write idiomatic, working code, and do not leave it in a broken state.
- Use absolute paths or paths relative to the working folder.
- Use emojis only when the user asks for them.
- Use replace_all to rename something across the whole file.

To create a new file, give a new file path and make the first edit an empty old_string with the whole content as new_string. Further edits then change that content.`
