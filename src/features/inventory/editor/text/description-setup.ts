/*
 * Sets up the shared block editor for descriptions: the tools it offers, the conversion of blocks
 * for editing and the test for blocks with content.
 */
import { editableBlocks } from '@/shared/block-editor/block-document'
import type { EditorSetup } from '@/shared/block-editor/open-block-editor'
import { standardTools } from '@/shared/block-editor/standard-tools'

export const DESCRIPTION_SETUP: EditorSetup = {
  tools: standardTools({ header: { levels: [2, 3, 4], defaultLevel: 2 }, paragraph: { placeholder: '' } }),
  editable: editableBlocks,
  // False for a paragraph whose text is missing or blank. Other types pass untested, as a
  // delimiter has no text.
  keeps: ({ type, data }) =>
    type !== 'paragraph' || (typeof data.text === 'string' && data.text.trim() !== ''),
}
