/**
 * For a state that opens with a chart: the library comes along with the page, while the server still counts. Where that
 * fails, `Chart.vue` asks for it again.
 *
 *     areaAnaylze: reportState(withChart(() => import('./areaAnaylze')), 'areaAnaylzeCtrl')
 */
export const withChart = <Load extends () => unknown>(load: Load) =>
  (() => {
    import('./echarts').catch(() => {})
    return load()
  }) as Load
