import { lateView } from '../shell/lateParts'

/** Writes formatted text. */
export const RichTextEditor = lateView(() => import('./RichTextEditor.vue'), {
  height: 'calc(50vh + 45px)',
  isField: true,
})
