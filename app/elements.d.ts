export {}

declare module '@vue/runtime-dom' {
  interface HTMLAttributes {
    /** Text that the guided tour shows about the element. */
    'data-tour'?: string
  }
}
