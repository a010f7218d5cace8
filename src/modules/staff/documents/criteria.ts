import type { Params } from '@/core/http'
import { pickMember, pickTeam } from '@/domain/pick/staff'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import type { Area } from './areas'
import type { AssumedFolder } from './assumed'

const uploader: Condition = {
  key: 'createBy.id',
  labelKey: 'uploaderName',
  label: '上传人',
  optional: true,
  async choose() {
    const team = await pickTeam()
    const person = team && (await pickMember(team.id))
    // "全部" has no id, and is no condition
    return person && { 'createBy.id': person.id, uploaderName: person.id && person.empName }
  },
}

/** The filter for the files of an area. `search` runs before each search by it. */
export const criteria = ({ byUploader }: Area, types: () => Promise<AssumedFolder[]>, search?: () => unknown) =>
  listFilter(
    [
      {
        key: 'datatype',
        label: '资料类型',
        optional: true,
        offers: async () => (await types()).map(({ id, name }) => ({ value: id, label: name })),
      },
      ...(byUploader ? [uploader] : []),
      { key: 'createDate', label: '创建月份', date: { kind: 'month', min: '2016-02-01' }, optional: true },
    ],
    { search },
  )

/** The conditions as the server wants them: a month by its first day. */
export const asSent = ({ createDate, ...others }: Params): Params =>
  createDate ? { ...others, createDate: `${String(createDate).replace('-', '/')}/01` } : others
