import { BarChart, LineChart, PieChart } from 'echarts/charts'
import {
  GridComponent,
  LegendComponent,
  MarkLineComponent,
  PolarComponent,
  TitleComponent,
  ToolboxComponent,
  TooltipComponent,
} from 'echarts/components'
import { type EChartsCoreOption, type EChartsType, init, use } from 'echarts/core'
import { LabelLayout, LegacyGridContainLabel } from 'echarts/features'
import { CanvasRenderer } from 'echarts/renderers'
import { showToastTop } from '@/core/feedback'
import { files } from '@/plugins/files'
import type { Tools } from './charts'

use([
  BarChart,
  LineChart,
  PieChart,
  GridComponent,
  LegendComponent,
  MarkLineComponent,
  PolarComponent,
  TitleComponent,
  ToolboxComponent,
  TooltipComponent,
  LabelLayout,
  LegacyGridContainLabel,
  CanvasRenderer,
])
export { init }

/** The library's own way to save a picture is a download, which a shell does not have. */
async function savePicture(chart: EChartsType) {
  const picture = await fetch(
    chart.getDataURL({ pixelRatio: 2, backgroundColor: '#fff', excludeComponents: ['toolbox'] }),
  )
  await files.publish(`DCIM/chart-${Date.now()}.png`, await picture.blob())
  showToastTop('图片已保存')
}
export function withTools(option: EChartsCoreOption, chart: EChartsType, tools: Tools): EChartsCoreOption {
  const all = {
    dataView: { title: '数据视图', lang: ['数据视图', '关闭', '刷新'] },
    magicType: { type: ['line', 'bar'], title: { line: '折线图', bar: '柱状图' } },
    restore: { title: '还原' },
    mySave: {
      title: '保存图片',
      icon: 'path://M4 40v16h50V40M29 4v38M14 27l15 15 15-15',
      onclick: () => savePicture(chart),
    },
  }
  const feature = typeof tools === 'boolean' ? all : Object.fromEntries(tools.map(name => [name, all[name]]))
  return {
    ...option,
    toolbox: { ...(option.toolbox as object), right: 4, padding: 0, itemSize: 26, itemGap: 22, feature },
  }
}
