import { lazyView } from '../shell/lazyParts'

/** Writes formatted text. */
export const RichTextEditor = lazyView(() => import('./RichTextEditor.vue'), {
  height: 'calc(50vh + 45px)',
  isField: true,
})
