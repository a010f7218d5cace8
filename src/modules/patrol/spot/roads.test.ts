import { recordIn, road } from '../../../../test/roads'
import { suiShouPaiDetailsCtrl } from '@/domain/spot/suiShouPaiDetails'
import { suiShouPaiForUploadCtrl } from './suiShouPaiForUpload'

road('a spot photo record is audited', {
  as: 'wangfang',
  state: 'suiShouPaiDetails',
  open: () => suiShouPaiDetailsCtrl('spot-1'),
  fill: ({ state }) => (state.opinion = '属实'),
  changes: ({ state }) => (state.opinion = '不属实'),
  save: ({ audit }) => audit(),
  record: 'POST /pat/updateOlvuPatRecord',
  overtakes: world => Object.assign(recordIn(world, 'spot-1'), { auditState: '2', auditUser: 'u-sunhao' }),
})

road('a spot photo record is sent', {
  open: () => suiShouPaiForUploadCtrl('picture'),
  fill: ({ draft }) => (draft.entered.content ||= '塔材缺失'),
  photos: 2,
  next: ({ draft }) => (draft.entered.content = '线下堆土'),
  changes: ({ draft }) => (draft.entered.content = '塔材变形'),
  save: ({ upload }) => upload(),
  record: 'POST /pat/addOlvuPatRecord',
  mayLack: ['patWeather'],
})
