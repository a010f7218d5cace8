// A record, from its first word until the server has it.
//
// `recordDraft` is a record that is made in the field, `keepEntered` any other form. Both have a `keeper`, which writes down
// what is entered (`keptDraft`, `keptPaper`), brings it back, and is the form that `saving` asks. Where a list's button
// saves, there is none.
//
// A tap makes an attempt, which is written down before it goes out (`attemptsOf`). An answer ends it (`ending`). Without one
// it is looked for (`looking`, by one of the `lookUps`), and stands still meanwhile, in a form that nobody can change. What
// its user then reads and can tap (`questions`) stands in a `bar`. He, a later look, or an answer that comes late may still
// end it; and where it has not arrived, it is among the unsent ones until it goes out again.
export * from './keepEntered'
export * from './keptDraft'
export * from './keptPaper'
export * from './recordDraft'
export * from './attempts'
export * from './lookUps'
export * from './saving'
export * from './savingOptions'
