/**
 * Draws a tick at the given size, scaled from a 16-unit box, and hides it from assistive
 * technology, so nearby text must carry the meaning.
 */
export function CheckIcon({ color = '#10B981', size = 14 }: { color?: string; size?: number }) {
  return (
    <svg aria-hidden="true" className="lp-icon" width={size} height={size} viewBox="0 0 16 16" fill="none">
      <path
        d="M3 8.5l3.2 3.2L13 4.8"
        stroke={color}
        strokeWidth="1.7"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
