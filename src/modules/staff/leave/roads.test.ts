import { shot, type Road, walkRoads } from '../../../../test/roads'
import { feedback } from '@/core/feedback'
import { rsApplyFormCtrl } from './rsApplyForm'

const roads: Road<ReturnType<typeof rsApplyFormCtrl>>[] = [
  {
    name: 'somebody applies for leave, with a picture',
    from: 'rsApplyList',
    open: () => rsApplyFormCtrl(''),
    async fill({ state, apply, more, added }) {
      if (!state.ready) await state.again()
      Object.assign(apply, { applyType: '2', applyStart: '2027-02-01', applyEnd: '2027-02-03' })
      if (!added.photos.length && !more.fileList?.length) await added.put(shot(), { source: 'camera' })
    },
    save: ({ submitApply }) => submitApply(),
    meets() {
      const [picker] = feedback.popups
      picker?.done([picker.props.rows[0]])
    },
    record: 'POST /olvuApplyApp/rsApplySave',
  },
]

walkRoads(roads)
