import { expect, test } from 'vitest'
import { showRemarks } from './defect'
import { enter } from '@/kit/form/fields'
import { dropStrayTaps } from '@/core/strayTaps'
import { settled, toasts } from '../../../test/client'
import { defectFields, defectForm, describe, type Library, setRecordFinishRemarks } from './defectForm'

const tower = { id: 't', lineName: '泉新线', towerNo: '012' }
const all = { sdsbstr: '种', fxlxstr: '部', fxbxstr: '位1,位2', sdssstr: '点', qxlbstr: '类' }

test.each([
  ['an insulator has its point, and no number', { ...all, sbbjstr: '绝缘子', dangerArea: '7' }, '部位1,位2点种类'],
  ['a fitting too', { ...all, sbbjstr: '金具' }, '部位1,位2点种类'],
  ['steel has its number, and no point', { ...all, sbbjstr: '杆塔', dangerArea: '7' }, '部种位1,位2[7]类'],
  ['what repeats the kind is left out', { ...all, sbbjstr: '杆塔', fxlxstr: '种', qxlbstr: '种' }, '种位1,位2'],
  ['but not one of several', { ...all, sbbjstr: '杆塔', fxbxstr: '种,位' }, '部种种,位类'],
])('the description: %s', (_what, defect, text) => {
  expect(describe(defectForm(defect, tower))).toBe(`泉新线012${text}`)
})

test.each([
  ['L1#12(导线)断股', '断股'],
  ['L1#12导线断股', '导线断股'],
  ['L1(#12)断股', '断股'],
  ['L1#12断股(见照片)', '断股(见照片)'],
  ['螺栓松动', '螺栓松动'],
  ['塔身(A腿)螺栓松动', '塔身(A腿)螺栓松动'],
  [undefined, ''],
])('%s is listed as %s', (recordFinishRemarks, text) => {
  expect(showRemarks({ lineName: 'L1', towerNo: '#12', recordFinishRemarks })).toBe(text)
})

test('brackets in the name of a line do not count', () => {
  const defect = { lineName: 'L1(一回)', towerNo: '#12', recordFinishRemarks: 'L1(一回)#12断股' }
  expect(showRemarks(defect)).toBe('断股')
})

test.each([
  ['joins a description that was built', undefined, '泉新线012部种位1,塔材[12]类'],
  ['joins one with a note behind it', '泉新线012部种位1,塔材类，约3处', '泉新线012部种位1,塔材[12]类，约3处'],
  ['leaves one that was written by hand', '塔材弯曲', '塔材弯曲'],
  ['fills one that was rubbed out', '', '泉新线012部种位1,塔材[12]类'],
])('a number that is typed %s', (_what, written, text) => {
  const form = defectForm({ ...all, sbbjstr: '杆塔', fxbxstr: '位1,塔材' }, tower)
  form.recordFinishRemarks = written ?? describe(form)
  const number = defectFields({} as Library, () => form).find(({ key }) => key === 'dangerArea')!
  for (const typed of ['1', '12']) enter(number, form, typed)
  expect(form.recordFinishRemarks).toBe(text)
})

test('a choice replaces what was written, and says so, but not what follows a comma', () => {
  const form = defectForm({ sbbjstr: '杆塔' }, tower)
  setRecordFinishRemarks(form)
  expect(toasts()).toEqual([])
  form.recordFinishRemarks += '弯曲'
  form.qxlbstr = '变形'
  setRecordFinishRemarks(form)
  expect(form.recordFinishRemarks).toBe('泉新线012变形')
  expect(toasts()).toHaveLength(1)
  form.recordFinishRemarks += '，A腿外侧约10cm'
  form.qxlbstr = '锈蚀'
  setRecordFinishRemarks(form)
  expect(form.recordFinishRemarks).toBe('泉新线012锈蚀，A腿外侧约10cm')
  expect(toasts()).toHaveLength(1)
})

test('a tap is dropped that comes as the empty fields of a stored defect go', async () => {
  dropStrayTaps()
  const library = { third: async () => ({ defectiveParts: [], defectLocation: [], defectCategory: [] }) }
  const form = defectForm({ sdsb: 'kind' }, tower)
  defectFields(library as Partial<Library> as Library, () => form)
  await settled()
  let isTapped = false
  const button = document.body.appendChild(document.createElement('button'))
  button.onclick = () => (isTapped = true)
  button.dispatchEvent(new PointerEvent('click', { pointerType: 'touch', bubbles: true, cancelable: true }))
  button.remove()
  expect(isTapped).toBe(false)
})
