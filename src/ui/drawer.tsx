import { Dialog, type DialogProps } from '@/ui/dialog'

/** A dialog at the window's end edge, full height: for details beside a list that stays in sight. */
export function Drawer(props: Omit<DialogProps, 'placement'>) {
  return <Dialog {...props} placement="end" />
}
