import { shallowRef, watch } from 'vue'
import { loading, toast } from '@/core/feedback'
import { noteSurprise } from '@/core/strayTaps'
import { towerText } from '@/domain/towers/records'
import { type Check, type Dictionary, enter, type Field, noteOf } from '@/kit/form'
import { pickMany } from '@/kit/pick/pickRows'
import { type Classification, type Level, levels, type YsDefect, type YsTower } from './defect'

// The form of an acceptance defect, for its report, its change and its review, with or without a network.

export interface DefectForm<Tower extends YsTower = YsTower> extends Classification {
  tower?: Tower
  towerText: string
  dangerArea: string
  recordFinishRemarks: string
  /**
   * The description as it was last built from the choices. If `recordFinishRemarks` differs from it, the user wrote
   * that himself.
   */
  built?: string
  /** What a failed measurement has found, such as "杆塔倾斜不合格": each description that is built ends with it. */
  finding?: string
  defectType: string
  defectTypeStr: string
  /** In a review: the classification that the reviewer has read, as JSON. The draft keeps it with his own choices. */
  read?: string
}
export interface Entry {
  id: string
  name: string
}
/** The lists below a part kind. */
export type ThirdLevel = Record<'defectiveParts' | 'defectLocation' | 'defectCategory', readonly Entry[]>
/**
 * The library of parts, on a server or on the phone. A list that cannot be had is `undefined`. For `types` and `kinds`
 * the user has been told by then; for the other lists the form tells him.
 */
export interface Library {
  types(): Promise<readonly Entry[] | undefined>
  kinds(typeId: string): Promise<readonly Entry[] | undefined>
  third(kindId: string): Promise<ThirdLevel | undefined>
  points: Dictionary
  defectTypes: Dictionary
}

/** The form of a stored defect, or an empty one. */
export function defectForm<Tower extends YsTower>(defect: Omit<YsDefect, 'id'> = {}, tower?: Tower): DefectForm<Tower> {
  const texts = ['dangerArea', 'recordFinishRemarks', 'defectType', 'defectTypeStr'] as const
  const members = [...levels.flatMap(level => [level, `${level}str`] as const), ...texts]
  const form = Object.fromEntries(members.map(member => [member, String(defect[member] ?? '')]))
  const begun = { ...form, tower, towerText: towerText(tower) } as DefectForm<Tower>
  const beginning = describe(begun)
  const text = begun.recordFinishRemarks
  if (defect.guage && text.startsWith(beginning)) begun.finding = text.slice(beginning.length)
  return { ...begun, built: describe(begun) }
}
export const split = (joined: string) => joined.split(',').filter(Boolean)
/** A defect of the tower's steel needs the number of the steel part. */
const dangerAreaFlag = (form: DefectForm) => split(form.fxbxstr).includes('塔材')
/** Part kinds of which an insulator string has several: the point (具体点位) says which. */
const isJQ = (form: DefectForm) => ['U型挂环', '直角挂板', '耳轴挂板', '屏蔽环', '复合绝缘子'].includes(form.sdsbstr)

