import { defineAsyncComponent, h } from 'vue'

/** Writes formatted text. It comes after the page, which keeps its place free: nothing below it jumps. */
export const RichTextEditor = defineAsyncComponent({
  loader: () => import('./RichTextEditor.vue'),
  loadingComponent: () => h('div', { style: { height: 'calc(50vh + 45px)', background: '#fff' } }),
  delay: 0,
})
