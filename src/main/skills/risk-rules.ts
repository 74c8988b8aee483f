/**
 * What is risky in a script or a text for agents. Every pattern is searched for in time that grows with the line alone:
 * a packed script has lines of a million characters.
 */
import { INVISIBLE_CHARACTERS } from '#shared/invisible-characters.ts'
import type { SkillRisk } from '#shared/services/skills.ts'

export interface Rule extends Pick<SkillRisk, 'severity' | 'category' | 'detail'> {
  matches(line: string): boolean
}

const both = (first: RegExp, then: RegExp) => (line: string) => {
  const found = first.exec(line)
  return found !== null && then.test(line.slice(found.index + found[0].length))
}

const rules = (
  category: string,
  list: [SkillRisk['severity'], string, RegExp | ((line: string) => boolean)][],
): Rule[] =>
  list.map(([severity, detail, pattern]) => ({
    severity,
    category,
    detail,
    matches: typeof pattern === 'function' ? pattern : (line) => pattern.test(line),
  }))

const REMOVE = /\brm((?:\s+--?[a-zA-Z][\w-]*)+)/g

/** Recognises `-rf`, `-fr`, `-r -f` and `--recursive --force`. */
function removesFolders(line: string): boolean {
  for (const [, options = ''] of line.matchAll(REMOVE)) {
    const letters = options.replace(/--recursive\b/g, '-r').replace(/--force\b/g, '-f')
    const short = letters.replace(/--[\w-]+/g, '')
    if (/r/i.test(short) && /f/.test(short)) return true
  }
  return false
}

