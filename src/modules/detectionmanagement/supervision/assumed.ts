import { alert } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Parameter } from './requests'

/** The values of `detectionResult`. */
export const detectionResults = [
  { value: '1', label: '合格' },
  { value: '2', label: '不合格' },
]

/**
 * What is to be recorded at each tower of a plan; nothing when the server refuses. Only the request that downloads a
 * plan is known to say it.
 */
export async function getParameters(id: string) {
  const url = '/offLineJsjdDay/offLineTowers'
  const answer = await http<{ parametersList?: Parameter[] } | undefined>({ method: 'get', url, params: { id } })
  if (ok(answer, '1')) return asList(answer.t?.parametersList)
  void alert('提示', answer.flag || '未能获取检测参数')
}
