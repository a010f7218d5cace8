import { computed, shallowRef } from 'vue'
import { pick } from '@/core/feedback'
import { goto } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import { isMe } from '@/kit/signature/whose'
import type { AssumedReviewRecord } from '../assumed'
import { editions, isOver, type OfEdition, onCloud, type Order, orderProgress, say } from './order'
import { orderRequests } from './requests'

export interface DetailParams extends OfEdition {
  id: string
  status: string
}

/** The records of the steps: submission, reviews, permit, end. */
type Block = 'tjjl' | 'shjl' | 'xkjl' | 'zjjl'
/** The records that are shown at each status of an order; `statusNames` has the codes in words. */
const cityBlocks: Record<string, Block[]> = {
  '02': ['shjl'],
  '03': ['shjl'],
  '04': ['shjl', 'xkjl'],
  '05': ['shjl', 'xkjl', 'zjjl'],
}
const cloudBlocks: Record<string, Block[]> = {
  '01': ['tjjl', 'shjl'],
  '02': ['tjjl', 'shjl'],
  '03': ['tjjl', 'shjl'],
  '04': ['tjjl', 'shjl', 'xkjl'],
  '05': ['tjjl', 'shjl', 'xkjl', 'zjjl'],
  '06': ['tjjl', 'shjl', 'xkjl'],
}
const changeTypes = [
  { label: '工作任务变更', changeType: 2 },
  { label: '延期变更', changeType: 1 },
] as const

/** One order with the steps that it has been through, and the ways to end and to change it. */
export function gzrwdDetailCtrl(params: DetailParams) {
  const { id, status } = params
  const cloud = onCloud(params)
  const server = orderRequests(params)
  const gzrwdxx = shallowRef<Order[]>([])
  const gzrwdshjl = shallowRef<AssumedReviewRecord[]>([])
  const order = computed(() => gzrwdxx.value.at(0))

  const loading = loadOnce(async () => {
    const rows = (await server.order(id, status)) ?? []
    gzrwdxx.value = cloud ? rows.slice(0, 1) : rows
    return rows.length > 0
  })
  const reviews = loadOnce(async () => {
    gzrwdshjl.value = (await server.reviews(id, status)) ?? []
    return gzrwdshjl.value.length > 0
  })

  function gotozj() {
    const { planStartDate, planEndDate, lineName, workContent } = order.value ?? {}
    goto(editions[params.edition].end, { id, status, planStartDate, planEndDate, lineName, workContent })
  }
  async function gotochangeWorkTask() {
    const item = order.value
    if (!item) return
    if (String(item.changeFlag) !== '1') return say('工单仅允许变更一次！')
    const type = await pick('选择变更类型', changeTypes, ({ label }) => label)
    if (type) goto('provinceChangeWorkTask', { item, changeType: type.changeType })
  }

  const isPermitted = status === '04'
  return {
    loading,
    reviews,
    gzrwdxx,
    gzrwdshjl,
    order,
    progress: computed(() =>
      orderProgress(
        { ...order.value, status },
        isPermitted && isMe(order.value?.workLeader, order.value?.workLeaderName),
      ),
    ),
    blocks: (cloud ? cloudBlocks : cityBlocks)[status] ?? [],
    mayEnd: isPermitted,
    mayChange: cloud && !isOver({ status }),
    gotozj,
    gotochangeWorkTask,
  }
}
