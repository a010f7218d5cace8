/*
 * Supplies sub-span measurements of four stretches each, as rows that share a span and a time, for
 * the list and the detail screen.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const entry = { time_span_id: 'span-l-ds-001', create_date: '2026-10-16 10:20:00', result: '2' }
/**
 * The detail screen finds its rows by span and time, so its sample must pass the same
 * `create_date` here as its `item` has.
 */
const rows = (create_date: string) => ({
  olvu_time_span_record_real: ['79.4', '119', '112.6', '79.9'].map((s_distance, at) => ({
    ...entry,
    id: `real-${create_date}-${at}`,
    create_date,
    s_name: String(at + 1),
    s_distance,
  })),
})

export const samples: Samples<typeof screens> = {
  offline_timeSpanList: { downloaded: true, rows: rows('2026-10-15 15:05:00') },
  offline_timeSpanDetail: {
    downloaded: true,
    rows: rows(entry.create_date),
    params: { item: { ...entry, id: 'real-1', lineName: '110kV东山线', towerNo: '001 -- 002' } },
  },
}
