// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  assistantStorageKey,
  getAssistantName,
  isAssistantLauncherHidden,
  useAssistantPanel,
} from '@/services/assistant/assistant-panel'
import { render } from '@/ui/testing/render'

// The name is trimmed before the fallback applies, so one made of spaces counts as missing.
test.each([
  [{ assistant_name: ' Nova ' }, 'Nova'],
  [{ assistant_name: '  ' }, 'Zov'],
  [undefined, 'Zov'],
])('branding %j names the assistant %s', (branding, name) => {
  expect(getAssistantName(branding)).toBe(name)
})

// Only letters and digits survive in the key; a prefix with none shares the default key with null.
test.each([
  ['Acme Co', 'acmeco_assistant_hidden'],
  ['?!', 'brellix_assistant_hidden'],
  [null, 'brellix_assistant_hidden'],
])('prefix %s keeps its dismissed button under %s', (prefix, key) => {
  expect(assistantStorageKey(prefix, 'hidden')).toBe(key)
  // Only the exact text 'true' hides the button.
  for (const [stored, hidden] of [
    ['true', true],
    ['TRUE', false],
    ['1', false],
  ] as const) {
    localStorage.setItem(key, stored)
    expect(isAssistantLauncherHidden(prefix)).toBe(hidden)
  }
})

/**
 * Rendered without a provider, so the hook returns its standby: the question passed to open is
 * dropped, and consumePrefill gives null.
 */
function Screen() {
  const panel = useAssistantPanel()
  panel.open('How much did I sell?')
  return <p>{JSON.stringify([panel.isOpen, panel.isLauncherHidden, panel.consumePrefill()])}</p>
}

test('a screen without the assistant can ask for it, and nothing happens', async () => {
  await render(<Screen />)
  expect(document.body.textContent).toBe('[false,true,null]')
})
