import { type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { keepEnter } from '@/shared/forms/keep-enter'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { type BlockDocument, isBlockDocument } from './block-document'
import type { EditorSetup, OpenEditor } from './open-block-editor'

export interface BlockEditorHandle {
  /** Changes are reported with a delay: await this before saving. */
  report: () => Promise<void>
}

export interface BlockEditorProps {
  /** Read on mount only, like every prop but `onChange`: remount the editor for another document. */
  data?: BlockDocument | null
  onChange?: (document: BlockDocument) => void
  /** Imports the tools, which load on demand. */
  loadSetup: () => Promise<EditorSetup>
  /** What is written in it, for screen readers. */
  label: string
  placeholder: string
  /** The free room under the last block, in pixels, where a click goes on writing. */
  minHeight: number
  readOnly?: boolean
  className?: string
  ref?: Ref<BlockEditorHandle>
}

/** Writes a document of blocks, with the tools that `loadSetup` gives it. */
export function BlockEditor({
  data,
  onChange,
  readOnly = false,
  className,
  ref,
  ...settings
}: BlockEditorProps) {
  const frame = useRef<HTMLDivElement>(null)
  const editor = useRef<OpenEditor | null>(null)
  const [first] = useState({ data: isBlockDocument(data) ? data : { blocks: [] }, readOnly, ...settings })
  const [state, setState] = useState<'loading' | 'ready' | 'failed'>('loading')
  const [attempt, setAttempt] = useState(0)
  const handler = useRef(onChange)
  useEffect(() => {
    handler.current = onChange
  }, [onChange])
  useImperativeHandle(ref, () => ({ report: async () => editor.current?.report() }), [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reopens it.
  useEffect(() => {
    const holder = document.createElement('div')
    frame.current?.append(holder)
    const opening = Promise.all([import('./open-block-editor'), first.loadSetup()]).then(
      ([{ openBlockEditor }, setup]) =>
        openBlockEditor({
          ...first,
          holder,
          setup,
          onChange: (document) => handler.current?.(document),
        }),
    )
    let isGone = false
    opening.then(
      (opened) => {
        if (isGone) return
        editor.current = opened
        setState('ready')
      },
      (error) => {
        console.error('The text editor could not be opened:', error)
        if (!isGone) setState('failed')
      },
    )
    return () => {
      isGone = true
      editor.current = null
      void opening
        .then((opened) => opened.close())
        .catch(() => undefined)
        .finally(() => holder.remove())
    }
  }, [attempt])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it listens to what is typed into the editor's own fields.
    <div
      className="min-w-0 rounded-lg border border-line-strong bg-surface focus-within:border-brand-600"
      // They would send the form around them.
      onKeyDown={keepEnter}
    >
      {state === 'loading' && <Skeleton className="m-3 h-24" />}
      {state === 'failed' && (
        <Notice
          tone="danger"
          className="m-3"
          action={
            <Button
              size="sm"
              onClick={() => {
                setState('loading')
                setAttempt(attempt + 1)
              }}
            >
              Try again
            </Button>
          }
        >
          The text editor could not be loaded.
        </Notice>
      )}
      <div ref={frame} hidden={state !== 'ready'} className={cn('block-editor', className)} />
    </div>
  )
}
