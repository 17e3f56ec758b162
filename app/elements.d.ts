export {}

declare module '@vue/runtime-dom' {
  interface HTMLAttributes {
    /** What the guided tour says of the element. */
    'data-tour'?: string
  }
}
