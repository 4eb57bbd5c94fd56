/*
 * Supplies the colours, font, label and inline styles for sign-in inputs that are built by hand.
 * `authInputStyle` gives the resting look, and `authInputFocusHandlers` then changes border and
 * shadow directly on the element, without a render. Both have to agree on the border of an invalid
 * input.
 */
import type { CSSProperties, FocusEvent, ReactNode } from 'react'

// For a console's card that renders boxes of its own; elsewhere `Field` and `Input` do all of this.

/** The colours of the sign-in cards. An agency's host brings its own accent. */
export const AUTH_PALETTE = {
  canvas: 'var(--mv-canvas)',
  surface: 'var(--mv-surface)',
  ink: 'var(--mv-ink)',
  inkSoft: 'var(--mv-ink-soft)',
  inkFaint: 'var(--mv-ink-faint)',
  line: 'var(--mv-line)',
  lineSoft: 'var(--mv-line-soft)',
  accent: 'rgb(var(--brand-600))',
  accentSoft: 'var(--mv-info-surface)',
  danger: 'var(--mv-danger)',
  dangerSurface: 'var(--mv-danger-surface)',
  dangerLine: 'var(--mv-danger-line)',
  success: 'var(--mv-success)',
} as const

export const AUTH_FONT_STACK =
  "'Geist Variable', 'Geist', -apple-system, BlinkMacSystemFont, 'Segoe UI', sans-serif"

export function AuthFieldLabel({ children, htmlFor }: { children: ReactNode; htmlFor: string }) {
  return (
    <label htmlFor={htmlFor} className="mb-[7px] block font-medium text-[13.5px] text-ink">
      {children}
    </label>
  )
}

export interface AuthInputLook {
  invalid?: boolean
  /** Room for what stands over the box at either end. */
  hasLeftIcon?: boolean
  hasRightIcon?: boolean
}

/**
 * Padding runs top, right, bottom, left. With only a left icon it is `11px 13px 11px 40px`; with
 * only a right icon, `11px 42px 11px 13px`. The outline is removed, so the focus handlers must go
 * with this style or keyboard focus stays invisible.
 */
export function authInputStyle({ invalid, hasLeftIcon, hasRightIcon }: AuthInputLook = {}): CSSProperties {
  return {
    width: '100%',
    padding: `11px ${hasRightIcon ? 42 : 13}px 11px ${hasLeftIcon ? 40 : 13}px`,
    border: `1px solid ${invalid ? AUTH_PALETTE.dangerLine : AUTH_PALETTE.line}`,
    borderRadius: 11,
    background: AUTH_PALETTE.surface,
    color: AUTH_PALETTE.ink,
    fontFamily: 'inherit',
    fontSize: 14.5,
    outline: 'none',
    transition: 'border-color 0.15s, box-shadow 0.15s',
  }
}

export const authInputFocusHandlers = {
  onFocus({ currentTarget: { style } }: FocusEvent<HTMLInputElement>) {
    style.borderColor = 'rgb(var(--brand-600) / 0.55)'
    style.boxShadow = '0 0 0 3px rgb(var(--brand-600) / 0.12)'
  },
  onBlur({ currentTarget }: FocusEvent<HTMLInputElement>) {
    // Read from the element at the moment of blur, so the input must set `aria-invalid` along with
    // `invalid`, or leaving it would bring back the normal border.
    const invalid = currentTarget.getAttribute('aria-invalid') === 'true'
    currentTarget.style.borderColor = invalid ? AUTH_PALETTE.dangerLine : AUTH_PALETTE.line
    currentTarget.style.boxShadow = ''
  },
}
