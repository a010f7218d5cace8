import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { dict, extendWorld, part, type Person, type Tower, type World } from '../world'

/** A photo or a voice note of a record; it may come before the record it belongs to. */
export interface RecordFile {
  id: string
  opid: string
  /** Pictures: "fxsb" as reported, "gzpz" of what followed; "voice1" and "voice2" the same of voice notes. */
  kind: string
  filepath: string
  voiceLength?: string
}
export const recordFiles = part((): RecordFile[] => [
  { id: 'photo-1', opid: 'danger-l-qd-002', kind: 'fxsb', filepath: 'img/photo.jpg' },
  { id: 'photo-2', opid: 'track-1', kind: 'gzpz', filepath: 'img/photo.jpg' },
])
export const filesOf = (world: World, opid: string, kind: string) =>
  recordFiles(world).filter(file => file.opid === opid && file.kind === kind)

/** A reported risk, hazard or defect. */
export interface Danger extends Partial<typeof builder> {
  id: string
  /** "1" hazard, "2" defect, "0" risk. */
  dangerRecordType: string
  recordTower: string
  recordUserId: string
  recordRemarks: string
  recordStartTimeStr: string
  /** "1" the least, "3" the worst. */
  dangerRange: string
  /** Its step in the workflow of the upgraded screens; "ybh" is the end. */
  taskDefinitionKey: string
  /** The grade that the reporter gave it, and where he stood. What else his form sent is kept too. */
  dangerScale?: string
  recordWdBaidu?: string
  recordJdBaidu?: string
}

const known: [type: string, grade: string, text: string][] = [
  ['2', '2', 'A相绝缘子破损1片'],
  ['1', '1', '线下树木距导线不足6米'],
  ['0', '1', '塔基旁堆放砂石'],
  ['2', '1', '塔材螺栓缺失3颗'],
  ['1', '3', '保护区内有吊车施工'],
  ['0', '2', '杆号牌被遮挡'],
]
/** Who works below the crane. */
const builder = { defectType: '1-1', fxdept: '历山建工集团', fxphone: '0531-85550166' }
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv')
/** A defect of the first day that has been reviewed, and waits for its repair. */
const reviewed = 'l-qd-098'
/** All reported records. At the beginning every eighth tower of 220kV泉东线 has one. */
export const dangers = part(world =>
  world.towers
    .filter(tower => tower.lineId === 'l-qd' && tower.orders % 8 === 2)
    .map((tower, index): Danger => {
      const [dangerRecordType, dangerRange, recordRemarks] = known[index % known.length]
      return {
        id: `danger-${tower.id}`,
        dangerRecordType,
        recordTower: tower.id,
        recordUserId: index % 2 ? 'u-liwei' : 'u-zhaolei',
        recordRemarks,
        recordStartTimeStr: `${daysAgo(Math.floor(index / 2))} 07:${50 - index}:00`,
        dangerRange,
        taskDefinitionKey: tower.id === reviewed ? 'sbzrcl_simple' : 'fxsh_simple',
        ...(recordRemarks.includes('吊车') && builder),
      }
    }),
)
export const openDangers = (world: World, towerId: string) =>
  dangers(world).filter(danger => danger.recordTower === towerId && danger.taskDefinitionKey !== 'ybh')

/** The steps of the workflow: what each is called, and the role that decides it. */
export const steps: Record<string, [name: string, role: string]> = {
  fxsh_simple: ['风险审核', 'yjzzr'],
  sbzrcl_simple: ['设备主人处理', 'fxcly'],
  fxbhsh_simple: ['风险闭环审核', 'yjzzr'],
  ybh: ['已闭环', 'ybh'],
}

/** A record as lists and details show it. */
export function shown(world: World, danger: Danger) {
  const tower = world.tower(danger.recordTower) ?? ({} as Partial<Tower>)
  const person = world.person(danger.recordUserId) ?? ({} as Partial<Person>)
  const [name, role] = steps[danger.taskDefinitionKey]
  return {
    ...danger,
    towerName: tower.towerName,
    lineName: tower.lineName,
    towerNo: tower.towerNo,
    empName: person.empName,
    unitName: person.office?.name,
    task: { name, description: role, candidate: role, taskDefinitionKey: danger.taskDefinitionKey },
    fxsbList: filesOf(world, danger.id, 'fxsb'),
    gzpzList: filesOf(world, danger.id, 'gzpz'),
    whAudioRecorderList: filesOf(world, danger.id, 'voice1'),
    whAudioRecordergzList: filesOf(world, danger.id, 'voice2'),
  } satisfies DangerRecord
}

extendWorld(world => {
  Object.assign(world.dictionaries, {
    DANGER_TYPE_DESCRIBE_GRADE: dict('1:一般', '2:严重', '3:危急', '4:其他'),
    danger_Range_Level: dict('1:一级', '2:二级', '3:三级', '4:四级'),
    DEFECTS_LABEL: dict('1:线下树木超高', '2:违章建房', '3:机械施工', '4:堆放物品', '5:漂浮物'),
    RECORD_LABEL: dict('1:绝缘子破损', '2:螺栓缺失', '3:塔材锈蚀', '4:导线断股'),
  })
  world.settings.defect_type_show = { value: '1' }
})
