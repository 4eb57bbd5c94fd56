// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import { render } from '@/ui/testing/render'
import { CustomFieldEditor } from './custom-field-editor.tsx'

const field = (field_type: 'select' | 'multiselect') =>
  ({ field_type, field_options: ['Wool', 'Linen'] }) as CustomFieldDefinition

test('a choice that the field no longer offers is shown, and gives way to the next edit', async () => {
  await render(<CustomFieldEditor definition={field('select')} value="Silk" onChange={() => {}} />)
  expect(document.querySelector('select')?.value).toBe('Silk')

  const change = vi.fn()
  await render(
    <CustomFieldEditor definition={field('multiselect')} value={['Wool', 'Silk']} onChange={change} />,
  )
  const boxes = [...document.querySelectorAll<HTMLInputElement>('input[type=checkbox]')]
  expect(boxes.map(({ checked }) => checked)).toEqual([true, false, true])
  await act(async () => boxes[1]?.click())
  expect(change).toHaveBeenCalledWith({ valueJson: ['Wool', 'Linen'] })
})
