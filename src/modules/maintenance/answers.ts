import { toast } from '@/core/feedback'

/** For `store`: the pages of a paper have their buttons at the top. */
export const sayBelow = (refusal: string) => toast(refusal, 'bottom')
