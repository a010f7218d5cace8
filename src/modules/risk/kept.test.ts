import { reviewCtrl } from './review/review'
import { keptForm } from '../../../test/forms'
import { tapSheet } from '../../../test/client'
import { batchShenheCtrl } from './review/batchShenhe'
import { reviews } from './review/reviews'

const item = 'danger-l-qd-002'
const batch = { item: `${item},`, type: 2, page: 'recordUpgradesShenHe' } as const

keptForm("a reviewer's classification, opinion and answers", {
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
})
keptForm('the answers for a batch', {
  as: 'wangfang',
  state: 'batchShenheUpgrades',
  params: batch,
  open: () => batchShenheCtrl(batch),
  fill: ({ groups }) => groups.choose(groups.groups[0], '1'),
  entered: ({ groups }) => groups.getValue(),
})
