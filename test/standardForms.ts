import { expect } from 'vitest'
import { feedback } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import type { Life } from '@/core/screens'
import type { Entry } from '@/domain/detection/kinds'
import { type StandardCode, type StandardFamily, standardKinds } from '@/domain/detection/standardKinds'
import { enter, type Field, fill } from '@/kit/form/fields'
import type { DetectionForm } from '@/modules/detection/frame/detectionForm'
import type { Detection } from '@/modules/detection/frame/formTable'
import { standardFormCtrl } from '@/modules/detection/standard/standardForm'
import { client, localFile, openScreen, settled, tapSheet } from './client'

/** The standard detection forms, as a user fills them. Tests know a kind by its name in the requests. */
export type { StandardFamily as Family }
export const codeOf = (family: StandardFamily) =>
  (Object.keys(standardKinds) as StandardCode[]).find(code => standardKinds[code].family === family)!
export const at = (towerNo: string): Entry => ({
  show: '0',
  voltageGrade: '220',
  lineId: 'l-qd',
  lineName: '220kV泉东线',
  towerId: `l-qd-${towerNo}`,
  towerNo,
})

export const open = (family: StandardFamily, entry?: Entry, life?: Life) =>
  openForm(() => standardFormCtrl({ code: codeOf(family), entry }), life)

/** The same for a form of any kind. */
export async function openForm<R extends Detection>(controller: () => DetectionForm<R>, life?: Life) {
  const { ctrl, leave } = openScreen(controller, life)
  await settled()
  const field = (key: string) => ctrl.table.parts.flatMap(part => part.fields).find(one => one.key === key)!
  return Object.assign(ctrl, {
    leave,
    field,
    choose: (key: string, ...labels: string[]) => choose(field(key), ctrl.record, ...labels),
    type: (texts: Record<string, string>) =>
      Object.entries(texts).forEach(([key, text]) => enter(field(key), ctrl.record, text)),
    async save() {
      ctrl.submit().catch((failure: unknown) => expect(failure).toBeInstanceOf(RequestFailed))
      await settled()
    },
    async shoot(key: string, name: string) {
      client.script['Camera takePicture'] = () => localFile(name)
      void ctrl.photo(key).add()
      await tapSheet('相机')
      await settled()
    },
  })
}
/** Taps a field, and then those texts in the sheets and lists that follow. */
export async function choose<R extends object>(field: Field<R>, record: R, ...labels: string[]) {
  await settled(fill(field, record))
  for (const label of labels) {
    const list = feedback.popups.at(-1)
    if (list) list.done(list.props.rows.filter((row: object) => list.props.label(row) === label))
    await (list ? settled() : tapSheet(label))
  }
}
/** The short words that cover the screen, the latest last. */
export const notices = () => feedback.overlays.filter(one => one.still).map(one => one.text)
