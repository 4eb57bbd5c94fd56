/*
 * Lays out button variants, sizes, icon buttons and badges in three wrapping rows. Nearly all of
 * it is fixed markup that does nothing when clicked. The one moving part is the Save button, whose
 * click handler sets the section's only state and lets a timer set it back. One link reuses the
 * button styles on a plain anchor and leads to another section of the same page.
 */
import { Ellipsis, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { Row, Section } from '@/ui/gallery/section'
import { IconButton } from '@/ui/icon-button'

export function ActionsSection() {
  const [busy, setBusy] = useState(false)
  // Nothing is stored. `busy` drives both the button's own busy state and its label, so "Saving…"
  // stands there for 1500 ms before "Save" returns.
  const save = () => {
    setBusy(true)
    setTimeout(() => setBusy(false), 1500)
  }
  return (
    <Section title="Buttons and badges">
      <Row>
        <Button variant="primary" icon={<Plus />}>
          Add product
        </Button>
        <Button>Export</Button>
        <Button variant="ghost">Cancel</Button>
        <Button variant="danger" icon={<Trash2 />}>
          Delete
        </Button>
        <Button variant="primary" disabled>
          Not yet
        </Button>
        <Button variant="primary" busy={busy} onClick={save}>
          {busy ? 'Saving…' : 'Save'}
        </Button>
        <a className={buttonStyles()} href="#lists">
          See the lists
        </a>
        <IconButton label="More actions" icon={<Ellipsis />} />
      </Row>
      <Row>
        <Button size="sm" variant="primary">
          Small
        </Button>
        <Button size="sm">Small</Button>
        <IconButton size="sm" label="Add" icon={<Plus />} variant="secondary" />
        <Button size="lg" variant="primary">
          Charge $42.50
        </Button>
        <Button size="lg">Hold</Button>
      </Row>
      <Row>
        <Badge>Draft</Badge>
        <Badge tone="brand">Owner</Badge>
        <Badge tone="success">Paid</Badge>
        <Badge tone="warning">Low stock</Badge>
        <Badge tone="danger">Overdue</Badge>
        <StatusBadge tone="success">Active</StatusBadge>
        <StatusBadge tone="warning">Waiting</StatusBadge>
        <StatusBadge tone="danger">Failed</StatusBadge>
        <StatusBadge>Archived</StatusBadge>
      </Row>
    </Section>
  )
}
