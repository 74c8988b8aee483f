/** Services that can be asked about a page; they read its text at the address that stands in the question. */
const ASSISTANTS = [
  { name: 'Scira AI', address: 'https://scira.ai/', parameter: 'q' },
  { name: 'ChatGPT', address: 'https://chatgpt.com/?hints=search', parameter: 'q' },
  { name: 'Claude', address: 'https://claude.ai/new', parameter: 'q' },
  { name: 'Cursor', address: 'https://cursor.com/link/prompt', parameter: 'text' },
]

export function askAbout(markdownUrl: string): { name: string; url: string }[] {
  const question = `Read ${markdownUrl}, I want to ask questions about it.`
  return ASSISTANTS.map(({ name, address, parameter }) => {
    const url = new URL(address)
    url.searchParams.set(parameter, question)
    return { name, url: url.href }
  })
}
