/*
 * Leads from the home page into the documentation, with one link to its introduction and a grid of
 * cards for chosen topics. The cards are drawn from a fixed list, whose order they keep.
 */
import { ArrowRight, Layers, Play, Puzzle, RefreshCw, Server, Workflow } from 'lucide-react'
import Link from 'next/link'

/**
 * `page` is relative to "/docs/", so 'plugins/overview' leads to "/docs/plugins/overview"; a
 * leading slash would double the one already there. `Icon` has a capital letter because JSX takes
 * a lower-case name for an HTML element. Titles serve as keys and must differ.
 */
const GUIDES = [
  { Icon: Play, title: '快速开始', line: '安装、配置、第一次对话', page: 'getting-started/introduction' },
  { Icon: RefreshCw, title: 'Agent 循环', line: '核心引擎工作原理', page: 'core-concepts/agent-loop' },
  { Icon: Layers, title: '工具系统', line: '内置工具与自定义扩展', page: 'core-concepts/tool-system' },
  { Icon: Puzzle, title: '插件系统', line: '消息平台接入指南', page: 'plugins/overview' },
  { Icon: Server, title: 'AI 提供商', line: '18+ 模型配置', page: 'providers/overview' },
  { Icon: Workflow, title: '架构设计', line: '进程模型与数据流', page: 'architecture/overview' },
]

export function Guides() {
  return (
    <section className="band">
      <header>
        <div>
          <h2>文档</h2>
          <p>从入门到深入，系统了解每个模块</p>
        </div>
        <Link className="more" href="/docs/getting-started/introduction">
          查看全部文档
          <ArrowRight aria-hidden />
        </Link>
      </header>
      <div className="columns">
        {GUIDES.map(({ Icon, title, line, page }) => (
          <Link key={title} href={`/docs/${page}`} prefetch={false}>
            <h3>
              <Icon aria-hidden />
              {title}
            </h3>
            <p>{line}</p>
          </Link>
        ))}
      </div>
    </section>
  )
}
