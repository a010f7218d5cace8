// The photos and other files of a form.
export * from './attachment'
export * from './destinations'
export * from './draftFiles'
export * from './jpegText'
export * from './photoGroup'
export * from './photoList'
export * from './sendCovered'
