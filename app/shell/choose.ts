import { createApp, h, nextTick, ref } from 'vue'
import { ActionSheet } from 'vant/es/action-sheet'
import 'vant/es/action-sheet/style'

/**
 * Shows a sheet with these choices and returns the chosen one, or undefined if the person cancels. Returns within the tap:
 * browsers open file choosers and windows, and copy texts, only while they handle one.
 */
export const choose = <Name extends string>(...names: Name[]) => chooseWithQuestion('', ...names)

/** Like `choose`, with a question above the choices. */
export function chooseWithQuestion<Name extends string>(question: string, ...names: Name[]) {
  return new Promise<Name | undefined>((resolve) => {
    const root = document.body.appendChild(document.createElement('div'))
    const isOpen = ref(false)
    const slots = question ? { description: () => h('div', { class: 'written' }, question) } : {}
    const sheet = createApp(() =>
      h(
        ActionSheet,
        {
          show: isOpen.value,
          actions: names.map((name) => ({ name })),
          cancelText: '取消',
          'aria-label': question || '请选择',
          closeOnPopstate: true,
          'onUpdate:show': (show: boolean) => (isOpen.value = show),
          onSelect: ({ name }: { name: string }) => {
            isOpen.value = false
            resolve(name as Name)
          },
          onClosed: () => {
            sheet.unmount()
            root.remove()
            resolve(undefined)
          },
        },
        slots,
      ),
    )
    sheet.mount(root)
    // Opens a moment later, so that the sheet lies above whatever the same tap has opened.
    nextTick(() => (isOpen.value = true))
  })
}
