/*
 * Picks the line with id `l-ds` out of the world and answers the look-ups of its towers and spans
 * from which a measurement starts. Towers and spans both go through `newLines`, so changing that
 * one filter moves them together. Nothing is stored here: each answer is worked out afresh from
 * the world.
 */
import { type Answers, replacing, yes } from '../answers'
import { spanLines } from '../offline/downloads'
import type { World } from '../world'

/** The second team's line has just been built, and is under acceptance. */
export const newLines = (world: World) => world.lines.filter(line => line.id === 'l-ds')
export const newTowers = (world: World) => newLines(world).flatMap(line => line.towers)
/**
 * Finds nothing for a tower of another line, even when the world knows that tower.
 */
export const newTower = (world: World, id?: string) => newTowers(world).find(tower => tower.id === id)
/** The group that accepts it, and its members. */
export const acceptanceGroup = { panelType: '1', lName: '验收一组', ysStage: '2', members: ['u-yangfan', 'u-wangfang'] }

/** Its spans with spacer rods; the `…TubeValue` are the most that a crimped fitting may measure, in millimetres. */
export const newSpans = (world: World) =>
  spanLines(world)
    .filter(({ lineId }) => newLines(world).some(line => line.id === lineId))
    .flatMap(line => line.timeSpanList)
    .map(({ startTowerModel, endTowerModel, ...span }) => ({
      ...span,
      startTowerType: startTowerModel,
      endTowerType: endTowerModel,
      wireTubeValue: '34.6',
      groundTubeValue: '15.7',
    }))
/**
 * `newSpans` builds new span objects on each call, so a value set on the span found here is gone
 * at the next look-up.
 */
export const spanOf = (world: World, id?: string) => newSpans(world).find(span => span.id === id)

export const answers: Answers = {
  'GET /olvuLineResistance/chooseLineNew': ({ status, voltageGrade }, world) => ({
    t: (status === '3' ? newLines(world) : [])
      .filter(line => !voltageGrade || line.voltageGrade === voltageGrade)
      .map(line => ({ xlid: line.id, lineName: line.name })),
  }),
  'GET /olvuLineResistance/chooseTowerNew': ({ lineId }, world) => ({
    t: newTowers(world)
      .filter(tower => tower.lineId === lineId)
      .map(({ id, towerNo }) => ({ id, towerNo })),
  }),
  'GET /olvuLineResistance/getDsjBytowerId': ({ towerId }, world) =>
    world.tower(towerId) ? { jdDz: '15', jjxs: '1.4' } : '',
  'POST /olvuTowerSlant/getTowerData': ({ id }, world) => ({ t: { bCTower: world.tower(id) } }),
  'GET /olvuTimeSpan/chooseLine': (_, world) => ({
    t: newLines(world).map(({ id, name, voltageGrade }) => ({ lineId: id, lineName: name, voltageGrade })),
  }),
  'GET /olvuTimeSpan/chooseTower': ({ lineId }, world) => ({
    t: newSpans(world)
      .filter(span => span.lineId === lineId)
      .map(({ timeSpanRecordList: _, ...span }) => span),
  }),
  'GET /olvuTimeSpan/getTimeSpanRecord': ({ id }, world) => ({ t: spanOf(world, id)?.timeSpanRecordList ?? [] }),
  // however far they are: whoever tries the demo does not stand at the line
  'GET /sys/chooseTowerByDistance': replacing(({ lineStatus, latitudeBaidu, longitudeBaidu }, world, _, replaced) => {
    // Only status '3' is answered here; for any other the answer is that of the handler being
    // replaced.
    if (lineStatus !== '3') return replaced()
    const away = (tower: { id: string }) => world.metresTo(tower.id, latitudeBaidu, longitudeBaidu)
    // Sorting in place is harmless, as `flatMap` in `newTowers` has made a new array; the line's
    // own towers keep their order. At most six come back, the nearest first.
    return yes(
      newTowers(world)
        .sort((a, b) => away(a) - away(b))
        .slice(0, 6),
    )
  }),
}
