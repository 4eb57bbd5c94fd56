/*
 * Opens everything that lies above the page: dialog, drawer, menu, popover, tooltip, questions and
 * short messages, with an accordion besides. The dialog and the drawer share one state, one form
 * and one footer. Questions work through promises: a handler awaits the answer and then shows a
 * message or closes the layer. The elements that the two question hooks return must be rendered
 * here too, since the questions appear through them.
 */
import { Copy, Ellipsis, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Dialog } from '@/ui/dialog'
import { Drawer } from '@/ui/drawer'
import { Field } from '@/ui/field'
import { Row, Section } from '@/ui/gallery/section'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Kbd } from '@/ui/kbd'
import { Menu, MenuCheckItem, MenuHeading, MenuItem, MenuSeparator } from '@/ui/menu'
import { Popover } from '@/ui/popover'
import { SearchableSelect } from '@/ui/searchable-select'
import { Tooltip } from '@/ui/tooltip'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useNotify } from '@/ui/use-notify'
import { usePromptDialog } from '@/ui/use-prompt-dialog'

/**
 * Values count from 0 and labels from 1: `c0` is "Country 1" and `c39` is "Country 40".
 */
const COUNTRIES = Array.from({ length: 40 }, (_, index) => ({
  value: `c${index}`,
  label: `Country ${index + 1}`,
}))

export function LayersSection() {
  // One state for both layers means that they can't be open together; `null` means that neither
  // is.
  const [open, setOpen] = useState<'dialog' | 'drawer' | null>(null)
  // Lives outside the layers, so a chosen country is still there after closing and shows in the
  // dialog and the drawer alike. The name input has no state here and starts anew with each
  // opening.
  const [country, setCountry] = useState('')
  const [shown, setShown] = useState(true)
  // `confirm` and `confirmDelete` come from one hook and share the element `question`, rendered at
  // the end of the section.
  const { confirm, confirmDelete, dialog: question } = useConfirmDialog()
  const { prompt, dialog: prompter } = usePromptDialog()
  const { notifyError, notifyInfo, notifySuccess, notifyWarning } = useNotify()
  const close = () => setOpen(null)
  // Used by the button and by the menu item. Only a yes brings the message; there is no product
  // behind it to delete.
  const remove = async () => {
    if (await confirmDelete('Green tea', { noun: 'product' })) notifySuccess('Green tea deleted')
  }
  // `null` is the answer of someone who gave up. Comparing with it, rather than testing for a
  // truthy name, would let an empty text count as an answer; here `required` is set as well.
  const rename = async () => {
    const name = await prompt({ title: 'Rename list', label: 'Name', defaultValue: 'Spring', required: true })
    if (name !== null) notifySuccess('Renamed', name)
  }
  // The question comes while the dialog or drawer is still open. The layer closes only after a
  // yes; after a no it stays mounted, and so does what was typed.
  const discard = async () => {
    if (
      await confirm({
        title: 'Discard changes?',
        message: 'What you typed is lost.',
        confirmLabel: 'Discard',
      })
    )
      close()
  }
  // Both layers can use this element because only one of them is mounted at a time.
  const form = (
    <div className="flex flex-col gap-4">
      <Field label="Name" required>
        <Input />
      </Field>
      <Field label="Country">
        <SearchableSelect options={COUNTRIES} value={country} onChange={setCountry} />
      </Field>
    </div>
  )
  // Save has no click handler: as a submit button it counts on the layer to turn it into
  // `onSubmit`, which closes without asking. Discard goes through the question first.
  const footer = (
    <>
      <Button variant="ghost" onClick={discard}>
        Discard
      </Button>
      <Button variant="primary" type="submit">
        Save
      </Button>
    </>
  )
  // The dialog and drawer are mounted only while open. `question` and `prompter` stand outside
  // those conditions, so that a question can appear with or without a layer.
  return (
    <Section title="Layers">
      <Row>
        <Button onClick={() => setOpen('dialog')}>Dialog</Button>
        <Button onClick={() => setOpen('drawer')}>Drawer</Button>
        <Button onClick={remove}>Delete…</Button>
        <Button onClick={rename}>Rename…</Button>
        <Menu
          trigger={<IconButton variant="secondary" label="More actions" icon={<Ellipsis />} />}
          align="start"
        >
          <MenuItem>
            <Copy /> Duplicate <Kbd keys="Ctrl D" className="ml-auto" />
          </MenuItem>
          <MenuCheckItem checked={shown} onCheckedChange={setShown}>
            Show in store
          </MenuCheckItem>
          <MenuHeading>Danger</MenuHeading>
          <MenuSeparator />
          <MenuItem tone="danger" onSelect={remove}>
            <Trash2 /> Delete…
          </MenuItem>
        </Menu>
        <Popover trigger={<Button>Popover</Button>} label="Filters">
          <Field label="At least in stock">
            <Input inputMode="numeric" />
          </Field>
        </Popover>
        <Tooltip content="Counts what lies in all stores together">
          <Button variant="ghost">Tooltip</Button>
        </Tooltip>
      </Row>
      <Row>
        <Button onClick={() => notifySuccess('Product saved')}>Success</Button>
        <Button onClick={() => notifyError('Could not save', 'The server did not answer. Try again.')}>
          Error
        </Button>
        <Button onClick={() => notifyWarning('Almost sold out', '2 left of Green tea, loose.')}>
          Warning
        </Button>
        <Button onClick={() => notifyInfo('Import is running')}>Info</Button>
      </Row>
      <Card>
        <Accordion className="-my-2">
          <AccordionItem defaultOpen>
            <AccordionTrigger aside="7 days">Opening hours</AccordionTrigger>
            <AccordionContent>Monday to Sunday, nine to six.</AccordionContent>
          </AccordionItem>
          <AccordionItem>
            <AccordionTrigger>Delivery</AccordionTrigger>
            <AccordionContent>Within ten kilometres.</AccordionContent>
          </AccordionItem>
        </Accordion>
      </Card>
      {open === 'dialog' && (
        <Dialog
          title="New supplier"
          description="Whom you buy from."
          onClose={close}
          onSubmit={close}
          footer={footer}
          size="sm"
          guarded
        >
          {form}
        </Dialog>
      )}
      {open === 'drawer' && (
        <Drawer title="Edit supplier" onClose={close} onSubmit={close} footer={footer} size="sm">
          {form}
        </Drawer>
      )}
      {question}
      {prompter}
    </Section>
  )
}
