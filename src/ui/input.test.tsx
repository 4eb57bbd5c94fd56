// @vitest-environment happy-dom
import { useState } from 'react'
import { expect, test } from 'vitest'
import { Input } from '@/ui/input'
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
