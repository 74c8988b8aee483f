import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { Toaster as Primitive } from 'sonner'
import { Spinner } from './Spinner.tsx'

const icon = (tone: string, Icon: typeof Info) => (
  <span data-tone={tone}>
    <Icon aria-hidden className="text-(--tone)" />
  </span>
)

const icons = {
  success: icon('success', CircleCheck),
  error: icon('danger', CircleAlert),
  warning: icon('warning', TriangleAlert),
  info: icon('info', Info),
  loading: <Spinner />,
}

/** Mounted once; `toast` of sonner then shows a title, a description line and an action from anywhere. */
export function Toaster() {
  return (
    <Primitive
      position="bottom-left"
      offset={16}
      gap={8}
      icons={icons}
      toastOptions={{ unstyled: true, classNames: { toast: 'ui-toast' } }}
    />
  )
}
