import { useCallback, useRef } from 'react'

/** One hidden file input for any number of buttons; `choose` says what the file will be for. */
export function useFileChooser<Target>(accept: string, onFile: (file: File, target: Target) => void) {
  const input = useRef<HTMLInputElement>(null)
  const target = useRef<{ value: Target } | null>(null)
  const choose = useCallback((value: Target) => {
    target.current = { value }
    input.current?.click()
  }, [])
  const chooser = (
    <input
      ref={input}
      type="file"
      hidden
      accept={accept}
      onChange={({ currentTarget }) => {
        const file = currentTarget.files?.[0]
        const chosen = target.current
        target.current = null
        // The same file can be chosen again.
        currentTarget.value = ''
        if (file && chosen) onFile(file, chosen.value)
      }}
    />
  )
  return { choose, chooser }
}
