/*
 * Presents the main features one below the other, each with a text, a link to its documentation
 * and a sample of code. The component is asynchronous: it first has all samples highlighted, then
 * draws the features and fetches each sample by its position in the list. The samples are only
 * shown, never run.
 */
import { highlight } from 'fumadocs-core/highlight'
import { ArrowRight } from 'lucide-react'
import Link from 'next/link'
import { codeTheme } from '#site/lib/code-theme.ts'

/**
 * The order here is the order on the page and gives the numbers: the first entry shows "01 /". The
 * zero is a fixed character before `index + 1`, so this holds for up to nine entries. Titles serve
 * as React keys and must differ. `page` is a whole path, with "/docs" in it.
 */
const FEATURES = [
  {
    title: 'Agent 循环引擎',
    text: '每一轮都运行工具、读取结果，再决定是否继续，直到任务完成。随时可以中止；会话过长时，上下文会自动压缩。',
    page: '/docs/core-concepts/agent-loop',
    code: `while (!signal.aborted) {
  await conversation.makeRoom() // 过长时压缩

  const answer = await conversation.ask(model, tools)
  if (!answer.calls.length) break // 任务完成

  for (const call of answer.calls)
    conversation.add(await run(call, signal))
}`,
  },
  {
    title: 'Agent 团队协作',
    text: '主 Agent 用 TeamCreate 组建团队，把子任务交给队友。队友并行工作，通过消息队列沟通，结果汇总到同一个会话。',
    page: '/docs/features/agent-teams',
    code: `TeamCreate({ team_name: 'checkout', … })

Task({ name: 'researcher', prompt: '找出结账变慢的原因', … })
Task({ name: 'coder',      prompt: '修复并补上测试', … })
Task({ name: 'reviewer',   prompt: '检查每一处修改', … })

SendMessage({ recipient: 'coder', … })`,
  },
  {
    title: '消息平台插件',
    text: '六个平台使用同一套插件工厂。收到消息就启动 Agent 循环，回复送回原来的聊天；长连接断开后自动恢复。Telegram、WhatsApp 和企业微信另需一个中继程序。',
    page: '/docs/plugins/overview',
    code: `const platform = openPlatform['feishu-bot'](bot, hear)
await platform.listen(signal) // 断开后自动重连

async function hear(message) {
  const answer = await runAgent(message, bot.permissions)
  await platform.reply(message, answer)
}`,
  },
]

export async function Features() {
  // `Promise.all` keeps the order of its input, so `samples[2]` belongs to the third feature,
  // whichever is finished first. If one sample fails, the whole section fails with it. All are
  // highlighted as JavaScript.
  const samples = await Promise.all(FEATURES.map(({ code }) => highlight(code, { lang: 'js', ...codeTheme })))
  return (
    <section className="band">
      {FEATURES.map(({ title, text, page }, index) => (
        <div key={title} className="feature">
          <div>
            <small>0{index + 1} /</small>
            <h2>{title}</h2>
            <p>{text}</p>
            <Link className="more" href={page} aria-label={`了解更多：${title}`}>
              了解更多
              <ArrowRight aria-hidden />
            </Link>
          </div>
          <div className="sample dark">{samples[index]}</div>
        </div>
      ))}
    </section>
  )
}
