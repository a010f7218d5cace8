import { describe, expect, it, onTestFinished } from 'vitest'
import { createApp } from 'vue'
import { context } from '@/core/context'
import { feedback } from '@/core/feedback'
import { lifeKey, newLife } from '@/core/screens'
import { enterInto } from '@/kit/form/entries'
import { no, page, yes } from '../../../../demo/answers'
import { sheetOf, type StoredSheet } from '../../../../demo/maintenance/sheets'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  localFile,
  loseAnswers,
  opened,
  openScreen,
  question,
  settled,
  sheet,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../../test/client'
import { endClient, form, open } from '../../../../test/forms'
import { labels, tapButton } from '../../../../test/lists'
import { jxglCtrl, type JxglParams, updateSignCtrl, type UpdateSignParams } from '../requests/jxgl'
import { steps } from '../steps'
import { jxgkRecordsCtrl } from './jxgkRecords'
import { jxGzrwdCtrl } from './jxgzrwd'
import { correctable, GzrwdAddCtrl } from './jxgzrwdAdd'
import jxgzrwdAdd from './jxgzrwdAdd.vue'
import { textKinds } from './workTexts'

const list = 'POST /jxWorkTask/getGzrwdList'
const save = 'POST /User/saveGzrwdList'

describe('the list', () => {
  it('asks for page 0, then 2, and keeps a search across pages and tabs', async () => {
    signIn('wujun')
    const rows = Array.from({ length: 7 }, (_, id) => ({ id, workStatus: '010' }))
    answer(list, ({ pageNo, pageSize }) => page(rows, pageNo, pageSize))
    const ctrl = await opened(jxGzrwdCtrl)
    const first = { userId: 'u-wujun', station: 'o-4', statusFlag: '2', isFinish: '2', pageNo: '0', pageSize: '5' }
    expect(asked(list)).toEqual(first)

    ctrl.filter!.form.startCreateStr = '2026-01-02 00:00:00'
    await ctrl.filter!.search()
    await ctrl.show('1')
    await ctrl.list.loadMore()
    const search = { startCreateStr: '2026-01-02 00:00:00', endCreateStr: '' }
    expect(asked(list)).toEqual({ ...first, ...search, statusFlag: '1', isFinish: '1', pageNo: '2' })
  })

  it('lets the administrator choose the unit', async () => {
    signIn('wujun')
    context.user.id = '1'
    const ctrl = await opened(jxGzrwdCtrl)
    expect(asked(list)).not.toHaveProperty('station')
    ctrl.filter!.form.groupUnit = 'o-2'
    await ctrl.filter!.search()
    expect(asked(list)).toMatchObject({ station: 'o-2' })
  })

  it('leads to the signature that is due, and offers the work in blue only where it can begin', async () => {
    signIn('wujun')
    const ctrl = await opened(jxGzrwdCtrl)
    const blue = () =>
      ctrl.rows.map(row => ctrl.actions(row).flatMap(({ look, label }) => (look === 'main' ? label : [])))
    expect(ctrl.rows.map(row => row.id)).toEqual(['rwd-new', 'rwd-work', 'rwd-early'])
    expect(blue()).toEqual([['去签发'], ['开工'], []])
    await tapButton(ctrl.actions(ctrl.rows[0]), '去签发')
    expect(shownScreen()).toMatchObject({ name: 'jxgzrwdAdd', params: { item: { id: 'rwd-new' } } })
  })

  it('shows its rows with all their buttons, also when the roles come last', async () => {
    signIn('wujun')
    let tell = (_: unknown) => {}
    const roles = client.answers['POST /jxgl/getIsSignRole']
    answer('POST /jxgl/getIsSignRole', (...call) => new Promise(done => (tell = done)).then(() => roles(...call)))
    const ctrl = await opened(jxGzrwdCtrl)
    expect(ctrl.rows).toEqual([])
    await settled(tell(true))
    expect(ctrl.rows).toHaveLength(3)
  })

  it('decides the rights for each row, starts only what is permitted, and deletes after a question', async () => {
    signIn('wujun')
    sheetOf(client.world, 'rwd-new')!.ticketManagerId = 'u-other'
    const ctrl = await opened(jxGzrwdCtrl)
    const [others, working, early] = ctrl.rows
    expect(labels(ctrl.actions(others))).toEqual(['控制卡'])

    await tapButton(ctrl.actions(early), '开工')
    expect(question()?.text).toBe('工作票中未进行许可，请联系调度室!')
    expect(asked('POST /jxWorkTask/sgSaveData')).toBeUndefined()
    await tapQuestion('确定')
    // it may have been started before
    answer('POST /jxWorkTask/sgSaveData', () => ({ status: '-1', flag: '该任务单已开工' }))
    await tapButton(ctrl.actions(working), '开工')
    expect(shownScreen()).toMatchObject({ name: 'jxgkRecords', params: { item: 'rwd-work' } })

    await tapButton(ctrl.actions(early), '删除', '确定')
    await settled()
    expect(ctrl.rows.map(row => row.id)).toEqual(['rwd-new', 'rwd-work'])
  })

  it('lets a crew begin whose permit comes while it waits on the list', async () => {
    signIn('wujun')
    const ctrl = await opened(jxGzrwdCtrl)
    sheetOf(client.world, 'rwd-early')!.lSignDateXk = '2026-01-02 08:00:00'
    await tapButton(ctrl.actions(ctrl.rows[2]), '开工')
    await settled()
    expect(shownScreen()).toMatchObject({ name: 'jxgkRecords', params: { item: 'rwd-early' } })
  })

  it('is loaded again where the answer to a deletion got lost', async () => {
    signIn('wujun')
    const ctrl = await opened(jxGzrwdCtrl)
    const key = 'POST /jxWorkTask/deleteRwd'
    loseAnswers(key)
    await tapButton(ctrl.actions(ctrl.rows[2]), '删除', '确定')
    await settled()
    expect(ctrl.rows.map(row => row.id)).toEqual(['rwd-new', 'rwd-work'])
  })
})

