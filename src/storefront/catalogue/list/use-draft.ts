import { useState } from 'react'

/** A text that follows a value in the URL. The router updates that too late to control a field with it. */
export function useDraft(value: string) {
  const [draft, setDraft] = useState(value)
  const [followed, setFollowed] = useState(value)
  if (value !== followed) {
    setFollowed(value)
    setDraft(value)
  }
  return [draft, setDraft] as const
}
