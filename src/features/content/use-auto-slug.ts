import { useState } from 'react'
import { filterSlug, slugify } from '@/foundation/text/slug'

/** A new record's slug follows its title until the slug field is typed into. */
export function useAutoSlug(isNew: boolean, setSlug: (slug: string) => void) {
  const [follows, setFollows] = useState(isNew)
  return {
    follows,
    onTitleChange: (title: string) => follows && setSlug(slugify(title)),
    onSlugChange: (typed: string) => {
      setFollows(false)
      setSlug(filterSlug(typed))
    },
  }
}
