import { init, use, type ECharts, type EChartsCoreOption } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'
import { onMounted, onUnmounted, watch, type Ref } from 'vue'

use([SVGRenderer])

/**
 * Draws a chart into an element, and again when the options change. The caller must register the chart's type and
 * components with ECharts' `use`.
 */
export function useChart(element: Readonly<Ref<HTMLElement | null>>, options: Readonly<Ref<EChartsCoreOption>>) {
  let chart: ECharts | undefined
  const draw = () => chart?.setOption(options.value)

  // In a closed section, the chart has no width. When the section opens, the chart must adapt.
  const resized = new ResizeObserver(() => chart?.resize())
  onMounted(() => {
    chart = init(element.value, undefined, { renderer: 'svg' })
    resized.observe(element.value!)
    draw()
  })
  watch(options, draw)
  onUnmounted(() => {
    resized.disconnect()
    chart?.dispose()
  })
}