describe('a sheet', () => {
  const [permitStep, endStep] = steps.filter(step => step.mode)
  function detail(who: string, stored: Partial<StoredSheet> = {}) {
    signIn(who)
    Object.assign(sheetOf(client.world, 'rwd-work')!, stored)
    return opened(() => GzrwdAddCtrl({ item: { id: 'rwd-work' } }))
  }
  const finished = { kzkIsYanShou: true, aqjdIsFinish: true, xlsbkIsFinish: true }
  const sends = (more: object) =>
    answer('POST /User/getGzrwdDetail', (_, world) => yes({ ...sheetOf(world, 'rwd-work'), ...more }))

  it.each([
    ['wujun', { workStatus: '020' }, '还没有到这一步'],
    ['wujun', { workStatus: '040' }, '已选择过许可方式'],
    ['wujun', { workStatus: '030', ticketManagerId: 'u-malin' }, '此处应由工作负责人操作！'],
    ['zhouqiang', { workStatus: '030' }, '此处应由工作负责人操作！'],
    ['liwei', { workStatus: '030' }, '该角色无法签名!'],
  ])('does not let %s choose the permit mode at %o', async (who, stored, text) => {
    await (await detail(who, stored)).chooseMode(permitStep)
    expect(toasts()).toEqual([text])
    expect(sheet()).toBeUndefined()
  })

  it('is permitted also where the server fails to say how it stands now', async () => {
    const ctrl = await detail('wujun', { workStatus: '030' })
    answer('POST /User/getGzrwdDetail', failure)
    await settled(ctrl.chooseMode(permitStep))
    expect(sheet()).toEqual(permitStep.mode!.texts)
  })

  it('is looked at again before its user reads that a colleague has still to do his part', async () => {
    const ctrl = await detail('wujun', { workStatus: '020' })
    sheetOf(client.world, 'rwd-work')!.workStatus = '030'
    await settled(ctrl.chooseMode(permitStep))
    await tapSheet('电话许可')
    expect(toasts()).toEqual([])
    expect(asked(save)).toMatchObject({ licenseMode: '01' })

    sends({ ...finished, workStatus: '070', isguazai: true, ischaichu: false })
    await ctrl.ending.request()
    enterInto(ctrl.ending.entry, { finishTime: '2020-01-01 08:00' })
    sends({ workStatus: '070', isguazai: true, ischaichu: true })
    await ctrl.ending.save()
    expect(question()?.text).toBe('保存成功!')
  })

  it('sends the end type together with the permit mode, and does not show a choice that was refused', async () => {
    const ctrl = await detail('wujun', { workStatus: '080', licenseMode: '01' })
    answer(save, () => no('保存失败：已锁定'))
    await settled(ctrl.chooseMode(endStep))
    await tapSheet('当面终结')
    expect(askedAll(save)).toMatchObject([{ body: '', params: { licenseMode: '01', endType: '02' } }])
    expect(toasts()).toEqual(['保存失败：已锁定'])
    expect(ctrl.modeText(endStep)).toBeUndefined()
  })

  it.each([
    [null, [], '电话许可'],
    [{ status: '1', flag: '任务单已终结' }, ['任务单已终结'], undefined],
  ])('after the answer %o to a choice tells %o, and shows %s', async (reply, told, shown) => {
    const ctrl = await detail('wujun', { workStatus: '030', licenseMode: undefined })
    answer(save, () => reply)
    await settled(ctrl.chooseMode(permitStep))
    await tapSheet('电话许可')
    expect(toasts()).toEqual(told)
    expect(ctrl.modeText(permitStep)).toBe(shown)
  })

  it.each([
    ['wujun', {}, '该任务单所属作业文本尚未完成,请致电小组负责人!'],
    ['zhouqiang', finished, '完工时间由工作负责人填写,请致电汇报!'],
    ['malin', finished, '暂无操作权限!'],
  ])('answers the completion request of %s', async (who, flags, text) => {
    sends(flags)
    const { ending } = await detail(who)
    await settled(ending.request())
    expect(question()?.text).toEqual(text)
    expect(ending.isEntryOpen).toBe(false)
  })

  it('lists the open records to the group leader; a card opens even when its request fails', async () => {
    const { ending } = await detail('zhouqiang')
    await ending.request()
    expect(ending.texts!.map(text => text.pageType)).toEqual(['01', '02', '04'])
    answer('POST /User/getZykzkListMessage', silence)
    await textKinds['01']!.open!(ending.texts![0])
    expect(shownScreen()).toMatchObject({ name: 'zykzkDetails', params: { item: { id: 'kzk-rwd-work' } } })
  })

  it.each([
    [false, false, '您还有接地线未挂载且存在接地线未拆除，确认继续保存?'],
    [true, false, '您还有接地线未拆除，确认继续保存?'],
    [false, true, '您还有接地线未挂载，确认继续保存?'],
    [true, true, '保存成功!'],
  ])(
    'takes no end time of the future, and asks about wires (mounted %s, removed %s)',
    async (isguazai, ischaichu, text) => {
      sends(finished)
      const { ending } = await detail('wujun', { isguazai, ischaichu })
      await ending.request()
      enterInto(ending.entry, { finishTime: '2999-01-01 08:00' })
      await ending.save()
      expect(toasts()).toEqual(['终结时间不可迟于当前系统时间！'])

      enterInto(ending.entry, { finishTime: '2020-01-01 08:00' })
      await settled(ending.save())
      expect(question()?.text).toBe(text)
      expect(askedAll(save)).toHaveLength(isguazai && ischaichu ? 1 : 0)
      await tapQuestion('确定')
      expect(asked(save)).toMatchObject({ finishTimeStr: '2020-01-01 08:00:00', wRemarks: '' })
    },
  )

  it('is neither permitted nor ended by who was replaced as its leader while it lay open', async () => {
    sends({ ...finished, workStatus: '070', isguazai: true, ischaichu: true })
    const ctrl = await detail('wujun', { workStatus: '070' })
    await ctrl.ending.request()
    enterInto(ctrl.ending.entry, { finishTime: '2020-01-01 08:00' })
    sheetOf(client.world, 'rwd-work')!.ticketManagerId = 'u-malin'
    await settled(ctrl.ending.save())
    expect(await tapQuestion('确定')).toBe('暂无操作权限!')

    sends({ workStatus: '030', ticketManagerId: 'u-wujun' })
    const permit = await detail('wujun', { workStatus: '030' })
    sends({ workStatus: '030', ticketManagerId: 'u-malin' })
    await settled(permit.chooseMode(permitStep))
    expect([toasts(), sheet(), askedAll(save)]).toEqual([['此处应由工作负责人操作！'], undefined, []])
  })

  it('ends with the remark as it was corrected while the end was entered, once the leader has read it', async () => {
    sends({ ...finished, isguazai: true, ischaichu: true })
    const { ending } = await detail('wujun', { wRemarks: '更换2片' })
    await ending.request()
    enterInto(ending.entry, { finishTime: '2020-01-01 08:00' })
    sheetOf(client.world, 'rwd-work')!.wRemarks = '更换3片'
    await ending.save()
    expect([question()?.text, askedAll(save)]).toEqual(['该记录刚被修改（备注），请核对后重新提交', []])
    await ending.save()
    expect(asked(save)).toMatchObject({ finishTimeStr: '2020-01-01 08:00:00', wRemarks: '更换3片' })
  })

  it('whose end has arrived without an answer has nothing left to be saved after a restart', async () => {
    sends({ ...finished, isguazai: true, ischaichu: true })
    const item = { id: 'rwd-work' }
    const end = form({
      as: 'wujun',
      state: 'jxgzrwdAdd',
      params: { item },
      open: () => GzrwdAddCtrl({ item }),
      fill: ({ ending }) => void enterInto(ending.entry, { finishTime: '2020-01-01 08:00', wRemarks: '更换6片' }),
      entered: ({ ending }) => ending.entry,
    })
    const before = (await open(end)).ctrl
    await before.ending.request()
    await end.fill(before)
    loseAnswers(save)
    await before.ending.save().catch(() => {})
    answer(save)
    endClient()

    await open(end)
    await settled()
    expect([question()?.text, askedAll(save).length]).toEqual(['保存成功!', 1])
  })

  it('ends with the remark as it was corrected while the leader called the crew about its wires', async () => {
    sends({ ...finished, isguazai: true, ischaichu: false })
    const { ending } = await detail('wujun', { wRemarks: '更换2片' })
    await ending.request()
    enterInto(ending.entry, { finishTime: '2020-01-01 08:00' })
    await settled(ending.save())
    sheetOf(client.world, 'rwd-work')!.wRemarks = '更换3片'
    await tapQuestion('确定')
    await settled()
    expect([question()?.text, askedAll(save)]).toEqual(['该记录刚被修改（备注），请核对后重新提交', []])
    await settled(ending.save())
    await tapQuestion('确定')
    await settled()
    expect([question()?.text, asked(save)]).toMatchObject(['保存成功!', { wRemarks: '更换3片' }])
  })

  it.each([
    ['malin', '040', '040', '此处应由任务单小组负责人签名，请致电联系！'],
    ['malin', '030', '040', '还没有到这一步！'],
    ['malin', '050', '040', '此处已签名！'],
    ['zhouqiang', '080', '080', '此处应由工作负责人签名，请致电联系！'],
    ['wujun', '020', '030', '还没有到这一步！'],
    ['zhouqiang', '050', '050', '未取得小组成员，请稍后再试'],
  ])('tells %s at %s why the place %s cannot be signed', async (who, workStatus, place, text) => {
    answer('POST /jxgl/getWorkXz', () => no('查询失败'))
    await (await detail(who, { workStatus })).sign(steps.find(step => step.code === place)!)
    expect(toasts()).toEqual([text])
    expect(shownScreen()).toBeUndefined()
  })

  it('gets its permit mode before the signature, after which nobody could choose it', async () => {
    const { sign } = await detail('wujun', { workStatus: '030', licenseMode: undefined })
    const place = steps.find(step => step.code === '030')!
    await settled(sign(place))
    await tapSheet('当面许可')
    expect([asked(save), shownScreen()?.name]).toMatchObject([{ licenseMode: '02' }, 'jxgl'])
  })

  it.each([
    ['', false],
    [', also where a photo has gone up under the pad', true],
  ])('is not signed by who has not read what a colleague has corrected%s', async (_, photographs) => {
    const { sign, sheet: shown, photos } = await detail('wujun', { workStatus: '010' })
    await sign(steps[0])
    const pad = openScreen(() => jxglCtrl(shownScreen()!.params as JxglParams)).ctrl
    sheetOf(client.world, shown.value!.id)!.equipName = '220kV泉东线014号'
    if (photographs) await settled(photos.put(localFile('a.jpg')))
    expect(await pad.store!('data:image/png;base64,AAAA')).toBeUndefined()
    expect(question()?.text).toBe('该记录刚被修改，请核对后重新提交')
    expect(shown.value).toMatchObject({ equipName: '220kV泉东线014号', workStatus: '010' })
  })

  it.each([
    ['zhouqiang', '030', '040'],
    ['wujun', '030', '030'],
  ])('is read anew by %s before the pad covers what a colleague has corrected', async (who, before, code) => {
    const { sign } = await detail(who, { workStatus: before, licenseMode: undefined })
    Object.assign(sheetOf(client.world, 'rwd-work')!, { workStatus: code, equipName: '220kV泉东线018号' })
    const place = steps.find(step => step.code === code)!
    const signing = sign(place)
    await settled()
    if (place.mode) await tapSheet('当面许可')
    await signing
    expect([question()?.text, shownScreen()]).toEqual(['该记录刚被修改，请核对后重新提交', undefined])
    await tapQuestion('确定')
    await sign(place)
    expect(shownScreen()).toMatchObject({ name: 'jxgl', params: { item: { workStatus: code } } })
  })

  it('that a colleague has deleted is not signed, and the user reads why', async () => {
    const { sign } = await detail('wujun', { workStatus: '010' })
    await sign(steps[0])
    const pad = openScreen(() => jxglCtrl(shownScreen()!.params as JxglParams)).ctrl
    answer('POST /User/getGzrwdDetail', () => no('任务单不存在'))
    expect(await pad.store!('data:image/png;base64,AAAA')).toBeUndefined()
    expect(toasts()).toEqual(['任务单不存在'])
  })

  it('is not signed by a leader who was replaced while he had the pad open', async () => {
    const { sign, sheet: shown } = await detail('zhouqiang', { workStatus: '020' })
    await sign(steps[1])
    const pad = openScreen(() => jxglCtrl(shownScreen()!.params as JxglParams)).ctrl
    sheetOf(client.world, shown.value!.id)!.groupLeder = 'u-malin'
    expect(await pad.store!('data:image/png;base64,AAAA')).toBeUndefined()
    expect([question()?.text, asked('POST /jxgl/saveSign')]).toEqual(['该记录刚被修改，请核对后重新提交', undefined])
  })

  it('does not tell the user to call somebody who has signed meanwhile', async () => {
    const { sign, sheet: shown } = await detail('zhouqiang', { workStatus: '030' })
    sheetOf(client.world, shown.value!.id)!.workStatus = '040'
    await sign(steps.find(step => step.code === '030')!)
    expect(toasts()).toEqual(['此处已签名！'])
    expect(shown.value!.workStatus).toBe('040')
  })

  async function drawn(who: string) {
    signIn(who)
    const page = document.createElement('div')
    const app = createApp(jxgzrwdAdd, { params: { item: { id: 'rwd-new' } } })
    app.provide(lifeKey, newLife()).mount(page)
    onTestFinished(() => app.unmount())
    await settled()
    return page
  }
  it('says that a remark alone does not end the work', async () => {
    Object.assign(sheetOf(client.world, 'rwd-new')!, { workStatus: '070' })
    answer('POST /User/getGzrwdDetail', (_, world) => yes({ ...sheetOf(world, 'rwd-new'), ...finished }))
    const page = await drawn('wujun')
    const button = [...page.querySelectorAll('button')].find(({ textContent }) => textContent === '申请完工')!
    button.click()
    await settled()
    expect(page.textContent).toContain('任务单仍待完工')
  })

  it.each([
    ['wujun', 1],
    ['zhouqiang', 0],
  ])("lets %s give the issuer's signature anew: %i", async (who, places) => {
    Object.assign(sheetOf(client.world, 'rwd-new')!, { workStatus: '030' })
    const signList = [{ id: 's-1', workStatus: '010', personName: '吴军', signPath: '/a.png' }]
    answer('POST /User/getGzrwdDetail', (_, world) => yes({ ...sheetOf(world, 'rwd-new'), signList }))
    const page = await drawn(who)
    expect([...page.querySelectorAll('button')].filter(button => button.textContent === '重签')).toHaveLength(places)
  })

  it('opens the pad at his next place once a colleague has taken the step before it', async () => {
    const shown = sheetOf(client.world, 'rwd-new')!
    Object.assign(shown, { workStatus: '030' })
    const page = await drawn('zhouqiang')
    const place = [...page.querySelectorAll<HTMLElement>('.van-cell')].find(cell =>
      cell.textContent.includes('许可通过签字'),
    )!
    place.click()
    await settled()
    expect([toasts(), shownScreen()]).toEqual([['还没有到这一步！'], undefined])
    shown.workStatus = '040'
    place.click()
    await settled()
    expect(shownScreen()).toMatchObject({ name: 'jxgl', params: { item: { workStatus: '040' } } })
  })

  it.each([
    ['050', true],
    ['080', false],
    ['100', false],
  ])('at %s has a member sign anew: %s', async (workStatus, offered) => {
    Object.assign(sheetOf(client.world, 'rwd-work')!, { workStatus })
    const { sheet: shown, maySignAnew } = await detail('zhouqiang')
    const given = { id: 's-1', workStatus: '050', personName: '李伟' }
    const later = { id: 's-2', workStatus: '080', personName: '吴军' }
    shown.value = { ...shown.value!, signList: workStatus === '080' ? [given, later] : [given] }
    expect(
      maySignAnew(
        steps.find(({ code }) => code === '050')!,
        given,
      ),
    ).toBe(offered)
  })

  it('has the member sign whose signature is given anew', async () => {
    const { sheet: shown, signAnew } = await detail('zhouqiang')
    const given = shown.value!.signList!.find(({ personName }) => personName === '李伟')!
    const signing = signAnew(
      steps.find(step => step.code === given.workStatus)!,
      given,
    )
    await tapQuestion('确定')
    await signing
    expect(openScreen(() => updateSignCtrl(shownScreen()!.params as UpdateSignParams)).ctrl.whose).toEqual({
      name: '李伟',
    })
  })

  it('offers a new leader the signatures of the members anew, and not that of the one before him', async () => {
    await detail('zhouqiang')
    const { sheet: shown, maySignAnew } = await detail('malin', { groupLeder: 'u-malin' })
    const offered = shown.value!.signList!.filter(given =>
      maySignAnew(
        steps.find(step => step.code === given.workStatus)!,
        given,
      ),
    )
    expect(offered.map(({ workStatus, personName }) => [workStatus, personName])).toEqual([
      ['050', '马林'],
      ['050', '赵磊'],
      ['050', '李伟'],
    ])
  })

  it('corrects a text only when there is a new one', async () => {
    const ctrl = await detail('malin')
    for (const typed of [ctrl.sheet.value!.equipName, '', '泰泉I线']) {
      const correcting = ctrl.correct(correctable[0])
      feedback.popups[0].done(typed)
      await correcting
    }
    expect(askedAll('POST /User/updateBusiness')).toHaveLength(1)
    expect(toasts()).toEqual(['内容不能为空！', '修改成功'])
    expect(ctrl.sheet.value!.equipName).toBe('泰泉I线')
    // he has signed it too, and knows
    expect(question()?.text).toBe('吴军、周强、赵磊、李伟已签名，请通知其核对修改后的设备名称。')
  })

  it('offers a corrected text again when it did not get through', async () => {
    answer('POST /User/updateBusiness', silence)
    const correcting = (await detail('malin')).correct(correctable[0])
    feedback.popups[0].props.onTyped('泰泉I线')
    await settled(feedback.popups[0].done('泰泉I线'))
    expect(feedback.popups[0].props.text).toBe('泰泉I线')
    feedback.popups[0].done()
    await correcting
  })

  it.each([
    ['given up', undefined, '泰泉I线', true],
    ['taken back', '500kV泰泉I线021-024号', '500kV泰泉I线021-024号', false],
  ])('shows a corrected text that has arrived without an answer, and is %s', async (_, typed, stands, isOther) => {
    const key = 'POST /User/updateBusiness'
    const ctrl = await detail('malin')
    loseAnswers(key)
    const correcting = ctrl.correct(correctable[0])
    await settled(feedback.popups[0].done('泰泉I线'))
    answer(key)
    feedback.popups[0].done(typed)
    await correcting
    expect([ctrl.sheet.value!.equipName, sheetOf(client.world, 'rwd-work')!.equipName]).toEqual([stands, stands])
    // who has signed hears of it where it is another text now
    expect(!!question()).toBe(isOther)
  })

  it('names who has signed also where the client has ended before the answer to a correction came', async () => {
    const key = 'POST /User/updateBusiness'
    const before = await detail('malin')
    loseAnswers(key)
    void before.correct(correctable[0])
    feedback.popups[0].props.onTyped('泰泉I线')
    await settled(feedback.popups[0].done('泰泉I线'))
    const kept = { ...before.corrections }
    feedback.popups.splice(0)
    answer(key)
    const ctrl = await detail('malin')
    Object.assign(ctrl.corrections, kept)
    const correcting = ctrl.correct(correctable[0])
    feedback.popups[0].done()
    await correcting
    expect(question()?.text).toContain('已签名，请通知其核对修改后的设备名称')
  })

  it('does not take the stored text for a colleague’s after a lost answer and a restart', async () => {
    const key = 'POST /User/updateBusiness'
    const before = await detail('malin')
    answer(key, silence)
    void before.correct(correctable[0])
    await settled(feedback.popups[0].done('泰泉I线'))
    feedback.popups[0].props.onTyped('泰泉II线')
    const kept = { ...before.corrections }
    feedback.popups.splice(0)
    answer(key)
    const ctrl = await detail('malin')
    Object.assign(ctrl.corrections, kept)
    const correcting = ctrl.correct(correctable[0])
    feedback.popups[0].done('泰泉II线')
    await correcting
    expect(ctrl.sheet.value!.equipName).toBe('泰泉II线')
  })

  it('does not send a corrected text where the connection is lost before the stored one is read', async () => {
    const ctrl = await detail('malin')
    answer('POST /User/getGzrwdDetail', silence)
    const correcting = ctrl.correct(correctable[0])
    feedback.popups[0].props.onTyped('泰泉I线')
    await settled(feedback.popups[0].done('泰泉I线'))
    expect([feedback.popups[0].props.text, askedAll('POST /User/updateBusiness')]).toEqual(['泰泉I线', []])
    feedback.popups[0].done()
    await correcting
  })

  it('shows what a colleague has made of a text meanwhile before it is replaced', async () => {
    const ctrl = await detail('malin', { wRemarks: '更换2片' })
    const correcting = ctrl.correct(correctable[1])
    sheetOf(client.world, 'rwd-work')!.wRemarks = '更换2片，缺销钉'
    feedback.popups[0].props.onTyped('更换3片')
    await settled(feedback.popups[0].done('更换3片'))
    expect(await tapQuestion('确定')).toBe('同事已将内容改为：更换2片，缺销钉\n请核对后重新保存。')
    expect([feedback.popups[0].props.text, askedAll('POST /User/updateBusiness')]).toEqual(['更换3片', []])
    feedback.popups[0].done('更换3片，缺销钉')
    await correcting
    expect(ctrl.sheet.value!.wRemarks).toBe('更换3片，缺销钉')
  })

  it('shows it also where what the user was typing has come back after a restart', async () => {
    const before = await detail('malin', { wRemarks: '更换2片' })
    void before.correct(correctable[1])
    feedback.popups[0].props.onTyped('更换3片')
    const kept = { ...before.corrections }
    await settled(feedback.popups[0].done())
    const ctrl = await detail('malin', { wRemarks: '更换2片，缺销钉' })
    Object.assign(ctrl.corrections, kept)
    void ctrl.correct(correctable[1])
    await settled(feedback.popups[0].done('更换3片'))
    expect(question()?.text).toContain('同事已将内容改为：更换2片，缺销钉')
  })

  it('looks for a photo whose answer got lost before it sends it again', async () => {
    const key = 'POST /Image/upload'
    loseAnswers(key)
    const { photos } = await detail('malin')
    await photos.put(localFile('a.jpg'))
    expect(await photos.send()).toBe(0)
    expect(askedAll(key)).toHaveLength(1)
  })

  it('shows a photo once, when it has gone up', async () => {
    const { photos } = await detail('malin')
    await photos.put(localFile('a.jpg'))
    await settled()
    expect(asked('POST /Image/upload')).toEqual({ type: 'rwdJtz', rwdId: 'rwd-work' })
    expect(photos.photos).toMatchObject([{ stored: true }])
  })
})

it('closes security lines and control cards of a sheet that has ended', async () => {
  signIn('zhouqiang')
  sheetOf(client.world, 'rwd-ended')!.ids = ''
  // the sheet has not come yet when the first tile is tapped
  const { ctrl } = openScreen(() => jxgkRecordsCtrl({ item: 'rwd-ended' }))
  async function tap(label: string) {
    await settled(ctrl.tiles.find(tile => tile.label === label)!.open())
    return shownScreen()!
  }
  const wires = { userId: 'u-zhouqiang', rwdId: 'rwd-ended' }
  expect((await tap('接地线')).params.item).toEqual({ ...wires, gpsType: '3' })
  expect((await tap('智能保安线')).params.item).toEqual({ ...wires, gpsType: '4', notAddFlag: 0 })
  expect((await tap('作业控制卡')).name).toBe('zykzkEnd')
  expect(ctrl.memberCount()).toBe(3)
})
