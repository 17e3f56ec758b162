import { computed, ref } from 'vue'

const requests = ref(0)

/** Whether any request has been waiting for its reply for more than 300 ms. */
export const isWaiting = computed(() => requests.value > 0)

export async function showWaitingFor<T>(reply: Promise<T>) {
  let isShown = false
  const timer = setTimeout(() => ((isShown = true), requests.value++), 300)
  try {
    return await reply
  } finally {
    clearTimeout(timer)
    if (isShown) requests.value--
  }
}
