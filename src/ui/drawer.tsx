import { Dialog, type DialogProps } from '@/ui/dialog'

/** A full-height dialog at the window's end edge: for details beside a list that stays visible. */
export function Drawer(props: Omit<DialogProps, 'placement'>) {
  return <Dialog {...props} placement="end" />
}
