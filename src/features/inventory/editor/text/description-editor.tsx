/*
 * Wraps the shared block editor with the label, default hint and height of a product description,
 * and hands its `report` to the enclosing form to run before a submit.
 */
import { useCallback, useRef } from 'react'
import {
  BlockEditor,
  type BlockEditorHandle,
  type BlockEditorProps,
} from '@/shared/block-editor/block-editor'
import { useBeforeSave } from '../use-before-save'

export type DescriptionEditorProps = Partial<
  Pick<BlockEditorProps, 'data' | 'onChange' | 'placeholder' | 'minHeight'>
>

const loadSetup = async () => (await import('./description-setup')).DESCRIPTION_SETUP

/** A rich-text editor for headings, lists, quotes and tables. */
export function DescriptionEditor({
  placeholder = 'Describe your product — add headings, lists, and formatting…',
  minHeight = 180,
  ...document
}: DescriptionEditorProps) {
  const editor = useRef<BlockEditorHandle>(null)
  // The ref is read only when the form runs this, so an editor without a handle yet is passed
  // over.
  useBeforeSave(useCallback(async () => editor.current?.report(), []))
  return (
    <BlockEditor
      {...document}
      ref={editor}
      loadSetup={loadSetup}
      label="Description"
      placeholder={placeholder}
      minHeight={minHeight}
    />
  )
}
