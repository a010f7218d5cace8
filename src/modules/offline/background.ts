import { onComeBack, onSession } from '@/core/start'

// without a network, and before the client's files are on the phone, there is nothing to fetch anyway
const offlineData = () => import('./offlineData').catch(() => undefined)
onSession(async () => (await offlineData())?.afterLogin())
onComeBack(async () => (await offlineData())?.updateTask())
