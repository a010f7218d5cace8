import { computed, reactive, shallowRef } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { showToastTop } from '@/core/feedback'
import { ask, back } from '@/core/screens'
import { keepEntered, stepTaken } from '@/kit/saving'
import { loadOnce } from '@/kit/load'
import { cloudRead, cloudSave } from '../cloud'
import { isMe } from '@/kit/signature/whose'
import { cardSteps, submitting, title, unsigned } from './card'
import type { Card } from './requests'

/** The `jdStatus` of a card that the work leader has signed too. */
const countersigned = '2'

/** A card as the cloud keeps it; with `signing` the work leader adds his signature. */
export function dgDwShenHeDetailCtrl({ item, signing }: { item: Card; signing?: boolean }) {
  const readCard = () => cloudRead<Card>('dgDwRecordDetail', { id: item.id })
  const card = shallowRef(item)
  const state = loadOnce(async () => {
    const stored = await readCard()
    card.value = stored ?? item
    return !!stored
  })
  /** What the work leader signs now. The checker's signature is in the card already. */
  const message = reactive<Pick<Card, 'workLeaderSign' | 'workLeaderSignDateStr'>>({})
  const kept = keepEntered({ message }, { state, step: () => card.value.jdStatus })
  const isCountersigned = computed(() => String(card.value.jdStatus) === countersigned)

  const save = kept.saving({
    wait: submitting,
    about: () => item.id,
    send() {
      const body = { id: item.id, jdStatus: countersigned, jdkNumber: card.value.jdkNumber, ...message }
      return cloudSave('saveDgwRecord', body, { deed: '签名', lost: ['失败', '失败，请稍后尝试重新上传'] })
    },
    lookUp: stepTaken({
      sent: () => ({ status: card.value.jdStatus, sign: message.workLeaderSign }),
      from: ({ status }) => status,
      async now({ sign }) {
        const stored = await readCard()
        const isOwn = stored?.workLeaderSign === sign
        return stored && { record: stored, at: stored.jdStatus, isOwn }
      },
    }),
    settled: () => showToastTop('签名成功!'),
    leave: back,
  })
  const saveRecord = save.by(async () => (message.workLeaderSign ? save() : showToastTop(unsigned)))

  return {
    title: signing ? `${title}签名` : title,
    state,
    card,
    message,
    steps: computed(() => {
      const { workLeader, workLeaderName } = card.value
      const at = isCountersigned.value ? 2 : 1
      return cardSteps(card.value, { at, mine: isMe(workLeader, workLeaderName) })
    }),
    maySign: computed(() => !!signing && state.ready && !isCountersigned.value),
    async signUser() {
      const { workLeader: id, workLeaderName: name } = card.value
      const image = await ask('dgDwSignUser', { title: '工作负责人签名', whose: { id, name } })
      if (image) Object.assign(message, { workLeaderSign: image, workLeaderSignDateStr: getNowFormatDate() })
    },
    saveRecord,
  }
}
