import { context } from '@/core/context'
import { type Kind, kindIn } from '@/domain/measure/definition'
import { allKinds, definitionOf } from '@/domain/measure/definitions'
import { closing, type Measurement, type Part, verdicts } from '@/domain/measure/measurement'
import { isOfKind, type KindName } from '@/domain/measure/measurementKinds'
import type { MeasureScreen } from '@/domain/measure/measureScreen'
import { phone } from '@/domain/measure/phone'
import type { Saved } from '@/domain/measure/phoneStore'
import { lineAndTower } from '@/domain/measure/places'
import { textOf } from '@/kit/form'

export function localDetailCtrl({ code, item }: { code: KindName; item: Saved<Measurement> }) {
  // both instruments for a crossing share the screen
  const kinds = allKinds.filter(({ phoneDetail }) => phoneDetail === definitionOf(code).phoneDetail)
  return localDetail(kinds.find(kind => isOfKind(kind, item)) ?? kinds[0], item)
}

/** A measurement that waits on the phone: it is only shown, by the fields of its form. */
export function localDetail<R extends Measurement, Item>(definition: Kind<R, Item>, item: Saved<R>): MeasureScreen<R> {
  const kind = kindIn(definition, definition.offline!)
  // the phone lists the user's own measurements only: he has taken this one
  const inspectionDate = item.inspectionDate || item.createDate
  const record: Saved<R> = { ...item, examinerName: context.user.empName, inspectionDate }
  const parts = kind.parts?.(record) ?? []
  /** What was saved is shown, and not reckoned anew. */
  const asSaved = (part: Part<R>) => ({
    ...part,
    fields: part.fields.map(field => (textOf(record[field.key]) ? { ...field, computed: undefined } : field)),
  })
  // of a tower or a span that has left the phone since only the id is known, which tells the user nothing
  const place = (kind.place ?? lineAndTower<R>(phone)).map(field => ({ ...field, knownOnly: !!field.labelKey }))
  const shown = [
    { title: '测量位置', fields: [...place, ...(kind.placeFacts ?? [])] },
    ...(kind.shows?.(parts) ?? parts),
    closing as Part<R>,
  ].map(asSaved)
  return {
    title: kind.titles.detail,
    record,
    parts: () => shown,
    verdict: kind.storedVerdict && (() => kind.storedVerdict!(record as Saved<R> & Item) ?? verdicts().of(false)),
  }
}
