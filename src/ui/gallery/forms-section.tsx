import { Mail } from 'lucide-react'
import { useState } from 'react'
import { Card } from '@/ui/card'
import { Checkbox } from '@/ui/checkbox'
import { Field } from '@/ui/field'
import { Section } from '@/ui/gallery/section'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { ToggleSwitch } from '@/ui/toggle-switch'

const CATEGORIES = [
  { value: 'tea', label: 'Tea' },
  { value: 'coffee', label: 'Coffee' },
  { value: 'cups', label: 'Cups', group: 'Things' },
]

export function FormsSection() {
  const [category, setCategory] = useState('')
  const [tracked, setTracked] = useState(true)
  const [notes, setNotes] = useState('')
  return (
    <Section title="Forms">
      <Card title="Product" description="What customers see at the till and online.">
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label="Name" required hint="As it stands on the receipt.">
            <Input defaultValue="Green tea, loose" />
          </Field>
          <Field label="Supplier's e-mail" error="Write an address like name@example.com">
            <Input type="email" leading={<Mail />} defaultValue="tea.example.com" />
          </Field>
          <Field label="Category">
            <Select
              options={CATEGORIES}
              value={category}
              onValueChange={setCategory}
              placeholder="Choose one"
            />
          </Field>
          <Field label="Weight" aside="optional">
            <Input trailing="g" inputMode="numeric" placeholder="0" />
          </Field>
          <Field label="Notes" className="sm:col-span-2" aside={`${notes.length} of 200`}>
            <Textarea value={notes} onValueChange={setNotes} placeholder="Only your staff see these" />
          </Field>
          <Checkbox
            checked={tracked}
            onCheckedChange={setTracked}
            label="Track stock"
            hint="The till warns when the last one is sold."
          />
          <ToggleSwitch checked={tracked} onCheckedChange={setTracked} aria-label="Track stock" />
        </div>
      </Card>
    </Section>
  )
}
