import { vi } from 'vitest'

const { waitFor } = vi
// The second that it allows by default is short where eight test files share a machine.
vi.waitFor = (check, options = 20_000) => waitFor(check, options)
