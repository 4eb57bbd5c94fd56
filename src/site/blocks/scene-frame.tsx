/*
 * Provides the markup that `playScenes` drives: `SceneFrame` holds the caption, the stage and the
 * dots, and `Scene` is one picture on that stage. `useDemo` gets the `run` function and returns
 * the ref for the frame. The script finds its elements by the `sc-` classes, so renaming one here
 * breaks it there.
 */
import clsx from 'clsx'
import { Children, type ReactNode } from 'react'
import { type DemoClock, useDemo } from '../kit/use-demo'

interface Props {
  /** From `playScenes`. */
  run: (frame: Element, clock: DemoClock) => void
  /** What the animation shows, for those who can't see it. */
  description: string
  bar?: ReactNode
  title: ReactNode
  /**
   * Set on the element around the scenes, while `className` goes to the whole frame.
   */
  stageClassName: string
  className?: string
  children: ReactNode
}

/** A window whose scenes cross-fade. */
export function SceneFrame({ run, description, bar, title, stageClassName, className, children }: Props) {
  const frame = useDemo<HTMLDivElement>(run)
  // As an image the frame is read out as its description alone, not as the changing text inside.
  // The caption starts empty because the script fills it. There is one dot for each direct child,
  // so two scenes wrapped in a fragment would get a single dot.
  return (
    <div ref={frame} role="img" aria-label={description} className={clsx('lp-frame sc-frame', className)}>
      {bar}
      <div className="flex items-center gap-2.5 border-(--lp-line-soft) border-b px-5 py-3 font-semibold">
        {title}
        <span className="sc-phase lp-tag lp-tag--blue ml-auto" />
      </div>
      <div className={clsx('sc-stage', stageClassName)}>{children}</div>
      <div className="flex justify-center gap-1.5 pt-2 pb-4">
        {Children.map(children, () => (
          <span className="sc-dot" />
        ))}
      </div>
    </div>
  )
}

/**
 * `sc-scene` is the class the script collects scenes by, in document order.
 */
export function Scene({
  kicker,
  aside,
  children,
}: {
  kicker: string
  aside?: ReactNode
  children: ReactNode
}) {
  return (
    <div className="sc-scene">
      <div className="flex min-h-6 items-center justify-between gap-2">
        <span className="lp-caption">{kicker}</span>
        {aside}
      </div>
      <div className="flex flex-1 flex-col justify-center gap-2.5">{children}</div>
    </div>
  )
}
