import { createApp, h, nextTick, ref } from 'vue'
import { ActionSheet } from 'vant/es/action-sheet'
import 'vant/es/action-sheet/style'

/** Lets the person choose one of these; nothing when they change their mind. */
export const choose = <Name extends string>(...names: Name[]) => chooseFor('', ...names)

/** The same, below the question that it answers. */
export function chooseFor<Name extends string>(question: string, ...names: Name[]) {
  return new Promise<Name | undefined>((resolve) => {
    const root = document.body.appendChild(document.createElement('div'))
    const isOpen = ref(false)
    let chosen: Name | undefined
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
            chosen = name as Name
            isOpen.value = false
          },
          onClosed: () => {
            sheet.unmount()
            root.remove()
            resolve(chosen)
          },
        },
        slots,
      ),
    )
    sheet.mount(root)
    // What the same tap opens lies below.
    nextTick(() => (isOpen.value = true))
  })
}
