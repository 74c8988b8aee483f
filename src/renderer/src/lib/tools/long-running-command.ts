/** Commands that go on until somebody stops them: servers, watchers, and whatever follows a log. */
const LONG_RUNNING_COMMAND_PATTERNS = [
  /\b(npm|pnpm|yarn|bun)\s+(run\s+)?(dev|start|serve)\b/i,
  /\b(next|vite|nuxt|astro)\s+dev\b/i,
  /\b(webpack-dev-server|webpack)\b.*(\s--watch\b|\bserve\b)/i,
  /\b(docker\s+compose|docker-compose)\s+up\b/i,
  /\bkubectl\s+logs\b.*\s-f\b/i,
  /\b(tail|less)\s+-f\b/i,
  /\b(nodemon|ts-node-dev)\b/i,
  /\b(uvicorn|gunicorn)\b.*\s--(reload|workers|bind|host)\b/i,
  /\bpython\b.*\s-m\s+http\.server\b/i,
]

export function isLikelyLongRunningCommand(command: string): boolean {
  return LONG_RUNNING_COMMAND_PATTERNS.some((pattern) => pattern.test(command))
}
