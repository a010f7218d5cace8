import { onComeBack, onSession } from '@/core/start'

// a first start without a network cannot load `offlineData.ts`, which could not download anything then either
const offlineData = () => import('./offlineData').catch(() => undefined)
onSession(async () => (await offlineData())?.afterLogin())
onComeBack(async () => (await offlineData())?.updateTask())
