import { useState } from 'react'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Drawer } from '@/ui/drawer'
import { Field } from '@/ui/field'
import { Row, Section } from '@/ui/gallery/section'
import { Input } from '@/ui/input'
import { useNotify } from '@/ui/use-notify'

export function LayersSection() {
  const [open, setOpen] = useState<'dialog' | 'drawer' | null>(null)
  const { notifyError, notifyInfo, notifySuccess, notifyWarning } = useNotify()
  const close = () => setOpen(null)
  const form = (
    <Field label="Name" required>
      <Input />
    </Field>
  )
  const footer = (
    <>
      <Button variant="ghost" onClick={close}>
        Cancel
      </Button>
      <Button variant="primary" type="submit">
        Save
      </Button>
    </>
  )
  return (
    <Section title="Layers">
      <Row>
        <Button onClick={() => setOpen('dialog')}>Dialog</Button>
        <Button onClick={() => setOpen('drawer')}>Drawer</Button>
        <Button onClick={() => notifySuccess('Product saved')}>Success</Button>
        <Button onClick={() => notifyError('Could not save', 'The server did not answer. Try again.')}>
          Error
        </Button>
        <Button onClick={() => notifyWarning('Almost sold out', '2 left of Green tea, loose.')}>
          Warning
        </Button>
        <Button onClick={() => notifyInfo('Import is running')}>Info</Button>
      </Row>
      {open === 'dialog' && (
        <Dialog
          title="New category"
          description="Groups products."
          onClose={close}
          onSubmit={close}
          footer={footer}
          size="sm"
        >
          {form}
        </Dialog>
      )}
      {open === 'drawer' && (
        <Drawer title="Edit category" onClose={close} onSubmit={close} footer={footer} size="sm">
          {form}
        </Drawer>
      )}
    </Section>
  )
}
