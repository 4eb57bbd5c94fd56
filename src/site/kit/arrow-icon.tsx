/**
 * Draws a right-pointing arrow in the surrounding text colour unless given another, hidden from
 * assistive technology as pure decoration.
 */
export function ArrowIcon({ color = 'currentColor' }: { color?: string }) {
  return (
    <svg aria-hidden="true" className="lp-icon" width="13" height="13" viewBox="0 0 14 14" fill="none">
      <path
        d="M2 7h10M8 3l4 4-4 4"
        stroke={color}
        strokeWidth="1.6"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
  )
}
