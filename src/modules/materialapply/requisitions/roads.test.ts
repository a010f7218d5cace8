import { type Road, walkRoads } from '../../../../test/roads'
import { lysqCtrl } from './lysq'

const roads: Road<ReturnType<typeof lysqCtrl>>[] = [
  {
    name: 'materials are applied for',
    as: 'zhaolei',
    open: () => lysqCtrl({}),
    fill: ({ draft }) =>
      Object.assign(draft.form, { rootName: '消缺', lines: [{ mId: 'wz-clamp', infoName: '悬垂线夹', rNum: 2 }] }),
    save: ({ save }) => save(),
    record: 'POST /Material/saveLySq',
  },
]

walkRoads(roads)