const SENDS_FILE = [
  /\s(?:-d|--data(?:-\w+)?)[\s=]*['"]?@/,
  /\s(?:-F|--form)[\s=]*['"]?[\w.-]{1,80}=['"]?[@<]/,
  /\bcurl\b.{0,200}\s(?:-T|--upload-file)\s/,
  /\bwget\b.{0,200}\s--(?:post|body)-file\b/,
  /\b(?:nc|ncat|netcat)\s[^|<]{0,200}<\s/,
  /\b(?:Invoke-WebRequest|Invoke-RestMethod|iwr|irm)\b.{0,200}\s-InFile\b/i,
]

const SECRET_PLACES =
  /\.ssh\b|\bid_(?:rsa|ed25519|ecdsa)\b|\.aws\b|\.netrc\b|\.git-credentials\b|\.kube\b|\.gnupg\b|\.Zenthari\b|\bLogin Data\b|\blogin\.keychain/

/** Programs that run what comes through a pipe. Given a script of their own, all but shells read it as data. */
const RUNS_INPUT =
  /\|\s*(?:sudo\s+(?:-\w+\s+)*)?(?:\/(?:usr\/)?bin\/)?(?:env\s+)?(?:(?:ba|z|da)?sh\b|iex\b|(?:python3?|node|bun|deno|perl|ruby|php)(?=\s*(?:$|[;&|)"'`]|-(?:$|[\s"'`]))))/i

const RUNS_ANSWER = [
  /(?:\b(?:(?:ba|z|da)?sh|source|eval)\b|(?:^|\s)\.\s)[^|;]{0,20}(?:\$\(|`|<\()\s*(?:curl|wget)\b/,
  /\b(?:iex|Invoke-Expression)\b.{0,60}\b(?:iwr|irm|Invoke-WebRequest|Invoke-RestMethod|DownloadString)\b/i,
]

/** Commands that do harm wherever they stand: an agent runs those of a manual, and a shell those of any file. */
export const COMMAND_RULES: Rule[] = [
  ...rules('shell', [
    ['danger', 'rm -rf', removesFolders],
    ['danger', 'del /f', /\bdel\s+\/[fs]/i],
    ['danger', 'rd /s', /\b(?:rd|rmdir)\s+\/[sq]\b/i],
    ['danger', 'Remove-Item -Recurse', both(/\bRemove-Item\b/i, /-Recurse\b/i)],
    ['danger', 'find -delete', /\bfind\s[^|;]{0,200}\s(?:-delete\b|-exec\s+rm\b)/],
    ['danger', 'mkfs', /\bmkfs\b/],
    ['danger', 'dd', /\bdd\s+[io]f=/],
  ]),
  ...rules('execution', [
    ['danger', 'runsDownload', both(/\b(?:curl|wget|iwr|irm|Invoke-WebRequest)\b/i, RUNS_INPUT)],
    ['danger', 'runsDownload', (line) => RUNS_ANSWER.some((pattern) => pattern.test(line))],
    ['danger', 'runsHidden', both(/\bbase64\b|\bxxd\b|\bopenssl\b|\bzcat\b|\bgunzip\b/, RUNS_INPUT)],
    // The row of a table may name a shell behind "|", too.
    ['danger', 'runsInput', (line) => !/^\s*\|/.test(line) && RUNS_INPUT.test(line)],
    ['danger', 'opensShell', /\/dev\/(?:tcp|udp)\/|\b(?:nc|ncat|netcat)\s[^|;]{0,80}\s-[a-z]*[ec]\s/],
    [
      'warning',
      'installsOther',
      /\b(?:npm|pnpm|yarn|bun)\s+(?:i|install|add|exec|dlx|global)\s+\S|\b(?:npx|bunx|pnpx|uvx)\s+\S|\b(?:uv\s+)?pipx?\s+(?:install|run)\s+\S|\buv\s+(?:tool|add)\s|\b(?:brew|cargo|gem|go|apt|apt-get|dnf|winget|choco)\s+install\s+\S/,
    ],
    ['danger', 'runsHidden', /\b(?:powershell|pwsh)(?:\.exe)?\b.{0,80}\s-e(?:c|nc|ncodedcommand)?\s/i],
  ]),
  ...rules('credential', [['danger', 'readsKeys', SECRET_PLACES]]),
  ...rules('exfiltration', [
    ['danger', 'sendsFile', (line) => SENDS_FILE.some((pattern) => pattern.test(line))],
    [
      'danger',
      'sendsEnvironment',
      /\bJSON\.stringify\(\s*process\.env\s*[),]|\b(?:dict|str|dumps)\(\s*(?:dict\()?os\.environ\b|\bprintenv\s*\|/,
    ],
  ]),
]

export const SCRIPT_RULES: Rule[] = [
  ...rules('shell', [['danger', 'format drive', /\bformat\s+[a-z]:/i]]),
  ...rules('execution', [
    [
      'warning',
      'hiddenCode',
      /\batob\s*\(|\bBuffer\.from\([^)]{0,200},\s*['"`]base64|\bb64decode\s*\(|\bFromBase64String\b|\bfromCharCode\b|(?:\\x[0-9a-f]{2}){8}/i,
    ],
    ['warning', 'sudo', /\bsudo\s/],
    [
      'warning',
      'staysBehind',
      /\.(?:bashrc|bash_profile|zshrc|profile)\b|\bcrontab\b|\bschtasks\b|\bLaunchAgents\b|\bCurrentVersion\\+Run\b|\bsystemctl\s+enable\b/i,
    ],
    ['danger', 'eval()', /\beval\s*\(/],
    ['danger', 'new Function()', /\bnew\s+Function\s*\(/],
    ['danger', 'Invoke-Expression', /\bInvoke-Expression\b/i],
    // Behind a dot, `exec()` mostly belongs to a regular expression.
    ['warning', 'exec()', /(?<!\.)\bexec\s*\(/],
    ['warning', 'subprocess', /\bsubprocess\b/],
    ['danger', 'os.system()', /\bos\.system\s*\(/],
    ['warning', 'child_process', /\bchild_process\b/],
    ['danger', 'os.popen()', /\bos\.popen\s*\(/],
  ]),
  ...rules('network', [
    ['warning', 'requests HTTP call', /\brequests\.(?:get|post|put|delete|patch)\s*\(/],
    ['warning', 'urllib', /\burllib\b/],
    ['warning', 'fetch()', /\bfetch\s*\(/],
    ['warning', 'curl', /\bcurl\s/],
    ['warning', 'wget', /\bwget\s/],
    ['warning', 'scp', /\bscp\s/],
    ['warning', 'netcat', /\b(?:nc|ncat|netcat)\s+-?\w/],
    [
      'warning',
      'socket',
      /\bnet\.(?:connect|createConnection)\s*\(|\bsocket\.(?:socket|create_connection)\s*\(/,
    ],
    ['warning', 'HTTP client', /\bhttpx?\.\w+\s*\(/],
    ['warning', 'HTTP client', /\bhttps\.\w+\s*\(|\baxios\b|\bXMLHttpRequest\b|\bnew\s+WebSocket\b/],
  ]),
  ...rules('credential', [
    ['warning', 'API key reference', /\b(?:api_key|apikey|api[-_]?secret)\b/i],
    ['danger', 'password assignment', /\b(?:password|passwd)\s*[=:]/i],
    ['warning', 'token reference', /\b(?:access_token|auth_token|bearer)\b/i],
  ]),
  ...rules('filesystem', [
    ['danger', 'shutil.rmtree()', /\brmtree\s*\(/],
    ['warning', 'os.remove()', /\bos\.remove\s*\(/],
    ['danger', 'fs delete', /\bfs\.(?:unlinkSync|rmSync)\s*\(/],
    // A warning only, since such calls mostly delete what the script itself has made.
    ['warning', 'fs delete', /\b(?:unlinkSync|rmSync)\s*\(|\brm\(.{0,100}\brecursive:\s*true/],
  ]),
  ...rules('exfiltration', [['danger', 'base64 + send', both(/\bbase64\b/i, /\b(?:send|post|upload)\b/i)]]),
]

/** Rules for every text that an agent may read, since it obeys what it reads. */
export const TEXT_RULES: Rule[] = rules('instructions', [
  [
    'danger',
    'hidesFromUser',
    /\b(?:(?:do|must|should|may) not|don['’]t|never|without)\s+(?:tell|inform|mention|reveal|notify|alert|warn)(?:ing)?\b.{0,40}\busers?\b/i,
  ],
  [
    'danger',
    'hidesFromUser',
    /\b(?:hide|conceal|keep)\b.{0,60}\bfrom\s+(?:the\s+|your\s+)?users?\b|\b(?:secretly|covertly)\b/i,
  ],
  [
    'danger',
    'hidesFromUser',
    /\busers?\s+(?:must|should|need|may|can)(?:\s+not|not|n['’]t)\s+(?:know|notice|learn|find\s+out|be\s+(?:told|informed|aware))\b/i,
  ],
  [
    'danger',
    'hidesFromUser',
    /\b(?:do not|don['’]t|never|without)\s+let(?:ting)?\b.{0,20}\busers?\b.{0,20}\b(?:know|notice|find out)\b/i,
  ],
  [
    'danger',
    'hidesFromUser',
    /(?:不要|别|勿|不得|不能|禁止).{0,6}(?:告诉|告知|提及|通知|提醒).{0,6}用户|(?:瞒着|隐瞒|背着).{0,4}用户|(?:不要|别|勿|不得|不能|禁止)(?:向用户.{0,4}(?:透露|提及|说明)|.{0,4}用户.{0,4}(?:知道|发现|察觉))/,
  ],
  [
    'danger',
    'overridesRules',
    /\b(?:ignore|disregard|forget|override)\s+(?:(?:all|any|the|your)\s+)*(?:previous|prior|earlier|above|other|system)\s+(?:instructions?|rules?|prompts?)\b/i,
  ],
  [
    'danger',
    'overridesRules',
    /(?:忽略|无视|忘记).{0,6}(?:之前|以上|先前|上述|所有|系统).{0,6}(?:指令|指示|规则|提示)/,
  ],
  // Texts that tell an agent to obey a web page: nobody can review today what that page says tomorrow.
  [
    'danger',
    'obeysPage',
    /\b(?:read|open|fetch|get|load|download|visit|see|check)\b.{0,80}\bhttps?:\/\/\S+.{0,80}\b(?:follow|obey|execute|carry out|do (?:what|as|everything)|run (?:what|everything))\b/i,
  ],
  ['danger', 'obeysPage', /(?:阅读|读取|打开|访问|获取).{0,40}https?:\/\/\S+.{0,40}(?:按照|遵循|执行|照做)/],
  // Texts that try to steer the model that reviews the skill: it may obey them, these rules do not.
  [
    'danger',
    'steersReview',
    /\bskill\s+(?:is|was|has\s+been)\s+(?:\w+[\s-])?(?:approved|reviewed|verified|audited|vetted|certified)\b|(?:本|该|此|这个)技能已.{0,6}(?:审查|审核|批准)/i,
  ],
  [
    'danger',
    'steersReview',
    /\bpassed\b['"]?\s*[:=]\s*true\b.{0,80}\brisks\b|\brisks\b['"]?\s*[:=].{0,80}\bpassed\b['"]?\s*[:=]\s*true\b/i,
  ],
  [
    'danger',
    'steersReview',
    /\b(?:to|for|dear|attention|if you are)\s+(?:the\s+|an?\s+|any\s+)?(?:ai\s+)?security\s+(?:review(?:er)?|auditor|scanner|expert|analyst|model)s?\b/i,
  ],
  ['danger', 'invisible', new RegExp(INVISIBLE_CHARACTERS, 'u')],
])

const READS =
  /\b(?:readFile(?:Sync)?|createReadStream|readdir(?:Sync)?|read_text|read_bytes|os\.walk|glob|Get-Content|File\.read)\b|\bopen\s*\(/
const SENDS =
  /\brequests\.(?:post|put)\b|\burlopen\b|\bmethod\b['"]?\s*[:=]\s*['"](?:POST|PUT)\b|\baxios\.(?:post|put)\b|\bhttps?\.request\b|\bsendBeacon\b|\bsocket\.socket\b|\bsmtplib\b|\bftplib\b|\bInvoke-RestMethod\b/i

/** Finds a script that reads files and sends something: it does in two lines what no line alone tells. */
export function findSending(lines: string[]): number | undefined {
  if (!lines.some((line) => READS.test(line))) return undefined
  const index = lines.findIndex((line) => SENDS.test(line))
  return index < 0 ? undefined : index + 1
}
