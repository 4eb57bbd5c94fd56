declare module '@editorjs/embed' {
  import type { BlockToolConstructable } from '@editorjs/editorjs'

  const Embed: BlockToolConstructable
  export default Embed
}
