// @vitest-environment happy-dom
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { render, type } from '@/ui/testing/render'

function Search() {
  const [text, setText] = useState('')
  return <Input value={text} onValueChange={setText} trailing={text !== '' && <span>Searching</span>} />
}

test('a box that gains a spinner while somebody types keeps the focus', async () => {
  await render(<Search />)
  const input = document.querySelector('input')
  input?.focus()
  await type('Kil')
  expect(document.body.textContent).toContain('Searching')
  expect(document.activeElement).toBe(input)
})

test('a key opens a list whose choice is saved at once, and picks nothing unseen', async () => {
  const showPicker = vi.fn()
  const choice = { value: 'buyer', options: [{ value: 'buyer', label: 'Buyer' }], onValueChange: () => {} }
  await render(
    <>
      <Select {...choice} savesAtOnce />
      <Select {...choice} />
    </>,
  )
  const picks = [...document.querySelectorAll('select')].map((select) => {
    select.showPicker = showPicker
    return ['ArrowDown', 'a', 'Tab'].map((key) =>
      select.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })),
    )
  })
  expect(picks).toEqual([
    [false, false, true],
    [true, true, true],
  ])
  expect(showPicker).toHaveBeenCalledTimes(2)
})
