import { type Answers, no, yes } from '../answers'
import { teams } from '../world'

/** What every detection screen looks up: stations, their people, the towers of a line; and where it leaves a signature. */
export const answers: Answers = {
  'GET /olvuXjKpiTask/getOfficeByCompanyId': () =>
    yes(
      Object.values(teams).map(({ id, name }) => ({ id, name })),
      '1',
    ),
  'GET /olvuXjKpiTask/getUserListBydeptId': ({ id }, world) =>
    yes(
      world.people
        .filter(person => person.office.id === id)
        .map(person => ({ id: person.id, empName: person.empName })),
      '1',
    ),
  'GET /olvuDetectionJcky/getTowersByLineId': ({ lineId }, world) => ({
    status: '1',
    t: world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerNo }) => ({ id, towerNo })),
  }),
  // of two circuits on one tower, that of the higher voltage is the main one
  'GET /olvuDetectionJcky/getTTSHMsg'({ towerId }, world) {
    const tower = world.tower(towerId)
    const other = tower && world.tower(tower.ttshIds)
    if (!other) return { t: tower && { ttFlag: 'None' } }
    if (Number(other.voltageGrade) > Number(tower.voltageGrade))
      return { t: { ttFlag: 'Supple', LineName: other.lineName } }
    const { id: supperTowerId, towerNo: supperTowerNo, lineId: supperLineId, lineName: supperLineName } = other
    return { t: { ttFlag: 'Major', supperTowerId, supperTowerNo, supperLineId, supperLineName } }
  },
  'POST /fenraDundian/getSignaImgPath'(_, world, { json }) {
    const picture = /^data:image\/png;base64,(.+)/.exec(json?.base64Str ?? '')?.[1]
    if (!picture || !json.userid) return no('签名图片无效')
    const path = `/upload/sign/${world.newId()}.png`
    world.uploads.set(path, { type: 'image/png', content: Buffer.from(picture, 'base64') })
    return yes(path)
  },
}
