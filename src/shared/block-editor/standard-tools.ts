import Delimiter from '@editorjs/delimiter'
import type { ToolConstructable, ToolSettings } from '@editorjs/editorjs'
import Header from '@editorjs/header'
import InlineCode from '@editorjs/inline-code'
import List from '@editorjs/list'
import Marker from '@editorjs/marker'
import Paragraph from '@editorjs/paragraph'
import Quote from '@editorjs/quote'
import Table from '@editorjs/table'

type Configs = Partial<Record<'header' | 'paragraph' | 'list' | 'quote' | 'table', object>>

/** The tools that every document has, in the order of the add menu. */
export const standardTools = (configs: Configs): Record<string, ToolConstructable | ToolSettings> => ({
  header: { class: Header, inlineToolbar: true, config: configs.header },
  // Two of the tools say that they need settings which the editor always gives them.
  paragraph: { class: Paragraph as ToolConstructable, inlineToolbar: true, config: configs.paragraph },
  list: { class: List, inlineToolbar: true, config: { ...configs.list } },
  quote: { class: Quote, inlineToolbar: true, config: { ...configs.quote } },
  delimiter: Delimiter,
  table: { class: Table as ToolConstructable, inlineToolbar: true, config: { ...configs.table } },
  marker: Marker,
  inlineCode: InlineCode,
})
