/*
 * Ends the home page with a last call to action and a footer. The call reuses the buttons of
 * `Start`, putting a link to the project in the second place. That link and those of the footer
 * depend on `PROJECT_URL` and are left out when it is empty.
 */
import { Star } from 'lucide-react'
import { PROJECT_URL } from '#site/lib/settings.ts'
import { Start } from './Start.tsx'

/**
 * Pairs of a label and a path below `PROJECT_URL`: 'issues' becomes `${PROJECT_URL}/issues`. The
 * path also serves as the React key, so it must be unique.
 */
const PROJECT_PAGES = [
  ['所有版本', 'releases'],
  ['问题反馈', 'issues'],
  ['许可证', 'blob/main/LICENSE'],
]

export function Closing() {
  return (
    <>
      <section className="call">
        <h2>
          让 AI 真正帮你
          <br />
          <span>完成工作</span>
        </h2>
        <p>Zenthari 是一个开源桌面 AI Agent 平台，不只是聊天——它能调用工具、管理任务、自动化工作流。</p>
        <Start>
          {PROJECT_URL && (
            <a
              className="ui-button"
              data-variant="secondary"
              data-size="lg"
              href={PROJECT_URL}
              target="_blank"
              rel="noreferrer"
            >
              <Star aria-hidden />
              Star on GitHub
            </a>
          )}
        </Start>
      </section>
      <footer className="site-foot">
        <span>Zenthari</span>
        {PROJECT_URL &&
          PROJECT_PAGES.map(([name, page]) => (
            <a key={page} href={`${PROJECT_URL}/${page}`} target="_blank" rel="noreferrer">
              {name}
            </a>
          ))}
      </footer>
    </>
  )
}
