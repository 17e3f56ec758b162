import { defineComponent, h, onUnmounted, shallowReactive, type Component } from 'vue'
import LoadState from '../components/LoadState.vue'
import { HandledError } from './handledError'
import { toast, whileBusy } from './busy'
import { confirm } from './dialogs'
import { beforeSave, cancelSave, useFrame } from './page'
import { prepareReload, unsavedAnywhere } from './stack'
import type { Retryable } from './stackedPage'

/**
 * Wraps code that isn't loaded until it is needed. `retry` loads it, also the first time, and `value` then holds it.
 * `LoadState` can show that it is loading or has failed.
 */
export function lazyPart<Part>(load: () => Promise<Part>) {
  let coming: Promise<void> | undefined
  const part = shallowReactive({
    value: undefined as Part | undefined,
    get isReady(): boolean {
      return this.value !== undefined
    },
    hasFailed: false,
    retry: () => (coming ??= fetchPart().finally(() => (coming = undefined))),
  })

  async function fetchPart() {
    part.hasFailed = false
    try {
      part.value ??= await load()
    } catch {
      part.hasFailed = true
      reloadIfOutdated()
    }
  }
  return part
}

interface LazyViewSettings {
  /** Space reserved for the view, so that nothing below jumps when it appears. */
  height: string
  /** Set for views that people type into, such as an editor: the form can't be saved until they have loaded. */
  isNeededToSave?: boolean
}

/**
 * A large view that few pages need, such as an editor, a chart or a map. It is loaded when it is first shown.
 *
 *     const PieChart = lazyView(() => import('@/app/components/PieChart.vue'), { height: '220px' })
 */
export function lazyView<View extends Component>(
  load: () => Promise<{ default: View }>,
  { height, isNeededToSave }: LazyViewSettings,
) {
  const part = lazyPart(load)
  const view = defineComponent({
    inheritAttrs: false,
    setup(_, { attrs, slots }) {
      const { retryables } = useFrame().page
      // An entry for this view alone: Vue removes a chart only after it has created the one that replaces it.
      const entry: Retryable = {
        get hasFailed() {
          return part.hasFailed
        },
        retry: part.retry,
      }
      retryables.add(entry)
      onUnmounted(() => retryables.delete(entry))
      if (!part.isReady) part.retry()
      if (isNeededToSave) {
        beforeSave(() => {
          if (part.isReady) return
          toast('页面还没有加载完整，暂时不能保存')
          cancelSave()
        })
      }
      return () =>
        part.value
          ? h(part.value.default, attrs, slots)
          : h('div', { style: { height, overflow: 'hidden', background: '#fff' } }, h(LoadState, { of: part }))
    },
  })
  return view as unknown as View
}

/** Loads code that a tap needs, such as the scanner. If that fails, tells the person and throws. */
export async function loadOnDemand<Part>(load: () => Promise<Part>) {
  try {
    const coming = load()
    // Code that was loaded before arrives at once: show "加载中..." only after 50 ms.
    const isSlow = await Promise.race([
      coming.then(() => false),
      new Promise<true>((later) => setTimeout(later, 50, true)),
    ])
    return await (isSlow ? whileBusy('加载中...', () => coming) : coming)
  } catch {
    toast('加载失败，请重试')
    reloadIfOutdated()
    throw new HandledError('network')
  }
}

let isAsking = false

/**
 * Reloads the app if the server has a newer version: the scripts of this one can't be loaded any more. Asks first if
 * unsaved input would be lost.
 */
async function reloadIfOutdated() {
  const ownScript = document.querySelector('script[src]')!.getAttribute('src')!
  const reply = await fetch('/').catch(() => undefined)
  if (!reply?.ok || (await reply.text()).includes(ownScript) || isAsking) return
  const unsaved = unsavedAnywhere()
  if (unsaved) {
    isAsking = true
    const reloads = await confirm(`应用已更新，重新加载后才能继续使用。${unsaved}，确定要重新加载吗?`, '重新加载', {
      cancelButtonText: '继续填写',
    }).finally(() => (isAsking = false))
    if (!reloads) return
    prepareReload()
  }
  window.location.reload()
}
