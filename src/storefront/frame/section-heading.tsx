/*
 * Heads a section of a page: the title stands in its `h2`, and the eyebrow, description and link
 * appear only when given, an empty text counting as not given. The link sits at the right and
 * wraps beneath the text where the row is too narrow.
 */
import { ArrowRight } from 'lucide-react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { EYEBROW, SECTION_TITLE, TEXT_LINK } from './shop-styles'

interface SectionHeadingProps {
  title: string
  eyebrow?: string
  description?: string
  link?: { label: string; to: string }
}

export function SectionHeading({ title, eyebrow, description, link }: SectionHeadingProps) {
  return (
    <div className="mb-6 flex flex-wrap items-end justify-between gap-x-4">
      <div>
        {eyebrow && <p className={cn(EYEBROW, 'mb-2')}>{eyebrow}</p>}
        <h2 className={SECTION_TITLE}>{title}</h2>
        {description && <p className="mt-2 max-w-xl text-ink-soft">{description}</p>}
      </div>
      {link && (
        <Link to={link.to} className={cn(TEXT_LINK, 'pointer-coarse:-mb-2')}>
          {link.label} <ArrowRight aria-hidden="true" />
        </Link>
      )}
    </div>
  )
}
