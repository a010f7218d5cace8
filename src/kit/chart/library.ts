/** For a screen whose answer will be a chart: the library comes while the server counts. A failure is the chart's to meet. */
export const expectChart = () => void import('./echarts').catch(() => {})
