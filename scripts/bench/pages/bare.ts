// What the client's own libraries take for the same work, with the least code: what the client takes beyond that is its
// own. As in the client, each part is loaded when it is opened.
import { createApp } from 'vue'

const frame = () => new Promise(requestAnimationFrame)

async function list() {
  const start = performance.now()
  const { default: BareList } = await import('./BareList.vue')
  const rows = Array.from({ length: 5 }, (_, at) => ({ title: `申请${at}`, right: '今天 09:42', text: '信息：请签名' }))
  createApp(BareList, { title: '待签名列表', rows }).mount('#app')
  await frame()
  return performance.now() - start
}

async function report(rows: { officeName: string; percent: number }[]) {
  const start = performance.now()
  const [{ init }, { default: BareTable }] = await Promise.all([
    import('@/kit/chart/echarts'),
    import('./BareTable.vue'),
  ])
  createApp(BareTable, { rows }).mount('#app')
  const first = rows.slice(0, 50)
  init(document.querySelector<HTMLElement>('#picture')!).setOption({
    xAxis: { type: 'value' },
    yAxis: { type: 'category', data: first.map(row => row.officeName) },
    series: [{ type: 'bar', data: first.map(row => row.percent), label: { show: true } }],
  })
  await frame()
  return performance.now() - start
}

async function track(address: string) {
  const start = performance.now()
  const [{ bareMap }, answer] = await Promise.all([import('./bareMap'), fetch(address).then(got => got.json())])
  const points: { lntGps: string; latGps: string }[] = answer.pointList
  const line = points.map(({ lntGps, latGps }): [number, number] => [Number(lntGps), Number(latGps)])
  const map = bareMap([117.05, 36.65], 14, [line])
  await new Promise(drawn => map.once('rendercomplete', drawn))
  return performance.now() - start
}

/** Lines beside each other, with as many towers. */
async function towers(count: number, zoom: number) {
  const { bareMap } = await import('./bareMap')
  const lines = Array.from({ length: count / 500 }, (_, line) =>
    Array.from({ length: 500 }, (_, at): [number, number] => [
      116.8 + line * 0.025 + Math.sin(at / 30) * 0.008,
      36.2 + at * 0.0018,
    ]),
  )
  bareMap([117.05, 36.66], zoom, lines, lines.flat())
}
Object.assign(window, { list, report, track, towers })
