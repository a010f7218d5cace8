import type { ScreenTable } from '@/core/screenTable'

/**
 * Each feature has its table of screens in a file `screens.ts` and is found by it. All tables load with the home, so a
 * table imports nothing but types and what makes its rows.
 */
export const tables = Object.values(
  import.meta.glob<ScreenTable>('./**/screens.ts', { import: 'screens', eager: true }),
)
