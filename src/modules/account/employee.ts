import { context, type User } from '@/core/context'
import { http, ok } from '@/core/http'
import { reactive } from 'vue'

export interface Employee extends User {
  email?: string
}
/** What the client shows of a person. Items of `safety` also stand under "账户安全". */
export const employeeItems: { key: keyof Employee & string; label: string; safety?: boolean }[] = [
  { key: 'empName', label: '姓名' },
  { key: 'empCode', label: '工号' },
  { key: 'mobileNumber', label: '手机号码', safety: true },
  { key: 'email', label: '邮箱', safety: true },
  { key: 'companyName', label: '单位' },
  { key: 'deptName', label: '部门' },
  { key: 'positionName', label: '职务' },
]

/** The user's record: what the phone knows at once, then what the server says. */
export function myRecord(): Employee {
  const record = reactive<Employee>({ ...context.user })
  async function load() {
    const answer = await http<Employee>({ method: 'post', url: '/sys/getEmpInfo', params: { id: context.user.id } })
    if (ok(answer, '1')) Object.assign(record, answer.t)
  }
  void load()
  return record
}
