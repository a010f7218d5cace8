import { expect, test } from 'vitest'
import { createApp } from 'vue'
import { saveSetting } from '@/core/locals'
import DangerRow from './DangerRow.vue'
import { reviewConditions } from './reviewConditions'

test('where hazards are graded by level, lists and searches still grade defects by severity', () => {
  saveSetting('danger_grade', 1)
  function shown(dangerRecordType: number, dangerRange?: string, own = false) {
    const page = document.createElement('div')
    const row = { id: 'a', towerName: '', dangerRecordType, dangerRange }
    createApp(DangerRow, { row, own, onClick: () => {} }).mount(page)
    return page.querySelector('header')!.textContent
  }
  expect([shown(2, '3'), shown(1, '3'), shown(1, '3', true), shown(1, '', true)]).toEqual([
    '危急',
    '三级',
    '三级',
    '其他',
  ])
  const searched = (dangerRecordType: number) =>
    reviewConditions({ states: ['', {}], state: '', dangerRecordType }).find(({ key }) => key === 'dangerRange')?.dict
  expect([searched(1), searched(2)]).toEqual(['danger_Range_Level', 'DANGER_TYPE_DESCRIBE_GRADE'])
})
