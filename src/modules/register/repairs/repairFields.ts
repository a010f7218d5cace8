import { loading } from '@/core/feedback'
import { endsEarly, notYet } from '@/kit/dates/format'
import type { Field } from '@/kit/form'
import { pickMany, pickOne } from '@/kit/pick/pickRows'
import { getOffice, loadEmps, type RepairingRecord } from './requests'

async function chooseTeams({ workTeams = '', workTeamNames = '' }: RepairingRecord) {
  const ids = workTeams.split(',').filter(Boolean)
  const names = workTeamNames.split(',')
  const teams = await pickMany({
    title: '工作班组',
    rows: await loading(() => getOffice('3')),
    label: team => team.name,
    idOf: team => String(team.id),
    chosen: ids.map((id, index) => ({ id, name: names[index] ?? '' })),
    // the user may confirm without any
    mayBeNone: true,
  })
  const joined = (member: 'id' | 'name') => teams?.map(team => team[member]).join(',')
  return teams && { workTeams: joined('id'), workTeamNames: joined('name') }
}

const person = (
  key: 'workUser' | 'acceptUserId',
  labelKey: 'workUserName' | 'acceptUserName',
  label: string,
): Field<RepairingRecord> => ({
  key,
  labelKey,
  label,
  required: true,
  async choose(form) {
    const chosen = await pickOne({
      title: label,
      placeholder: '请输入姓名',
      pages: loadEmps,
      label: employee => employee.empName,
      idOf: employee => employee.id,
      chosen: form[key] ? [{ id: form[key], empName: form[labelKey] ?? '' }] : [],
    })
    return chosen && { [key]: chosen.id, [labelKey]: chosen.empName }
  },
})

export const repairFields: Field<RepairingRecord>[] = [
  {
    key: 'companyId',
    labelKey: 'companyName',
    label: '所属公司',
    title: '选择验所属公司',
    offers: async () => (await getOffice('1')).map(({ id, name }) => ({ value: id, label: name })),
    required: true,
  },
  { key: 'workTeams', labelKey: 'workTeamNames', label: '工作班组', choose: chooseTeams, joined: true, required: true },
  { ...person('workUser', 'workUserName', '工作负责人'), missing: '请选择现场工作负责人！' },
  person('acceptUserId', 'acceptUserName', '验收人'),
  { key: 'accessType', label: '作业方式' },
  { key: 'workStartTimeStr', label: '开始时间', date: { kind: 'second' } },
  {
    key: 'workEndTimeStr',
    label: '结束时间',
    date: { kind: 'second' },
    required: true,
    missing: '请选择工作结束时间！',
    caution: ({ workStartTimeStr, workEndTimeStr }) =>
      endsEarly(workStartTimeStr, workEndTimeStr) ?? notYet(workEndTimeStr),
  },
  { key: 'workContent', label: '工作内容', type: 'area' },
  { key: 'remarks', label: '备注', type: 'area' },
]
