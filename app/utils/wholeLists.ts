import { ref } from 'vue'

const isPrinting = ref(false)
const endPrinting = () => (isPrinting.value = false)
window.addEventListener('beforeprint', () => (isPrinting.value = true))
window.addEventListener('afterprint', endPrinting)
// The event "afterprint" never comes in some browsers, but a tap shows that printing has ended.
window.addEventListener('click', endPrinting)

/**
 * Tells whether a list of this length is rendered as a whole, and not only near the screen: at a computer, people copy
 * lists and search them with Ctrl+F. Phones would freeze while they render hundreds of rows. Paper gets all rows.
 */
export const isRenderedWhole = (rowCount: number) =>
  rowCount > 0 && (isPrinting.value || (rowCount <= 300 && matchMedia('(pointer: fine)').matches))
