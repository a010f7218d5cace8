import { type Answers, no, page, yes } from '../answers'
import { dict, extendWorld, part, type World } from '../world'

extendWorld(({ dictionaries }) => {
  Object.assign(dictionaries, {
    JCGL_KYW_STATUS: dict('1:正常', '2:待处理'),
    jc_across_type: dict('1:跨高速铁路', '2:跨高速公路', '3:跨重要输电通道'),
    jc_across_nz_type: dict('1:独立耐张段', '2:非独立耐张段'),
    jc_across_status: dict('1:已改造', '0:未改造'),
  })
})

/** What the lines of the office cross: one place every 40 towers, each measured twice. */
export const crossings = part(world =>
  world.towers
    .filter(tower => tower.orders % 40 === 20)
    .map((tower, index) => ({
      id: `jk-${tower.id}`,
      voltageGrade: tower.voltageGrade,
      lineId: tower.lineId,
      lineName: tower.lineName,
      towerId: tower.id,
      towerNo: tower.towerNo,
      deptId: world.lines.find(line => line.id === tower.lineId)!.officeId,
      kywTypeName: index % 2 ? '公路' : '电力线路',
      kywLevelName: index % 2 ? '高速公路' : '35kV',
      kywName: index % 2 ? '青银高速' : `35kV山前${index + 1}线`,
      kywMethodName: '上跨',
      jckyStatus: index % 3 ? '1' : '2',
      jckyStatusName: index % 3 ? '正常' : '待处理',
      isSameTower: '0',
      createDate: '2026-03-12 09:24:00',
    })),
)
export const records = part(world =>
  crossings(world).flatMap(({ id, deptId }, index) =>
    ['2026-04-02', '2026-10-16'].map((surveydate, at) => ({
      id: `${id}-${at}`,
      jckyid: id,
      deptId,
      surveydate,
      ddjl: '19.6',
      bkywgd: '11.2',
      jkjj: index % 5 === 0 && at ? '4.1' : '8.4',
      ifhg: index % 5 === 0 && at ? '0' : '1',
      ifhgName: index % 5 === 0 && at ? '不合格' : '合格',
      surveyuserName: '李伟',
      deviceName: '激光测距仪',
    })),
  ),
)
/** True when a row has every value that was asked for; empty ones do not count. */
const fits = (row: Record<string, any>, asked: Record<string, string>, ...keys: string[]) =>
  keys.every(key => !asked[key] || String(row[key]) === asked[key])
const within = (day: string, { qstartTime, qendTime }: Record<string, string>) =>
  (!qstartTime || day >= qstartTime) && (!qendTime || day <= qendTime)
const lineTowers = (world: World, id: string) => world.towers.filter(tower => tower.lineId === id)

export const crossing: Answers = {
  'GET /olvuDetectionJcky/getAllLine': ({ voltageGrade, lineName = '' }, world) => ({
    lineList: world.lines
      .filter(line => (!voltageGrade || line.voltageGrade === voltageGrade) && line.name.includes(decodeURI(lineName)))
      .map(({ id, name }) => ({ id, lineName: name })),
  }),
  'GET /olvuDetectionJcky/getAllTower': ({ lineId }, world) => yes(lineTowers(world, lineId)),
  'POST /olvuDetectionJcky/list': (asked, world) => {
    const found = crossings(world).filter(
      row =>
        // whoever asks for a line sees it whole, whichever team looks after it
        fits(row, asked, 'lineId', 'towerId', 'voltageGrade', 'jckyStatus', 'isSameTower') &&
        (asked.lineId || fits(row, asked, 'deptId')) &&
        within(row.createDate.slice(0, 10), asked),
    )
    return page(found, asked.pageNo, asked.pageSize)
  },
  'POST /olvuDetectionJcky/listRecode': (asked, world, { user }) => {
    const found = records(world).filter(row => fits(row, asked, 'jckyid', 'ifhg') && within(row.surveydate, asked))
    return { ...page(found, asked.pageNo, asked.pageSize), flag: user!.roleEname === 'yjzzr' ? 'deleteTrue' : '' }
  },
  'POST /olvuDetectionJcky/deleteRecode': ({ id }, world) => {
    const at = records(world).findIndex(row => row.id === id)
    if (at < 0) return no('记录不存在')
    records(world).splice(at, 1)
    return yes(undefined, '1')
  },
  'POST /detect/findAcrossesPage': (asked, world) => {
    const name = decodeURI(asked.acrossName ?? '')
    const found = crossings(world)
      .filter(row => row.kywTypeName === '公路')
      .map(row => ({
        ...row,
        acrossName: row.kywName,
        acrossType: '2',
        acrossTypeName: '跨高速公路',
        nzType: '1',
        status: '1',
        conclusionName: '已改造',
        kyXTowerNo: row.towerNo,
        kyDTowerNo: String(Number(row.towerNo) + 1).padStart(3, '0'),
        bkyUnit: '岱东高速公路集团',
        bkyUserName: '马经理',
        bkyPhone: '13805319988',
      }))
    return page(
      found.filter(
        row => fits(row, asked, 'lineId', 'acrossType', 'nzType', 'status') && row.acrossName.includes(name),
      ),
      asked.pageNo,
      asked.pageSize,
    )
  },
}
