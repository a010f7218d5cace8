import { reviewCtrl } from './review/review'
import { form, walkForms } from '../../../test/forms'
import { tapSheet } from '../../../test/client'
import { batchShenheCtrl } from './review/batchShenhe'
import { reviews } from './review/reviews'

const item = 'danger-l-qd-002'
const batch = { item: `${item},`, type: 2, page: 'recordUpgradesShenHe' } as const

walkForms([
  [
    "a reviewer's classification, opinion and answers",
    form({
      as: 'wangfang',
      state: 'defectsUpgradesShenHeDetail',
      params: { item, type: '2' },
      open: () => reviewCtrl(reviews.upgraded, { item, type: '2' }),
      async fill({ chain, texts, groups }) {
        void chain.select('sdss')
        await tapSheet('线路本体')
        texts.opinion = '尽快更换'
        await groups.load(['RECORD_TYPE_SH'])
        groups.choose(groups.groups[0], '1')
      },
      entered: ({ chain, texts, groups }) => [chain.rows().map(({ text }) => text), texts.opinion, groups.answers],
    }),
  ],
  [
    'the answers for a batch',
    form({
      as: 'wangfang',
      state: 'batchShenheUpgrades',
      params: batch,
      open: () => batchShenheCtrl(batch),
      fill: ({ groups }) => groups.choose(groups.groups[0], '1'),
      entered: ({ groups }) => groups.getValue(),
    }),
  ],
])
