import Delimiter from '@editorjs/delimiter'
import EditorJS, { type ToolConstructable, type ToolSettings } from '@editorjs/editorjs'
import Header from '@editorjs/header'
import InlineCode from '@editorjs/inline-code'
import List from '@editorjs/list'
import Marker from '@editorjs/marker'
import Paragraph from '@editorjs/paragraph'
import Quote from '@editorjs/quote'
import Table from '@editorjs/table'
import './block-editor.css'
import { type BlockDocument, type DocumentBlock, editableBlocks } from './block-document'

// Two of the tools say that they need settings which the editor always gives them.
const TOOLS: Record<string, ToolConstructable | ToolSettings> = {
  header: { class: Header, inlineToolbar: true, config: { levels: [2, 3, 4], defaultLevel: 2 } },
  paragraph: { class: Paragraph as ToolConstructable, inlineToolbar: true, config: { placeholder: '' } },
  list: { class: List, inlineToolbar: true },
  quote: { class: Quote, inlineToolbar: true },
  delimiter: Delimiter,
  table: { class: Table as ToolConstructable, inlineToolbar: true },
  marker: Marker,
  inlineCode: InlineCode,
}

const hasWords = ({ type, data }: DocumentBlock) =>
  type !== 'paragraph' || (typeof data.text === 'string' && data.text.trim() !== '')

/** What people see of a document: not when it was saved, nor the names of its blocks. */
const contentOf = ({ blocks }: BlockDocument) => JSON.stringify(blocks.map(({ type, data }) => [type, data]))

export interface BlockEditorOptions {
  holder: HTMLElement
  data: BlockDocument
  placeholder: string
  minHeight: number
  /** What is written in it, for screen readers. */
  label: string
  onChange: (document: BlockDocument) => void
}

export interface BlockEditor {
  /** Tells of changes that have not been told yet. */
  report: () => Promise<void>
  close: () => Promise<void>
}

/** The editor gives its boxes no role and no name. */
function nameBoxes(holder: HTMLElement, label: string): MutationObserver {
  const name = () => {
    for (const box of holder.querySelectorAll('[contenteditable="true"]:not([role])')) {
      box.setAttribute('role', 'textbox')
      box.setAttribute('aria-multiline', 'true')
      box.setAttribute('aria-label', label)
    }
  }
  name()
  const observer = new MutationObserver(name)
  observer.observe(holder, { childList: true, subtree: true })
  return observer
}

export async function openBlockEditor(options: BlockEditorOptions): Promise<BlockEditor> {
  const { holder, data, placeholder, minHeight, label, onChange } = options
  let told: string | null = null
  // The editor would show it in every new paragraph.
  holder.style.setProperty('--placeholder', JSON.stringify(placeholder))

  const read = async (): Promise<BlockDocument> => {
    const saved = await editor.save()
    return { ...saved, blocks: saved.blocks.filter(hasWords) }
  }
  const report = async () => {
    // Before it has settled everything looks like a change.
    if (told === null) return
    try {
      const document = await read()
      const content = contentOf(document)
      if (content === told) return
      told = content
      onChange(document)
    } catch {
      // The document that was told last stands.
    }
  }

  const editor = new EditorJS({
    holder,
    data: { ...data, blocks: editableBlocks(data) },
    minHeight,
    tools: TOOLS,
    onChange: () => void report(),
  })
  await editor.isReady
  told = contentOf(await read())
  const names = nameBoxes(holder, label)
  return {
    report,
    close: async () => {
      names.disconnect()
      await report()
      editor.destroy()
    },
  }
}
