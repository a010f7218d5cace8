import { ref } from 'vue'
import { alert, choose } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import { phone } from '@/plugins/phone'

interface Employee {
  id: string
  empName: string
  positionName?: string
  mobileNumber?: string
}
interface Book {
  officeList?: { id: string; name: string }[]
  sysEmpList?: Employee[]
  /** The chosen department, by its index in `officeList`. */
  index?: number | string
}
const mobile = /^1[345789]\d{9}$/

/** The company's people by department, to be called or written to. */
export function addressBookCtrl() {
  const offices = ref<{ id: string; name: string }[]>([])
  const chosen = ref(0)
  const people = ref<Employee[]>([])
  const state = loadOnce(async () => {
    const book = await httpBare<Book>({ method: 'get', url: '/user/getAddressBookByCompanyId' })
    offices.value = asList(book.officeList)
    people.value = asList(book.sysEmpList)
    chosen.value = Number(book.index) || 0
  })

  /** The loading of `people`: at first that of the whole book, then that of the chosen department. */
  const department = ref(state)
  function chooseOffice(index: number) {
    chosen.value = index
    people.value = []
    department.value = loadOnce(async () => {
      const params = { deptId: offices.value[index].id }
      const answer = await httpBare<Book>({ method: 'get', url: '/user/refreshUserByDeptId', params })
      // the user may have tapped another department since
      if (chosen.value === index) people.value = asList(answer.sysEmpList)
    })
  }

  async function contact({ mobileNumber = '' }: Employee) {
    // some servers send it as a number
    const number = String(mobileNumber).trim()
    if (!mobile.test(number)) return alert('温馨提示', '此用户号码有误，请联系管理员')
    const way = await choose('选择通讯方式', [{ text: '电话' }, { text: '短信' }])
    if (way === 0) phone.dial(number)
    if (way === 1) phone.sms(number)
  }
  return { state, department, offices, chosen, people, chooseOffice, contact }
}
