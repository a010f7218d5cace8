const colors: Record<string, string> = { 1: '#5EBB90', 2: '#EFB151', 3: '#E94A87' }
/** The colour of an alarm work order; one of another level has none. */
export const levelColor = (orderLevel?: string | number) => colors[orderLevel ?? '']
