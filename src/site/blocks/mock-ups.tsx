/*
 * Small presentational parts, without state or effects, that are combined into sample screens.
 * `Panel` and `WindowBar` frame a screen, `Line`, `Stat` and `Meter` show values in it, and the
 * rest are inline marks. Colours passed as props go into inline styles, so they can be any CSS
 * background, including a variable such as `var(--lp-blue)`.
 */
import clsx from 'clsx'
import type { CSSProperties, ReactNode } from 'react'

// The pieces that the pages' sample screens are drawn with.

interface PanelProps {
  title?: ReactNode
  /**
   * Drawn in the title's row, so it shows only when there is a `title` too.
   */
  aside?: ReactNode
  foot?: ReactNode
  /**
   * Added after the panel's own classes, here and in the other parts that take it; it extends them
   * and doesn't replace them.
   */
  className?: string
  children: ReactNode
}

/**
 * The title row and the foot are left out when empty, and the flex gap spaces whatever children
 * remain.
 */
export function Panel({ title, aside, foot, className, children }: PanelProps) {
  return (
    <div className={clsx('lp-card flex flex-col gap-2.5 p-4 text-sm md:p-5', className)}>
      {title && (
        <div className="mb-1 flex flex-wrap items-center justify-between gap-x-3 gap-y-1">
          <span className="flex items-center gap-2 font-semibold">{title}</span>
          <span className="lp-mono text-(--lp-ink-3) text-xs">{aside}</span>
        </div>
      )}
      {children}
      {foot && (
        <div className="mt-1 border-(--lp-line) border-t pt-3 text-(--lp-ink-3) text-[13px]">{foot}</div>
      )}
    </div>
  )
}

interface LineProps {
  label: ReactNode
  note?: ReactNode
  value?: ReactNode
  icon?: ReactNode
  /**
   * Gives the line a tile of its own. `highlighted` adds a separate class and doesn't turn this
   * one on, so a highlighted tile needs both.
   */
  boxed?: boolean
  highlighted?: boolean
  className?: string
}

/** A label on the left and its value on the right. */
export function Line({ label, note, value, icon, boxed, highlighted, className }: LineProps) {
  return (
    <div
      className={clsx('flex items-center gap-3', boxed && 'lp-tile', highlighted && 'lp-tile--on', className)}
    >
      {icon}
      <div className="min-w-0 flex-1">
        <div className="font-medium">{label}</div>
        {note && <div className="text-(--lp-ink-3) text-[12.5px]">{note}</div>}
      </div>
      {value && (
        <div className="flex flex-wrap items-center justify-end gap-x-2 text-right tabular-nums">{value}</div>
      )}
    </div>
  )
}

/**
 * `className` goes to the figure, not to the tile around it, so a caller can recolour the value
 * alone.
 */
export function Stat({ label, value, className }: { label: ReactNode; value: string; className?: string }) {
  return (
    <div className="lp-tile content-center px-2.5 md:px-3.5">
      <div className="flex flex-wrap items-center gap-x-1.5 text-(--lp-ink-3) text-xs">{label}</div>
      <div className={clsx('lp-figure mt-1 text-base md:text-xl', className)}>{value}</div>
    </div>
  )
}

/**
 * A round mark by default; `square` swaps the full rounding for a slight one at the same size.
 */
export function Dot({ colour, square }: { colour: string; square?: boolean }) {
  return (
    <span
      className={clsx('inline-block size-2 flex-none', square ? 'rounded-xs' : 'rounded-full')}
      style={{ background: colour }}
    />
  )
}

export function LiveDot({ className }: { className?: string }) {
  return <span className={clsx('lp-pill-dot [animation-duration:1.8s]', className)} />
}

export function Dash() {
  return <span className="inline-block h-[1.5px] w-[9px] flex-none bg-(--lp-ink-4) align-middle" />
}

/**
 * Hidden from screen readers, so the name that the letter stands for has to be in the text beside
 * it.
 */
export function LetterMark({ letter, colour = 'var(--lp-blue)' }: { letter: string; colour?: string }) {
  return (
    <span
      aria-hidden="true"
      className="grid size-7 flex-none place-items-center rounded-lg font-semibold text-[13px] text-white"
      style={{ background: colour }}
    >
      {letter}
    </span>
  )
}

interface MeterProps {
  /**
   * Used as a CSS width without clamping, so it should lie between 0 and 100.
   */
  percent: number
  /** In a scene, the fill waits at this width until its entrance. */
  from?: number
  colour?: string
}

export function Meter({ percent, from, colour = 'var(--lp-blue)' }: MeterProps) {
  // Passes both ends of the movement to the stylesheet as custom properties. With `percent` 70 and
  // `from` 20 they are 20% and 70%; without `from` both are 70%, so the fill has nowhere to move.
  // An explicit `from` of 0 is kept, because `??` replaces only null and undefined. The cast is
  // needed because `CSSProperties` doesn't know custom properties.
  const style = {
    '--from': `${from ?? percent}%`,
    '--to': `${percent}%`,
    background: colour,
  } as CSSProperties
  return (
    <div className="h-1.5 overflow-hidden rounded-full bg-(--lp-ink-4)/20">
      <div className="sc-fill h-full rounded-full" style={style} />
    </div>
  )
}

/**
 * The last of the three dots carries the margin that separates them from the children.
 */
export function WindowBar({ children }: { children: ReactNode }) {
  return (
    <div className="lp-frame-bar">
      <span className="lp-frame-dot" />
      <span className="lp-frame-dot" />
      <span className="lp-frame-dot mr-2" />
      {children}
    </div>
  )
}
