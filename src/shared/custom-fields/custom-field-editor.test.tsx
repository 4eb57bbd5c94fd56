// @vitest-environment happy-dom
import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import { render, type } from '@/ui/testing/render'
import { CustomFieldEditor } from './custom-field-editor.tsx'

/**
 * Holds just the two properties that these tests rely on; the cast stands in for the rest.
 */
const field = (field_type: CustomFieldDefinition['field_type']) =>
  ({ field_type, field_options: ['Wool', 'Linen'] }) as CustomFieldDefinition

test('a choice that the field no longer offers is shown, and gives way to the next edit', async () => {
  // A select without a matching option would not report Silk, so this shows that the option was
  // added.
  await render(<CustomFieldEditor definition={field('select')} value="Silk" onChange={() => {}} />)
  expect(document.querySelector('select')?.value).toBe('Silk')

  const change = vi.fn()
  await render(
    <CustomFieldEditor definition={field('multiselect')} value={['Wool', 'Silk']} onChange={change} />,
  )
  const boxes = [...document.querySelectorAll<HTMLInputElement>('input[type=checkbox]')]
  // The offered choices come first, Wool and Linen, then the stored Silk.
  expect(boxes.map(({ checked }) => checked)).toEqual([true, false, true])
  // Ticking Linen builds on the offered choices alone, so Silk drops out of the result.
  await act(async () => boxes[1]?.click())
  expect(change).toHaveBeenCalledWith({ valueJson: ['Wool', 'Linen'] })
})

/**
 * Shared by the rows of the table below, which is why they look at the last call.
 */
const change = vi.fn()
/**
 * Keeps the value as a form would, with a cleared one coming back as an empty text.
 */
function Sphere({ stored }: { stored: string }) {
  const [value, setValue] = useState(stored)
  return (
    <CustomFieldEditor
      definition={field('number')}
      value={value}
      onChange={(edit) => {
        change(edit.value)
        setValue(edit.value ?? '')
      }}
    />
  )
}
const leave = (input: HTMLInputElement | null) =>
  act(async () => {
    // An element without focus fires no blur event, so it is focused first.
    input?.focus()
    input?.blur()
  })

test.each([
  ['-2.50', '-2.50'],
  ['+1.25', '1.25'],
  ['-2,25', '-2.25'],
  ['−0.75', '-0.75'],
  ['8944501234567890123', '8944501234567890123'],
  ['', null],
  // Neither is a number: they are kept for the person to mend, and hold the form up.
  ['-1.75/-0.50', '-1.75/-0.50', true],
  ['-1.75 90', '-1.75 90', true],
])('the number "%s" is saved as %s', async (typed, saved, isUnread = false) => {
  // Starting from -3 makes the empty row a real change, from a number to null.
  await render(<Sphere stored="-3" />)
  const input = document.querySelector('input')
  input?.focus()
  await type(typed)
  expect(change).toHaveBeenLastCalledWith(saved)
  await leave(input)
  // Leaving the input replaces what was typed with what was saved, and marks it only if it can't
  // be read.
  expect([input?.value, input?.matches('[data-unread][aria-invalid=true]')]).toEqual([saved ?? '', isUnread])
})

test('a stored text that is no number is shown, and holds up no form', async () => {
  await render(<Sphere stored="-1.75/-0.50" />)
  const input = document.querySelector('input')
  // Nothing was typed, so there is no draft to match and the blur changes nothing.
  await leave(input)
  expect([input?.value, input?.matches('[data-unread]')]).toEqual(['-1.75/-0.50', false])
})
