import { feedback } from '@/core/feedback'
import { enterInto } from '@/kit/form/entries'
import { paperRow } from '../../../demo/materials/applications'
import { writtenRow } from '../../../demo/materials/firstGeneration'
import { code, labelText, takeOut, unitByCode } from '../../../demo/materials/stock'
import { client, settled, shownScreen } from '../../../test/client'
import { keptForm, type } from '../../../test/forms'
import { wxshCtrl } from './approvals/approval'
import { wxjlCtrl } from './records/wxjl'
import type { AreaRow } from './requisitions/areaQuantities'
import { lyDetailCtrl } from './requisitions/lyDetail'
import { twoReviewCtrl } from './requisitions/twoReview'
import { flowFormCtrl } from './workflow/flowForm'

const signature = { path: '/upload/sign/a.png', name: 'a.png' }

keptForm('a signed approval', {
  as: 'sunhao',
  state: 'wxsh',
  params: { item: { id: 'wx-33' }, signed: {} },
  open: () => wxshCtrl({ item: paperRow(client.world, 'wx-33')! }),
  fill({ fields, form: record, signed }) {
    type(fields, record, { result: '01', remark: '同意' })
    signed.signature = signature
  },
  entered: ({ form: record, signed }) => [record.result, record.remark, signed.signature?.path],
})
keptForm('a signed step of a workflow', {
  as: 'sunhao',
  state: 'wxsh2',
  params: { item: 'wx2-1', ddType: '2', signature: { path: '' } },
  open: () => flowFormCtrl({ kind: 'wx', item: 'wx2-1', ddType: '2' }),
  async fill({ application, signPost }) {
    application.infoFlowRemark = '须返厂'
    await settled(signPost())
    await settled(shownScreen()!.params.answer(signature.path))
  },
  entered: ({ application }) => [application.infoFlowRemark, application.infoFlowImagePath],
})
keptForm('quantities that are granted', {
  as: 'sunhao',
  state: 'lysqTwoForm',
  params: { item: 'lyt-1', type: '2' },
  open: () => twoReviewCtrl('lyt-1', true),
  fill: ({ shown, lineFields }) => type(lineFields(shown.infoList[0]), shown.infoList[0], { pNum: '1' }),
  entered: ({ shown }) => shown.infoList.map(({ pNum }) => pNum),
})
keptForm('quantities that are granted from each area', {
  as: 'sunhao',
  state: 'lyDetail',
  params: { item: { id: 'lyo-1' }, type: '1' },
  open: () => lyDetailCtrl(writtenRow(client.world, 'lyo-1'), true),
  async fill({ showKQ, materialInfoList }) {
    await settled(showKQ(materialInfoList[0]))
    // the phone ends the client while the sheet is open
    const { rows, check } = feedback.popups[0].props as { rows: AreaRow[]; check: (row: AreaRow) => void }
    enterInto(rows[0], { pNums: '1' })
    check(rows[0])
  },
  entered: ({ granted, materialInfoList }) => materialInfoList.map(granted),
})
keptForm('what was repaired', {
  as: 'tianjing',
  state: 'wxjltj',
  params: { item: { id: 'mcr-1' } },
  open: () => wxjlCtrl({ id: 'mcr-1', materialName: '验电器' }),
  fill: ({ mcontent }) => void (mcontent.value = '更换伸缩杆'),
  entered: ({ mcontent }) => mcontent.value,
})
keptForm('what was repaired, before its item was scanned', {
  as: 'tianjing',
  state: 'wxjltj',
  open: () => wxjlCtrl(),
  async fill({ mcontent, scan }) {
    takeOut(unitByCode(client.world, code(33).id)!, '070')
    client.script['BarcodeScanner scan'] = { text: labelText(33) }
    mcontent.value = '更换伸缩杆'
    await scan()
  },
  entered: ({ mcontent, item }) => [mcontent.value, item.value?.materialName],
})
