import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, confirm, loading, once, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { type Answers, back, whetherShown } from '@/core/screens'
import { commaList, storeQuery, scanLabel } from '@/domain/material/labels'
import { type Place, spaceCascade } from '../labels/spaces'
import { loadOnce } from '@/kit/load'
import type { InboundRow } from './requests'

export interface SpaceParams extends Answers<Pick<InboundRow, 'huoweiId' | 'huoweiName' | 'kuquId' | 'kuquName'>> {
  /** The material of each row that is to be placed. */
  mIds: string[]
  rkType: string
}
type NamedPlace = Place & { areaName?: string; shelvesName?: string; csName?: string }

/** The user chooses a cargo space for rows of an inbound: among the recommended, by area and shelf, or by its label. */
export function chooseHuoweiCtrl({ mIds, rkType, answer: leaveWith = back }: SpaceParams) {
  // "1" asks for spaces of the scrap store
  const scope = { bfCheck: rkType === '06' ? '1' : '0', userId: context.user.id, wzRkType: rkType }
  const here = whetherShown()
  const cascade = spaceCascade({
    first: true,
    params: scope,
    noSpaces: '该货架下无货位！',
    shelvesLost: () => here() && alert('提示', '网络不稳定，请重新入库!'),
  })
  const { place, nameOf } = cascade

  const recommended = shallowRef<NamedPlace[]>([])
  const state = loadOnce(async () => {
    const answer = await http<NamedPlace[]>(storeQuery('/Material/getCargoByMId', { mIds: commaList(mIds), ...scope }))
    if (ok(answer, '0')) recommended.value = asList(answer.t)
    else toast('无推荐货位', 'bottom')
    if (!cascade.lists.mwaId) void cascade.loadAreas()
  })
  const show = (wanted: Place) => loading(() => cascade.show(wanted))

  return {
    state,
    recommended,
    place,
    fields: cascade.fields,
    isChosen: ({ spaceId }: Place) => String(spaceId) === place.spaceId,
    checkOne: show,
    saoma: once(async () => {
      const label = await scanLabel()
      if (!label) return
      const request = storeQuery('/Material/findByCodeList', { twoDcodeId: label.id, ...scope })
      const answer = await loading(() => http<NamedPlace[] | undefined>(request))
      const [scanned] = asList(answer.t)
      if (scanned) await show(scanned)
      else if (ok(answer, '1')) void alert('提示', '请选择当前登录人所属站点下的货位')
      else void alert('货位不可用', '该货位不可用')
    }),
    save: once(async () => {
      const { spaceId: huoweiId, mwaId: kuquId } = place
      // "继续" means to go on choosing
      if (huoweiId) leaveWith({ huoweiId, huoweiName: nameOf('spaceId'), kuquId, kuquName: nameOf('mwaId') })
      else if (!(await confirm('提示', '您还没有选择货位，是否继续?', { ok: '确认', cancel: '返回' }))) back()
    }),
  }
}
