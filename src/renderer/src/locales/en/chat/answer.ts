/** What an answer is made of: code, pictures, diagrams. */
export const answer = {
  copyFailed: 'The clipboard refused the text',
  showRest: 'Show the rest ({{count}} character(s))',
  cutOff: {
    length: 'The answer has reached its length limit. Write “Go on” for the rest.',
    thoughts: 'Thinking has used up the answer’s length. Raise “Max Tokens” in Settings, then retry.',
    filter:
      'The service’s filter has ended the answer{{why}}. Your message and this answer are left out from now on: ask in other words.',
    filtered: 'The service’s filter has ended the answer. Ask in other words, or choose another model.',
    rounds: 'It was stopped after as many rounds as it may take, perhaps unfinished.',
    stopped: 'Stopped',
    silent: 'The model has ended without an answer. Write “Go on” if something is missing.',
    interrupted:
      'The application was closed or reloaded before the answer was finished. Write “Go on” for the rest.',
  },
  footnotes: 'Footnotes',
  footnote: 'Footnote {{number}}',
  backToText: 'Back to the text',
  picture: 'Picture',
  loadPicture: 'Load the picture from {{host}}',
  pictureFailed: 'The picture could not be loaded: {{error}}',
  codeIn: 'Code in {{language}}',
  request: {
    title: 'Request Debug',
    method: 'Method',
    time: 'Time',
    shortened: '{{beginning}}… ({{count}} characters)',
    body: 'Request Body',
  },
  diagram: {
    name: 'Diagram',
    view: 'View',
    rendering: 'Rendering Mermaid diagram...',
    failed: 'Mermaid render failed',
    tooLong: 'Drawing it took too long.',
    copyImage: 'Copy the Mermaid diagram to the clipboard',
    download: 'Download',
    copy: 'Copy',
    copied: 'Copied',
    preview: 'Preview',
    code: 'Code',
  },
}