/** The standard description. */
export function describe(form: DefectForm) {
  const kind = form.sdsbstr
  // a choice that has the name of the part kind would only repeat it
  const [parts, locations, category] = [form.fxlxstr, form.fxbxstr, form.qxlbstr].map(text =>
    text === kind ? '' : text,
  )
  const pieces = ['金具', '绝缘子'].includes(form.sbbjstr)
    ? [parts, locations, form.sdssstr, kind, category]
    : [parts, kind, locations, form.dangerArea && `[${form.dangerArea}]`, category]
  return towerText(form.tower) + pieces.join('') + (form.finding ?? '')
}
/** Whether the user has written the description himself, in place of the one that was built. */
const isByHand = ({ recordFinishRemarks: text, built }: DefectForm) => !!text.trim() && text !== built
const remarks: Field<DefectForm> = { key: 'recordFinishRemarks', label: '缺陷标准描述', type: 'area', required: true }
/** What the user has added behind a comma to the description that was built. */
export function addedTo({ recordFinishRemarks: text, built }: DefectForm) {
  const rest = built && text.startsWith(built) ? text.slice(built.length) : ''
  return /^[,，;；。(（]/.test(rest) ? rest : ''
}
/**
 * Builds the description anew after a choice. What the user has added behind a comma stays; he is told when words of his own
 * are replaced.
 */
export function setRecordFinishRemarks(form: DefectForm) {
  const added = addedTo(form)
  const ownText = isByHand(form) && !added ? form.recordFinishRemarks : ''
  form.built = describe(form)
  form.recordFinishRemarks = form.built + added
  // what he has typed there stays his entry, and what the server has had there does not become one
  if (added && noteOf(form, 'recordFinishRemarks')) enter(remarks, form, form.recordFinishRemarks)
  // when a draft comes back, `form` ignores writes over the user's entries (see `enterInto`), so it is read back
  if (ownText && form.recordFinishRemarks !== ownText) toast('缺陷标准描述已按所选内容重新生成，请核对', 'bottom')
}
/**
 * Puts the number of the steel part into the description. A description of the user's own stays. If it happens to equal
 * the new standard text, it counts as standard from now on.
 */
function addNumber(form: DefectForm) {
  if (isByHand(form) && !addedTo(form)) form.built = describe(form)
  else setRecordFinishRemarks(form)
}

/** What is chosen below a part kind, each by itself. Only steel parts have a number. */
export const choices = [
  ['fxlx', 'fxlxstr'],
  ['fxbx', 'fxbxstr', 'dangerArea'],
  ['sdss', 'sdssstr'],
  ['qxlb', 'qxlbstr'],
] as const

/** A tower as the form holds it. */
export const ofTower = <Tower extends YsTower>(tower: Tower) => ({ tower, towerText: towerText(tower) })

export const noTower = (form: DefectForm): Check => [!form.tower, '请选择杆塔！']
/** What a defect needs to be submitted, but for its photos. */
export function defectGaps(form: DefectForm, { descriptionFirst = false } = {}): Check[] {
  const number: Check = [dangerAreaFlag(form) && !form.dangerArea.trim(), '请填写塔材编号！']
  const description: Check = [!form.recordFinishRemarks.trim(), '请填写缺陷标准描述！']
  return [
    noTower(form),
    [!form.sbbj, '请选择部件类型！'],
    [!form.sdsb, '请选择部件种类！'],
    ...(descriptionFirst ? [description, number] : [number, description]),
  ]
}

const offers = (entries?: readonly Entry[]) => entries?.map(({ id: value, name: label }) => ({ value, label }))
/** Rows to choose from. Without any, the user is told so, and no list opens. */
function orTell<T>(rows: readonly T[] | undefined, none: string) {
  if (rows?.length === 0) toast(none, 'bottom')
  return rows?.length ? rows : undefined
}
export const classification = [...levels.flatMap(level => [level, `${level}str`] as const), 'dangerArea'] as const
/** Members that count as entered together: a part kind means nothing without its part type. */
const together = [...classification, 'read'] as const
/** What follows from the choice of a level: those below it are emptied. */
const emptying =
  (...below: Level[]) =>
  (form: DefectForm) => {
    for (const level of below) Object.assign(form, { [level]: '', [`${level}str`]: '' })
    form.dangerArea = ''
    setRecordFinishRemarks(form)
  }

/** The fields below the tower. `form` returns the form that is shown: its part kind decides what they offer. */
export function defectFields(library: Library, form: () => DefectForm): Field<DefectForm>[] {
  const loaded = shallowRef<{ kindId: string; lists: ThirdLevel }>()
  /** The lists below the chosen part kind, once they are there. */
  const lists = () => (loaded.value?.kindId === form().sdsb ? loaded.value.lists : undefined)
  const lacksChoices = () => Object.values(lists() ?? {}).some(list => !list.length)
  async function initFQ(kindId: string) {
    const answer = await library.third(kindId)
    if (answer && kindId === form().sdsb) loaded.value = { kindId, lists: answer }
  }
  watch(
    [form, () => form().sdsb] as const,
    ([now, kindId], [before]) => {
      if (!kindId) return
      // the same form object: the user has chosen the kind. A new one: the form was filled anew, e.g. from a draft
      const hasChosen = now === before
      // a field whose list is empty goes, and those below it move up: the screen is covered until that has happened
      if (hasChosen) return loading(() => initFQ(kindId))
      // no overlay here: without signal it would stay. If fields do move, a tap made at that moment is dropped
      return initFQ(kindId).then(() => lacksChoices() && noteSurprise())
    },
    { immediate: true },
  )
  /** Lists that did not come with the part kind are asked for again at a tap. */
  async function entries(list: keyof ThirdLevel) {
    if (!lists() && form().sdsb) await initFQ(form().sdsb)
    if (!lists()) toast('暂无数据!', 'bottom')
    return lists()?.[list]
  }
  const level = (key: Level, label: string) =>
    ({ key, label, labelKey: `${key}str`, together, changed: setRecordFinishRemarks }) as const
  /** A field whose list depends on the part kind. It goes once that list has come and is empty. */
  const ofKind = (key: Level, label: string, list: keyof ThirdLevel): Field<DefectForm> => ({
    ...level(key, label),
    when: defect => !!defect[key] || (!!defect.sdsb && lists()?.[list].length !== 0),
  })
  const several = (key: Level, title: string, list: keyof ThirdLevel): Field<DefectForm> => ({
    ...ofKind(key, title, list),
    async choose(defect) {
      const rows = await loading(() => entries(list))
      if (!rows) return
      const chosen = split(defect[key]).flatMap(id => rows.find(row => String(row.id) === id) ?? [])
      const ticked = await pickMany({ title, rows, chosen, label: row => row.name, mayBeNone: true })
      return ticked && { [key]: ticked.map(row => row.id).join(), [`${key}str`]: ticked.map(row => row.name).join() }
    },
  })

  return [
    {
      ...level('sbbj', '部件类型'),
      required: true,
      offers: async () => orTell(offers(await library.types()), '该选项没值!'),
      changed: emptying('sdsb', 'fxlx', 'fxbx', 'sdss', 'qxlb'),
    },
    {
      ...level('sdsb', '部件种类'),
      required: true,
      offers: async ({ sbbj }) => orTell(sbbj ? offers(await library.kinds(sbbj)) : [], '该选项没值!'),
      changed: emptying('fxlx', 'fxbx', 'sdss', 'qxlb'),
    },
    several('fxlx', '缺陷部位', 'defectiveParts'),
    { ...several('fxbx', '缺陷位置', 'defectLocation'), empties: ['dangerArea'] },
    { key: 'dangerArea', label: '塔材编号', required: true, when: dangerAreaFlag, together, changed: addNumber },
    {
      ...level('sdss', '具体点位'),
      when: defect => isJQ(defect) || !!defect.sdss,
      offers: async () => orTell((await library.points()) ?? [], '暂无数据!'),
    },
    {
      ...ofKind('qxlb', '缺陷类别', 'defectCategory'),
      offers: async () => orTell(offers(await entries('defectCategory')), '暂无数据!'),
    },
    {
      key: 'defectType',
      label: '缺陷性质',
      labelKey: 'defectTypeStr',
      offers: async () => orTell((await library.defectTypes()) ?? [], '暂无数据!'),
    },
    remarks,
  ]
}
