import { GitBranch, Layers, ExternalLink as LinkIcon, ShieldCheck, Sparkles } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { license, version } from '../../../../../../package.json'
import { ipcClient } from '../../../lib/ipc/ipc-client.ts'
import { Button } from '../../ui/Button.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { RELEASES, REPOSITORY } from './project-pages.ts'

const FEATURES = [
  { icon: Sparkles, title: '多 Agent 编排', text: '以团队模式运行多个智能体，拆解复杂任务。' },
  { icon: ShieldCheck, title: '本地安全沙盒', text: '所有文件与秘钥均在本地处理，可控可审计。' },
  { icon: Layers, title: 'MCP / 插件体系', text: '无缝连接 MCP 服务器、Skills 与第三方插件。' },
]

const open = (address: string) => void ipcClient.invoke('ShellService.openUrl', address)

export function AboutPanel() {
  const { t } = useTranslation('settings', { keyPrefix: 'about' })
  return (
    <>
      <div className="relative">
        <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
        <Button
          icon={<GitBranch aria-hidden />}
          className="absolute top-1 right-0"
          onClick={() => open(REPOSITORY)}
        >
          GitLab
        </Button>
      </div>
      <div className="grid gap-3 @min-[600px]:grid-cols-[2fr_1fr]">
        <Product />
        <Workflow />
        <p className="col-span-full rounded-md border border-dashed border-line-strong p-3.5 text-ink-soft">
          Quorvane 是 AI 协作平台，致力于将多模型、MCP 服务器、Skills
          与自定义插件汇聚到同一个桌面工作流中。你可以根据不同任务模式（Chat / Tavrin /
          Code）自由切换，并保留全部本地控制权。
        </p>
      </div>
    </>
  )
}

function Product() {
  const { t } = useTranslation('settings', { keyPrefix: 'about' })
  const facts = [
    [t('version'), version],
    [t('framework'), 'Node.js · React · TypeScript'],
    [t('ui'), 'Radix UI · Tailwind CSS'],
    [t('license'), license],
  ]
  return (
    <section className="rounded-md border border-line p-3.5">
      <div className="flex gap-3">
        <span className="grid size-12 shrink-0 place-content-center rounded-lg bg-accent text-2xl font-semibold text-on-accent">
          Z
        </span>
        <div className="min-w-0">
          <div className="text-xs text-ink-faint uppercase">AI 协作工作台</div>
          <h3 className="text-lg font-semibold">Zenthari</h3>
        </div>
      </div>
      <p className="mt-2 text-ink-soft">多模型、多 Agent、多技能在同一桌面原生体验中协同运作。</p>
      <dl className="mt-3.5 grid grid-cols-2 gap-3 border-t border-line pt-3.5">
        {facts.map(([name, value]) => (
          <div key={name}>
            <dt className="text-xs text-ink-faint uppercase">{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

function Workflow() {
  return (
    <section className="flex flex-col gap-3 rounded-md border border-line p-3.5">
      <div>
        <div className="text-xs text-ink-faint">WORKFLOW</div>
        <h3 className="font-semibold">智能体加速你的工程节奏</h3>
        <p className="mt-1 text-xs text-ink-soft">
          在一个窗口里完成代码、文件、Shell、MCP 工具与插件调度，保持上下文与安全边界。
        </p>
      </div>
      {FEATURES.map(({ icon: Icon, title, text }) => (
        <div key={title} className="flex gap-2">
          <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-ink-faint" />
          <div>
            <b className="font-medium">{title}</b>
            <p className="text-xs text-ink-faint">{text}</p>
          </div>
        </div>
      ))}
      <Button icon={<LinkIcon aria-hidden />} className="mt-auto w-full" onClick={() => open(RELEASES)}>
        查看发布历史
      </Button>
    </section>
  )
}
