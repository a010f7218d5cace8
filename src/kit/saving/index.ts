// What keeps and saves a record.
export * from '@/kit/draft/keepEntered'
export * from '@/kit/draft/keptDraft'
export * from '@/kit/draft/keptPaper'
export * from '@/kit/draft/recordDraft'
export * from './attempts'
export * from './lookUps'
export * from './saving'
export * from './savingOptions'
