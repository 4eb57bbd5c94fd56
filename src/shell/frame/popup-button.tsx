import { type ComponentProps, type ComponentType, type MouseEvent, useState } from 'react'
import { showErrorToast } from '@/foundation/backend/error-toast'
import type { Loadable } from '@/foundation/runtime/load-page'
import type { OpeningPress } from '@/ui/menu'

const NOT_LOADED = {
  title: 'This could not be opened',
  description: 'Check the connection and try again.',
}

export interface PopupProps {
  openedBy: OpeningPress
}

export interface PopupButtonProps {
  Trigger: ComponentType<ComponentProps<'button'>>
  /** Renders the trigger too, with its popup open. */
  Popup: Loadable<PopupProps>
  kind: 'menu' | 'dialog'
  onOpen?: () => void
}

/** A button of the frame whose menu or popover is fetched when somebody reaches for it: most sales begin without. */
export function PopupButton({ Trigger, Popup, kind, onOpen }: PopupButtonProps) {
  const [openedBy, setOpenedBy] = useState<OpeningPress>()
  if (openedBy) return <Popup openedBy={openedBy} />
  const prepare = () => void Popup.load().catch(() => undefined)
  const open = async ({ detail: clicks }: MouseEvent) => {
    try {
      await Popup.load()
      setOpenedBy(clicks === 0 ? 'key' : 'pointer')
      onOpen?.()
    } catch (error) {
      showErrorToast(error, NOT_LOADED)
    }
  }
  return (
    <Trigger
      aria-haspopup={kind}
      aria-expanded={false}
      onPointerEnter={prepare}
      onFocus={prepare}
      onClick={open}
    />
  )
}
