/**
 * Gives the marker package a type, so that its default export can be registered as an inline tool.
 */
declare module '@editorjs/marker' {
  import type { InlineToolConstructable } from '@editorjs/editorjs'

  const Marker: InlineToolConstructable
  export default Marker
}
