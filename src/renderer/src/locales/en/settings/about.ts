/**
 * Holds the English texts of the about page as plain strings, grouped where the page shows a row
 * of cards. Code reaches a text by the path of its keys, so the third card's title is
 * `featureCards.plugins.title`, and renaming a key breaks whoever asks for it. The texts hold no
 * placeholders, so `fillText` gives them back as they are. A key added here needs its Chinese
 * counterpart, or the comparison of both languages fails.
 */
export const about = {
  title: 'About',
  subtitle: 'Version info & project links',
  appDesc: 'AI Collaborative Workbench',
  version: 'Version',
  framework: 'Framework',
  ui: 'UI',
  license: 'License',
  description: 'Zenthari is an open-source AI collaboration platform supporting multiple LLM providers.',
  github: 'GitHub',
  heroTagline: 'AI Collaborative Workbench',
  heroDescription: 'Coordinate multiple models, agents, and skills inside one native workspace.',
  workflowLabel: 'WORKFLOW',
  workflowTitle: 'Agents accelerate your engineering cadence',
  workflowDescription:
    'Ship code, manage files, run shell, and orchestrate MCP tools without losing context.',
  workflowCta: 'View release history',
  featureCards: {
    orchestration: {
      title: 'Multi-agent orchestration',
      desc: 'Run coordinated agent teams to decompose complex work.',
    },
    permission: {
      title: 'You give permission',
      desc: 'Commands run with all your rights and in no sandbox. You are asked before the first one, unless you auto-approve them.',
    },
    plugins: {
      title: 'MCP & plugin ecosystem',
      desc: 'Connect MCP servers, skills, and third-party plugins seamlessly.',
    },
  },
  summary:
    'Zenthari unifies multi-model workflows, MCP servers, skills, and custom plugins inside one desktop experience so you can switch between Chat, Create, or Code modes while staying in control.',
}
