// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { CustomFieldDefinition } from '@/services/custom-fields'
import { render } from '@/ui/testing/render'
import { CustomFieldEditor } from './custom-field-editor.tsx'

test('a choice that the field no longer has is left out when another is ticked', async () => {
  const definition = { field_type: 'multiselect', field_options: ['Silk', 'Wool'] } as CustomFieldDefinition
  const onChange = vi.fn()
  await render(<CustomFieldEditor definition={definition} value={['Felt', 'Silk']} onChange={onChange} />)
  await act(async () => document.querySelectorAll('input')[1]?.click())
  expect(onChange).toHaveBeenCalledWith({ valueJson: ['Silk', 'Wool'] })
})
