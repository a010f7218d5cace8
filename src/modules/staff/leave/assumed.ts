import { context } from '@/core/context'
import { type Photo, toRecord } from '@/kit/photos'
import { type Leave, type LeaveForm, olvuApplyApp } from './application'

/** What the client assumes of the leave workflow; see docs/servers/. */

const formParams = ({ id = '', taskId = '' }: Leave) => ({ id, taskId, userId: context.user.id })
export const loadForm = (leave: Leave) => olvuApplyApp<LeaveForm | undefined>('rsApplyForm', formParams(leave))

/** The roles of those who can decide after the present approver, where the server has named nobody. */
export const higherApprovers = 'yjzjsy,yjzfzr,yjzr'

/** A picture goes up when it is added, and belongs to the application from then on. */
export const attachments = (leave: () => Leave) =>
  toRecord<Photo>({
    url: '/Image/upload',
    mime: 'image/jpeg',
    accepted: 'unrefused',
    owner: () => leave().id ?? '',
    when: 'now',
    fields: () => ({ type: 'olvuApply', id: leave().id }),
    listed: () => ({ method: 'post', url: '/olvuApplyApp/rsApplyForm', params: formParams(leave()) }),
  })
