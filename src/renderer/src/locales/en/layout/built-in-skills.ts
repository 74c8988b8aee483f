/** What the skills of the application say of themselves in their `SKILL.md`, which agents read. */
export const builtInSkills = {
  'code-review':
    'Review changes in code before they are merged: find real faults, prove them, and report them by weight instead of by taste.',
  'data-analysis':
    'Answer questions about tables in Excel and CSV files: sums by group or month, comparisons of lists, duplicates, gaps, and charts of the results.',
  'mail-files':
    'Read saved mails (.eml, .msg, .mbox): find the right ones, sum up a conversation, save their attachments, draft an answer.',
  'make-a-skill':
    'Turn a way of working into a skill of its own, so that agents do it the same good way next time.',
  'organize-files':
    'Tidy up a folder: sort and rename files by what they are, find duplicates, with a plan first and a way back afterwards.',
  pdf: 'Read PDF files and scans, make them from texts, join, split, order and turn their pages, and fill in PDF forms.',
  pictures:
    'Make pictures smaller, cut, turn and convert them, many at once; look through a folder of photos; see when and where they were taken.',
  presentations:
    "Make, read and change PowerPoint presentations (.pptx): slides with tables, pictures and notes from an outline, also in the company's own design.",
  spreadsheets:
    'Read, make and change Excel files (.xlsx) and CSV: tables with real formulas, totals, formats and charts, without harming what is already there.',
  'translate-documents':
    'Translate Word, PowerPoint and Excel files so that layout, pictures, tables and formulas stay as they are.',
  'word-documents':
    'Read, write, fill in and review Word documents (.docx): reports and letters, templates, contracts with comments and tracked changes.',
  'write-tests':
    'Write tests that catch real faults, in the way of the project, and check that they do by putting faults into the code.',
}
