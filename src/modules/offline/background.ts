import { onComeBack, onSession } from '@/core/start'

// a first start without a network cannot load this file, and could not download anything either
const offlineData = () => import('./offlineData').catch(() => undefined)
onSession(async () => (await offlineData())?.afterLogin())
onComeBack(async () => (await offlineData())?.updateTask())
