/*
 * Shows a single sale in two cards: one switches between a list of facts and a QR code, the other
 * holds a small table of its lines. The switch sets the section's only state, and that state picks
 * what is rendered beside it. The icon is imported under another name because the control is
 * called `QrCode` too.
 */
import { List, QrCode as QrIcon } from 'lucide-react'
import { useState } from 'react'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { Section } from '@/ui/gallery/section'
import { QrCode } from '@/ui/qr-code'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { ViewSwitch } from '@/ui/view-switch'

const FACTS = [
  { label: 'Customer', value: 'Mary Wanyama' },
  { label: 'Paid with', value: 'Cash' },
]
/**
 * The names serve as React keys of the table rows, so no two lines may share one.
 */
const LINES = [
  { name: 'Green tea, loose', sum: '$25.00' },
  { name: 'Stoneware cup', sum: '$17.50' },
]
/**
 * Only 'facts' is tested for below; any other value shows the code, so a third view needs a branch
 * of its own.
 */
const VIEWS = [
  { value: 'facts', label: 'Facts', icon: <List /> },
  { value: 'code', label: 'Code', icon: <QrIcon /> },
]

export function RecordSection() {
  // Must start with one of the values in `VIEWS`.
  const [view, setView] = useState('facts')
  return (
    <Section title="One record">
      <div className="grid gap-4 lg:grid-cols-2">
        <Card>
          <div className="flex items-start justify-between gap-4">
            {view === 'facts' ? (
              <DetailList items={FACTS} />
            ) : (
              <QrCode text="Sale 1042" label="Code of the sale" size={96} />
            )}
            <ViewSwitch label="View of the sale" views={VIEWS} value={view} onValueChange={setView} />
          </div>
        </Card>
        <Card>
          <Table>
            <thead>
              <tr>
                <TableHeading>Item</TableHeading>
                <TableHeading numeric>Sum</TableHeading>
              </tr>
            </thead>
            <tbody>
              {LINES.map(({ name, sum }) => (
                <tr key={name}>
                  <TableCell>{name}</TableCell>
                  <TableCell numeric>{sum}</TableCell>
                </tr>
              ))}
            </tbody>
          </Table>
        </Card>
      </div>
    </Section>
  )
}
