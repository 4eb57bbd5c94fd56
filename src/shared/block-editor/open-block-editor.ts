import EditorJS, { type EditorConfig } from '@editorjs/editorjs'
import './block-editor.css'
import type { BlockDocument, DocumentBlock } from './block-document'

/** What one kind of document is written with. */
export interface EditorSetup {
  tools: EditorConfig['tools']
  /** The stored blocks, made safe to put into the page. */
  editable: (document: BlockDocument) => DocumentBlock[]
  /** Whether a block belongs in the saved document. */
  keeps: (block: DocumentBlock) => boolean
}

/** What people see of a document: not when it was saved, nor the names of its blocks. */
const contentOf = ({ blocks }: BlockDocument) => JSON.stringify(blocks.map(({ type, data }) => [type, data]))

interface BlockEditorOptions {
  setup: EditorSetup
  readOnly: boolean
  holder: HTMLElement
  data: BlockDocument
  placeholder: string
  minHeight: number
  /** What is written in it, for screen readers. */
  label: string
  onChange: (document: BlockDocument) => void
}

export interface OpenEditor {
  /** Reports pending changes at once. */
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

export async function openBlockEditor(options: BlockEditorOptions): Promise<OpenEditor> {
  const { setup, readOnly, holder, data, placeholder, minHeight, label, onChange } = options
  let reportedText: string | null = null
  // A browser's translation would be saved in place of what was written.
  holder.translate = false
  // The editor would show it in every new paragraph.
  holder.style.setProperty('--placeholder', JSON.stringify(placeholder))

  const read = async (): Promise<BlockDocument> => {
    const savedContent = await editor.save()
    return { ...savedContent, blocks: savedContent.blocks.filter(setup.keeps) }
  }
  const report = async () => {
    // Before it has settled everything looks like a change.
    if (reportedText === null) return
    try {
      const document = await read()
      const content = contentOf(document)
      if (content === reportedText) return
      reportedText = content
      onChange(document)
    } catch (error) {
      // The last reported document stays.
      console.error('Error saving editor data:', error)
    }
  }

  const editor = new EditorJS({
    holder,
    data: { ...data, blocks: setup.editable(data) },
    minHeight,
    readOnly,
    tools: setup.tools,
    onChange: () => void report(),
  })
  await editor.isReady
  if (!readOnly) reportedText = contentOf(await read())
  const names = nameBoxes(holder, label)
  return {
    report,
    close: async () => {
      names.disconnect()
      await report()
      // Its last change event may come after this.
      reportedText = null
      editor.destroy()
    },
  }
}
