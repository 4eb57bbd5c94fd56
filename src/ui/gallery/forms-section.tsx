/*
 * Puts the form controls into one product card, most of them wrapped in a field that adds label,
 * hint, error or aside. Controls with a state here are controlled: they get the value and hand
 * changes to its setter, which renders the section again. The plain text inputs for name, e-mail,
 * weight and stock keep their own text instead. Nothing is submitted or kept, so a reload brings
 * the first values back.
 */
import { LayoutGrid, List, Mail } from 'lucide-react'
import { useState } from 'react'
import { Card } from '@/ui/card'
import { Checkbox } from '@/ui/checkbox'
import { DateInput } from '@/ui/date-input'
import { Field } from '@/ui/field'
import { FileDrop } from '@/ui/file-drop'
import { Section } from '@/ui/gallery/section'
import { Input } from '@/ui/input'
import { MoneyInput } from '@/ui/money-input'
import { NumberInput } from '@/ui/number-input'
import { RadioGroup } from '@/ui/radio-group'
import { SearchableSelect } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { ToggleSwitch } from '@/ui/toggle-switch'

/**
 * Only the last option has a group, so the list mixes grouped options with ungrouped ones.
 */
const CATEGORIES = [
  { value: 'tea', label: 'Tea' },
  { value: 'coffee', label: 'Coffee' },
  { value: 'cups', label: 'Cups', group: 'Things' },
]

/**
 * Five names repeat over sixty tags, so from index 5 on the index is added to keep labels apart:
 * index 4 is "Seasonal", index 5 "Organic 5". Every third tag has a description, and "Gift 7" is
 * the one that is disabled.
 */
const TAGS = Array.from({ length: 60 }, (_, index) => ({
  value: `tag-${index}`,
  label: ['Organic', 'Fair trade', 'Gift', 'New', 'Seasonal'][index % 5] + (index < 5 ? '' : ` ${index}`),
  description: index % 3 === 0 ? 'Shown in the online store' : undefined,
  group: index < 5 ? 'Often used' : 'Others',
  disabled: index === 7,
}))

export function FormsSection() {
  // No category has an empty value, so none is chosen at first and the placeholder has its place.
  const [category, setCategory] = useState('')
  // The setter serves both `onChange` and `onCreate`: a created tag becomes the value, while the
  // constant `TAGS` stays as it is.
  const [tag, setTag] = useState('tag-1')
  // These are values, not labels. The first three belong to "Often used", and `tag-9`, labelled
  // "Seasonal 9", to "Others".
  const [tags, setTags] = useState(['tag-0', 'tag-1', 'tag-2', 'tag-9'])
  // Held as text, which keeps the last zero of "12.50"; a number would drop it.
  const [price, setPrice] = useState('12.50')
  // The type argument is needed because the 1 alone would give `number`, without `null`. No
  // quantity is thus kept apart from 0, which `min` allows.
  const [quantity, setQuantity] = useState<number | null>(1)
  const [date, setDate] = useState('2026-03-14')
  // Shared by the checkbox and the toggle switch, so changing either one moves both.
  const [tracked, setTracked] = useState(true)
  // The field's aside counts this text anew on each change, beginning with "0 of 200". `length`
  // counts UTF-16 units, so some characters count as two.
  const [notes, setNotes] = useState('')
  // The union matches the values of the radio options below; a new option has to be added in both
  // places.
  const [tax, setTax] = useState<'included' | 'added'>('included')
  const [view, setView] = useState<'grid' | 'list'>('list')
  // Each choice replaces the list, and the name of its first file takes the place of the hint.
  // With an empty list the hint names the limit, which has to agree with `maxBytes`: 5 * 1024 *
  // 1024 is 5,242,880 bytes.
  const [files, setFiles] = useState<File[]>([])
  return (
    <Section title="Forms">
      <Card title="Product" description="What customers see at the till and online.">
        <div className="grid gap-x-4 gap-y-5 sm:grid-cols-2">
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
          <Field label="Main tag">
            <SearchableSelect options={TAGS} value={tag} onChange={setTag} allowClear onCreate={setTag} />
          </Field>
          <Field label="Price" hint="Taxes included.">
            <MoneyInput value={price} onValueChange={setPrice} digits={2} currency="$" />
          </Field>
          <Field label="Tags">
            <SearchableSelect multiple options={TAGS} values={tags} onValuesChange={setTags} allowClear />
          </Field>
          <Field label="Weight" aside="optional">
            <Input trailing="g" inputMode="numeric" placeholder="0" />
          </Field>
          <Field label="On sale from">
            <DateInput value={date} onValueChange={setDate} />
          </Field>
          <Field label="Quantity">
            <NumberInput value={quantity} onValueChange={setQuantity} min={0} max={99} stepper />
          </Field>
          <Field label="Stock at the other store">
            <Input disabled defaultValue="14" />
          </Field>
          <Field label="Notes" className="sm:col-span-2" aside={`${notes.length} of 200`}>
            <Textarea value={notes} onValueChange={setNotes} placeholder="Only your staff see these" />
          </Field>
          <Field label="Tax" className="sm:col-span-2">
            <RadioGroup
              look="cards"
              value={tax}
              onValueChange={setTax}
              options={[
                { value: 'included', label: 'In the price', hint: 'Customers pay what the label says.' },
                { value: 'added', label: 'On top', hint: 'Taxes are added at the till.' },
              ]}
            />
          </Field>
          <Checkbox
            checked={tracked}
            onCheckedChange={setTracked}
            label="Track stock"
            hint="The till warns when the last one is sold."
          />
          <div className="flex items-center gap-4">
            <ToggleSwitch checked={tracked} onCheckedChange={setTracked} aria-label="Track stock" />
            <RadioGroup
              aria-label="View"
              look="segments"
              iconsOnly
              value={view}
              onValueChange={setView}
              options={[
                { value: 'list', label: 'List', icon: <List /> },
                { value: 'grid', label: 'Grid', icon: <LayoutGrid /> },
              ]}
            />
          </div>
          <FileDrop
            className="sm:col-span-2"
            label="Choose a picture or drop it here"
            hint={files[0]?.name ?? 'JPG or PNG, up to 5 MB'}
            accept="image/*"
            maxBytes={5 * 1024 * 1024}
            onFiles={setFiles}
          />
        </div>
      </Card>
    </Section>
  )
}
