/*
 * Renders the colour tokens, the type sizes and the code colours next to each other. Names from
 * the constant lists are turned into CSS variable names while rendering, so the lists decide which
 * tokens appear, while the type samples and the changed lines are written out by hand. Nothing
 * here holds state.
 */
import { Row } from './Row.tsx'

/**
 * Each name must exist in the styles as `--color-<name>`: `sunken` is read as
 * `var(--color-sunken)`. With no such variable the declaration has no effect, and the box simply
 * has no background of its own.
 */
const GROUNDS = ['sunken', 'canvas', 'surface', 'raised', 'accent-soft']
/**
 * Repeated on every ground, so 5 grounds and 8 texts give 40 pairs to compare. A name without its
 * variable would inherit the surrounding text colour and be easy to overlook.
 */
const TEXTS = ['ink', 'ink-soft', 'ink-faint', 'accent-ink', 'success', 'warning', 'danger', 'info']

/**
 * Pairs of kind and text that, joined in order, give the snippet with its spaces and line breaks.
 * The texts are also the React keys, so no two may be equal: `': '` and `' : '` differ only by the
 * leading space. A kind such as `keyword` leads to `--color-code-keyword`.
 */
const CODE: [string, string][] = [
  ['comment', '// 合计 is the total\n'],
  ['keyword', 'export function '],
  ['function', 'total'],
  ['punctuation', '('],
  ['', 'items '],
  ['punctuation', ': '],
  ['type', 'Item'],
  ['punctuation', '[]) {\n  '],
  ['keyword', 'return '],
  ['', 'items.length '],
  ['punctuation', '=== '],
  ['number', '0 '],
  ['punctuation', '? '],
  ['string', "'nothing 没有'"],
  ['punctuation', ' : '],
  ['function', 'sum'],
  ['punctuation', '(items)\n}'],
]

export function TokenSamples() {
  return (
    <>
      <Row title="Texts on their grounds">
        {GROUNDS.map((ground) => (
          <div
            key={ground}
            className="w-35 rounded-lg border border-line p-3"
            style={{ background: `var(--color-${ground})` }}
          >
            {TEXTS.map((text) => (
              <p key={text} style={{ color: `var(--color-${text})` }}>
                {text} 文字
              </p>
            ))}
          </div>
        ))}
      </Row>
      <Row title="Type">
        <div className="max-w-160">
          <p className="text-2xl font-semibold">Good morning, Maria 早上好</p>
          <p className="text-xl font-semibold">Scheduled jobs 定时任务</p>
          <p className="text-lg font-semibold">Section 章节</p>
          <p className="text-base">
            The agent changed 4 files and ran the tests; two of them fail because the date is parsed in UTC.
            代理修改了 4 个文件并运行了测试，其中两个因日期按 UTC 解析而失败。<em>Emphasis</em> and{' '}
            <strong>strong 重点</strong>.
          </p>
          <p className="text-sm">Interface text 界面文字 0123456789</p>
          <p className="text-xs text-ink-faint">Small notes 小字说明 12:45</p>
        </div>
      </Row>
      <Row title="Code and changes">
        <pre className="rounded-lg border border-line bg-surface p-3">
          {CODE.map(([kind, text]) => (
            <span key={text} style={{ color: `var(--color-${kind ? `code-${kind}` : 'ink'})` }}>
              {text}
            </span>
          ))}
        </pre>
        <pre className="overflow-hidden rounded-lg border border-line bg-surface py-2">
          <div className="px-3">{'  const rate = 0.19'}</div>
          <div className="bg-removed px-3">
            - const total = net * <span className="bg-removed-strong">1.19</span>
          </div>
          <div className="bg-added px-3">
            + const total = net * <span className="bg-added-strong">(1 + rate)</span> {'// 含税'}
          </div>
        </pre>
      </Row>
    </>
  )
}
