import type { Check } from '@/kit/form'
import { type PaperStep, stepsAt } from '@/kit/paper/paperSteps'
import { isSecurityLine, mount, removal, type Wire } from './requests'

/** The mount and the removal: the words and the members of each, by the `mountStatus` at which it is filled. */
export const blocks = {
  [mount]: {
    verb: '安装',
    person: 'installPerson',
    content: 'installContent',
    reported: 'azDate',
    photo: 'picPath',
    sign: 'azSign',
    time: 'insrallDate',
    cycle: 'mountTime',
    opType: 1,
    noPhoto: '请先上传挂载照片！',
    noTime: '未获取安装日期，请检查设备是否挂设成功！',
  },
  [removal]: {
    verb: '拆除',
    person: 'demolitionPerson',
    content: 'demolitionContent',
    reported: 'ccDate',
    photo: 'downPicPath',
    sign: 'ccSign',
    time: 'demolitionDate',
    cycle: 'disMountTime',
    opType: 2,
    noPhoto: '请先上传拆除照片！',
    noTime: '未获取拆除时间，请先拆除设备！',
  },
} as const
export type BlockCode = typeof mount | typeof removal
/** Whether a record is at its mount or its removal. */
export const blockOf = (wire: Wire): BlockCode => (wire.mountStatus === removal ? removal : mount)

/** How far a record has come on the server. */
export const stageOf = ({ mountStatus, ccSign }: Wire) => (ccSign ? 'removed' : String(mountStatus ?? ''))

export const kindName = (wire: Pick<Wire, 'gpsType'>) => (isSecurityLine(wire) ? '智能保安线' : '接地线')

/** Why the mount cannot be filled yet; nothing when it can, or has been. */
export function mountHint(wire: Wire) {
  if (wire.mountStatus === mount || wire.mountStatus === removal) return
  if (!wire.mountStatus && !wire.groundwireNo) return `请先选择${kindName(wire)}！`
  // a device that has a mount time still hangs at its former place
  return wire.insrallDate ? '请检查设备是否拆除！' : '请检查设备是否挂载！'
}

export function wireGaps(wire: Wire): Check[] {
  const hint = mountHint(wire)
  if (hint) return [[true, hint]]
  const { verb, person, photo, content, reported, sign, time, noPhoto, noTime } = blocks[blockOf(wire)]
  const isMount = wire.mountStatus === mount
  const isGroundingWire = !isSecurityLine(wire)
  return [
    [isMount && !wire.groundwireLocation, '请先选择挂载杆塔！'],
    [isMount && !wire.groundwireNo, isGroundingWire ? '请先选择接地线！' : '请先选择保安线！'],
    [isMount && !String(wire.phase ?? ''), '请先选择极相！'],
    [!wire[person], `请先填写${verb}（检查）人！`],
    [isGroundingWire && !wire[photo], noPhoto],
    [isGroundingWire && !wire[content], `请先填写${verb}（检查）汇报方式！`],
    [isGroundingWire && !wire[reported], `请先填写${verb}（检查）汇报时间！`],
    [!wire[sign], '签名不能为空！'],
    [!wire[time], noTime],
  ]
}

/** The mount and the removal as steps; `mine`: the next one is the user's. */
export function wireSteps(wire: Wire, { mine }: { mine: boolean }): PaperStep[] {
  const isMounted = wire.mountStatus === removal || !!wire.azSign
  const isRemoved = !!wire.ccSign
  const stepsTaken = isRemoved ? 2 : Number(isMounted)
  const steps = [
    { name: '挂载', who: wire.installPerson },
    { name: '拆除', who: wire.demolitionPerson },
  ]
  return stepsAt(steps, stepsTaken, mine)
}
