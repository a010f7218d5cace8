import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert, confirm } from '@/core/feedback'
import { http } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { goHome, gotoDetail, returnTo } from '@/core/screens'
import { keepEntered } from '@/kit/saving'
import type { Field } from '@/kit/form'
import { listScreen } from '@/kit/list'
import { post, scanItem, type ScannedItem } from './requests'

async function scan() {
  const item = await scanItem()
  if (item) gotoDetail('materialVisualInspectionInfo', item)
}
export const scanVisualInspectionInfoCtrl = () =>
  listScreen({
    title: '工器具外观检查',
    pages: async () => [],
    empty: '扫描工器具上的二维码，填写检查情况和结论',
    buttons: () => [{ label: '扫码', look: 'main', icon: 'scan', run: scan }],
  })

/** The user writes down what he has seen on a tool. */
export function materialVisualInspectionInfoCtrl(item: ScannedItem) {
  const form = reactive({ jcContent: '', jcResult: '' })
  const fields: Field<typeof form>[] = [
    { key: 'jcContent', label: '检查情况', type: 'area', required: true },
    { key: 'jcResult', label: '检查结论', type: 'area', required: true },
  ]
  // all tools of one model share an `id`
  const send = keepEntered({ form }, { name: `materialVisualInspectionInfo ${item.mcrId}` }).saving({
    async send() {
      const params = { ...form, mCId: item.mcrId, operaterId: context.user.id }
      const answer = await http(post('/Material/saveVisualInspection', params))
      return hasStored(answer, '0') || void alert('系统错误', withReason('保存失败，请重试', answer))
    },
    async settled() {
      if (await confirm('保存成功', '请继续添加或退出')) returnTo('scanVisualInspectionInfo')
      else goHome()
    },
  })
  return {
    form,
    fields,
    save: send.by(async () => {
      if (!form.jcResult.trim()) return void alert('请输入检查结论', '检查结论不可为空')
      if (!form.jcContent.trim()) return void alert('请输入检查情况', '检查情况不可为空')
      await send()
    }),
  }
}
