/**
 * Lists the technologies behind the application as a grid of names and roles, drawn from this
 * fixed table. Names serve as React keys and must differ.
 */
const PARTS = [
  ['Node.js', '跨平台运行时'],
  ['React 19', '渲染层'],
  ['TypeScript', '类型安全'],
  ['Zustand', '状态管理'],
  ['SQLite', '本地持久化'],
  ['MCP', '工具协议扩展'],
]

export function Technology() {
  return (
    <section className="band">
      <h2>技术栈</h2>
      <p>现代化的桌面应用技术组合</p>
      <div className="columns">
        {PARTS.map(([name, role]) => (
          <div key={name}>
            <h3>{name}</h3>
            <p>{role}</p>
          </div>
        ))}
      </div>
    </section>
  )
}
