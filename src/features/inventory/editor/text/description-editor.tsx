import { useCallback, useEffect, useRef, useState } from 'react'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { keepEnter } from '../keep-enter'
import { useBeforeSave } from '../use-before-save'
import { type BlockDocument, isBlockDocument } from './block-document'
import type { BlockEditor } from './block-editor'

export interface DescriptionEditorProps {
  /** Read once: another document wants another editor. */
  data?: BlockDocument
  onChange: (document: BlockDocument) => void
  placeholder?: string
  /** The free room under the last block, in pixels, where a click goes on writing. */
  minHeight?: number
}

/** Writes a text of headings, lists, quotes and tables. */
export function DescriptionEditor({
  data,
  onChange,
  placeholder = 'Describe your product — add headings, lists, and formatting…',
  minHeight = 180,
}: DescriptionEditorProps) {
  const frame = useRef<HTMLDivElement>(null)
  const editor = useRef<BlockEditor | null>(null)
  const [first] = useState({ data: isBlockDocument(data) ? data : { blocks: [] }, placeholder, minHeight })
  const [state, setState] = useState<'loading' | 'ready' | 'failed'>('loading')
  const [attempt, setAttempt] = useState(0)
  const handler = useRef(onChange)
  useEffect(() => {
    handler.current = onChange
  }, [onChange])
  useBeforeSave(useCallback(async () => editor.current?.report(), []))

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt opens it anew.
  useEffect(() => {
    const holder = document.createElement('div')
    frame.current?.append(holder)
    const opening = import('./block-editor').then(({ openBlockEditor }) =>
      openBlockEditor({
        ...first,
        holder,
        label: 'Description',
        onChange: (document) => handler.current(document),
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
      <div ref={frame} hidden={state !== 'ready'} className="block-editor" />
    </div>
  )
}
