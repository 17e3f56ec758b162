import { lazyView } from '../shell/lazyParts'

/** The editor for formatted text, loaded when it is first shown. */
export const RichTextEditor = lazyView(() => import('./RichTextEditor.vue'), {
  height: 'calc(50vh + 45px)',
  isNeededToSave: true,
})
