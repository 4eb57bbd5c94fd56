/*
 * Draws the assistant as a speech bubble with eyes and a smile, inline as SVG. Both variants share
 * the bubble's outline: the coloured one fills it and adds an antenna and a backdrop, the plain
 * one only strokes it in `currentColor`.
 */
import type { ComponentProps } from 'react'

/**
 * Its coordinates belong to the 64 by 64 view box, as do those of the eyes and mouth, so they have
 * to be changed together.
 */
const BUBBLE =
  'M32 10c13.3 0 22 7.6 22 18.5 0 6.3-2.9 11.4-7.7 14.6l1.9 8.4-9.4-5.4c-2.2.4-4.4.6-6.8.6-13.3 0-22-7.4-22-18.2S18.7 10 32 10Z'

export interface AssistantAvatarProps extends ComponentProps<'svg'> {
  /** "mono" takes the colour of its surroundings. */
  variant?: 'mono' | 'color'
}

/** The assistant's face. */
export function AssistantAvatar({ variant = 'mono', ...rest }: AssistantAvatarProps) {
  // `rest` comes first, so a caller can set size and class but can't override the view box or
  // `aria-hidden`.
  return (
    <svg {...rest} viewBox="0 0 64 64" fill="none" aria-hidden="true">
      {variant === 'color' ? (
        <>
          <circle cx="32" cy="32" r="32" fill="#EFF6FF" />
          <path d="M32 11V7" stroke="#3B82F6" strokeWidth="2" />
          <circle cx="32" cy="5.5" r="2.4" fill="#3B82F6" />
          <path d={BUBBLE} fill="#3B82F6" />
          <circle cx="24.5" cy="26" r="3.4" fill="#fff" />
          <circle cx="39.5" cy="26" r="3.4" fill="#fff" />
          <circle cx="25.2" cy="26.6" r="1.5" fill="#1E3A8A" />
          <circle cx="40.2" cy="26.6" r="1.5" fill="#1E3A8A" />
          <path d="M25 34.5c4 4 10 4 14 0" stroke="#fff" strokeWidth="2.6" strokeLinecap="round" />
        </>
      ) : (
        <>
          <path d={BUBBLE} stroke="currentColor" strokeWidth="3.2" strokeLinejoin="round" />
          <circle cx="24.5" cy="26" r="2.1" fill="currentColor" />
          <circle cx="39.5" cy="26" r="2.1" fill="currentColor" />
          <path d="M25 34.5c4 4 10 4 14 0" stroke="currentColor" strokeWidth="3" strokeLinecap="round" />
        </>
      )}
    </svg>
  )
}
