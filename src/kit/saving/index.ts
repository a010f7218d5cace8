// What keeps and saves a record.
export * from './keepEntered'
export * from './keptDraft'
export * from './keptPaper'
export * from './recordDraft'
export * from './attempts'
export * from './lookUps'
export * from './saving'
export * from './savingOptions'
