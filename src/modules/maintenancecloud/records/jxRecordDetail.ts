import { computed, reactive } from 'vue'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import { onCloud } from '../cloud'
import {
  type DayRecord,
  filledLists,
  kindName,
  nameOf,
  type PictureGroup,
  type Section,
  stageLooks,
  stageOf,
} from './record'
import { recordTaskDetail } from './requests'
import { withEndNames } from './sections'
import { towerName } from './towers'

const stretch = ({ startTowerName, endTowerName }: Section) => `${startTowerName || '—'}至${endTowerName || '—'}`

export function jxRecordDetailCtrl(item: DayRecord) {
  const record = reactive({ ...item })
  const state = loadOnce(async () => {
    const detail = await recordTaskDetail(item)
    if (!detail) return false
    const lists = filledLists(detail, 'recordPicTypeList', 'towerList', 'sectionList', 'defectRecordList')
    Object.assign(record, lists, { jdxRecordList: detail.jdxRecordList, currentUrl: detail.currentUrl })
  })

  const listed = <R>(rows: R[] | undefined, name: (row: R) => unknown) => asList(rows).map(name).join('、')
  const facts = computed(() => {
    const { right: stage, tone } = stageLooks[stageOf(record)]
    return [
      ['记录名称', record.recordName || nameOf(record)],
      ['状态', record.recordStatus && stage, tone],
      ['检修类型', kindName(record)],
      ['检修单位', record.jxDeptName],
      ['天气', record.weather],
      ['气温', record.temperature],
      ['风力', record.wind],
      ['开工地点', record.locateAddress],
      ['登检杆塔', listed(record.towerList, towerName)],
      ['登检人员', record.towerCheckUser],
      ['走线区段', listed(record.sectionList, section => stretch(withEndNames(section)))],
      ['走线人员', record.sectionCheckUser],
      ['消除缺陷', listed(record.defectRecordList, row => [row.towerNo, row.defectContent].join(' '))],
      ['消缺人员', record.defectXcUser],
      ['新缺陷已消除', record.addRemoveDefects],
      ['新缺陷未消除', record.addUnDefects],
      ['计划工作', record.planWork],
      ['完成工作', record.finishWork],
      ['剩余工作', record.remainingWork],
      ['存在问题', record.addProblems],
    ] as const
  })

  const pictures = (group: PictureGroup) =>
    asList(group.recordPicFileList).map(({ filePath }) => ({ filepath: onCloud(filePath, record.currentUrl) }))

  return { record, state, facts, pictures }
}
