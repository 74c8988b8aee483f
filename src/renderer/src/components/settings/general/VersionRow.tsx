import { version } from '../../../../../../package.json'

export function VersionRow() {
  return (
    <div className="ui-field">
      <div>版本信息</div>
      <div className="py-1">当前版本 v{version}</div>
    </div>
  )
}
