import { computed, reactive, shallowRef, watch } from 'vue'
import { alert } from '@/core/feedback'
import type { Member } from '@/domain/pick/staff'
import { keepEntered, type KeptForm } from '@/kit/saving'
import { type Field, timesGoOn } from '@/kit/form'
import { pagedList, type Refusal } from '@/kit/list'
import { loadOnce } from '@/kit/load'
import { type Ticks, ticks } from '@/kit/ticks/ticks'
import { commaList } from '../requests'

/** A tower or a channel that can be ticked. */
export interface Place {
  id: string
  /** The tower's number, or the channel's first and last. */
  number: string
  /** Patrolled already: it cannot be taken off the task. */
  finished?: boolean
}
/** The places of one plan or line. */
export interface Group {
  id: string
  name: string
  voltage?: string
  places: Place[]
}
export type TickedGroup = Group & { ticks: Ticks<Place> }

/** What the fields of the forms hold. */
export interface Entries {
  startDateStr: string
  endDateStr: string
  remarks: string
  workContent?: string
  workContentStr?: string
  officeid?: string
  officeName?: string
  /** The supervising responsible person; the server spells it so. */
  conyrolUserId?: string
  conyrolUserName?: string
  sendSms?: string
}
/** All that the user has given when he submits. */
export interface Filled extends Entries {
  /** The groups with ticked places, and of their places only those. */
  groups: Group[]
  selectedCanrurenIds: string
}

/** What differs between the forms that dispatch or change a task. */
export interface TaskRules {
  title: string
  /** The ids of what the form is opened for, such as the plans that were ticked: by them it finds again what was begun. */
  of: string
  /** What cannot be changed in the form. `ticked` are the ticked places, once the user has changed any. */
  facts?: (ticked?: Place[]) => [label: string, value: unknown][]
  start: Entries
  /** On the page: `first`, the places, `team`, the participants, `last`. */
  fields: { first?: Field<Entries>[]; team?: Field<Entries>[]; last: Field<Entries>[] }

  /** Loads the places that can be ticked, by plan or line. */
  groups: () => Promise<Group[]>
  /**
   * How the page draws them: a plan opens at a tap, a line has blocks of twenty towers, in which a finger may "slide" over
   * those that it ticks. Left out, they stand side by side.
   */
  placesBy?: 'plan' | 'line' | 'slide' | 'channel'
  /** Puts the places into a panel, which is open or closed at first. */
  placesPanel?: 'open' | 'closed'
  /** Loads those who can take part. Called again when the team changes. */
  people: (entries: Entries) => Promise<Member[] | Refusal>
  /** The people have a "全选". */
  canTickAllPeople?: boolean
  peopleOptional?: boolean
  /** Of a task that is changed: the places and the participants that it has. The names are one text, "李伟、王芳". */
  present?: { placeIds: string[]; userIds: string[]; userNames?: string }

  /** The first that fails is said in an alert. */
  checks: (filled: Filled) => [failed: boolean, title: string, text: string][]
  /** Makes the function that asks, sends, says how it went, and leaves when it is done. `by` is that of its save. */
  sending: (kept: KeptForm) => { send: (filled: Filled) => Promise<void>; by: ReturnType<KeptForm['saving']>['by'] }
}

/** The places in blocks of twenty. Each is titled with its first and its last number. */
export const fengeList = (places: Place[]) =>
  Array.from({ length: Math.ceil(places.length / 20) }, (_, index) => {
    const block = places.slice(index * 20, index * 20 + 20)
    return { title: `#${block[0].number}至#${block.at(-1)!.number}`, places: block }
  })

const byId = (row: { id: string }) => row.id

/**
 * What the user has ticked and unticked since the form was opened with the ticks `before`. Kept like this, a tower that
 * a colleague has added meanwhile stays on the task.
 */
const changedTicks = (before: () => string[], ticked: { keys: string[] }) =>
  computed({
    get: () => [ticked.keys.filter(key => !before().includes(key)), before().filter(key => !ticked.keys.includes(key))],
    set: ([added, removed]) => (ticked.keys = [...before().filter(key => !removed.includes(key)), ...added]),
  })

export type TaskForm = ReturnType<typeof taskForm>
/** The one form behind periodic, special and supervision tasks, and behind their changes. */
export function taskForm(rules: TaskRules) {
  const entries = reactive({ ...rules.start })
  const { placeIds = [], userIds = [], userNames = '' } = rules.present ?? {}
  // a new task that is left open overnight goes on to today: else it would be overdue as soon as it is sent
  timesGoOn(() => !rules.present && entries, ['startDateStr', 'endDateStr'])

  const groups = shallowRef<TickedGroup[]>([])
  let placesBefore: string[] = []
  const state = loadOnce(async () => {
    groups.value = (await rules.groups()).map(group => {
      const placeTicks = ticks(() => group.places, { key: byId })
      placeTicks.keys = group.places.map(byId).filter(id => placeIds.includes(id))
      return { ...group, ticks: placeTicks }
    })
    placesBefore = placeKeys.keys
  })
  const tickedPlaces = () => groups.value.flatMap(group => group.ticks.chosen)

  const people = pagedList(() => rules.people(entries))
  /** Participants whom the list does not offer, as they are of another team. They stay on the task. */
  const unlisted = () => userIds.filter(id => !people.rows.some(person => person.id === id))
  const participantIds = () => [...unlisted(), ...participants.chosen.map(person => person.id)]
  function participantLabel() {
    const names = userNames.split(/[、，,]/).filter(Boolean)
    if (!people.rows.length) return names.join('、')
    // names and ids have the same order. Where one is missing, nobody knows whose the others are
    const unlistedNames = names.length === userIds.length ? unlisted().map(id => names[userIds.indexOf(id)]) : []
    return [...unlistedNames, ...participants.chosen.map(person => person.empName)].join('、')
  }
  // "全选" stays on while single people are unticked after it
  const participants = ticks(() => people.rows, { key: byId, allStaysOn: true })
  participants.keys = userIds
  watch(
    () => entries.officeid,
    (_, before) => {
      // without a team nobody was ticked, except where the user's entries come back
      if (before) participants.clear()
      void people.restart()
    },
  )

  /** The ticked places, each under its plan or line: a tower may stand in two plans. */
  const placeKeys = {
    get keys() {
      return groups.value.flatMap(group => group.ticks.keys.map(id => `${group.id} ${id}`))
    },
    set keys(keys) {
      for (const { id, places, ticks } of groups.value)
        ticks.keys = places.map(byId).filter(placeId => keys.includes(`${id} ${placeId}`))
    },
  }
  const places = changedTicks(() => placesBefore, placeKeys)
  const participation = changedTicks(() => userIds, participants as { keys: string[] })
  const kept = keepEntered({ entries, places, participation }, { state, name: `${rules.title}_${rules.of}` })
  const { send, by } = rules.sending(kept)

  return {
    rules,
    entries,
    state,
    groups,
    people,
    participants,
    facts: () => rules.facts?.(places.value.flat().length ? tickedPlaces() : undefined) ?? [],
    towerLabel: () =>
      tickedPlaces()
        .map(place => `#${place.number}`)
        .join('、'),
    participantLabel,
    tapPlan(plan: Group) {
      if (!plan.places.length) void alert(rules.title, '本线路任务已下达，请选择其他任务？')
    },
    tapPlace(group: TickedGroup, place: Place) {
      if (place.finished) return void alert('温馨提示', '已完成的杆塔不可取消')
      group.ticks.tap(place)
    },
    submit: by(async () => {
      const chosen = groups.value.map(({ ticks, ...group }) => ({ ...group, places: ticks.chosen }))
      const filled: Filled = {
        ...entries,
        groups: chosen.filter(group => group.places.length),
        selectedCanrurenIds: commaList(participantIds()),
      }
      const [, title, text] = rules.checks(filled).find(([failed]) => failed) ?? []
      if (text) return void alert(title!, text)
      if (!people.loaded || people.failed) {
        // a load that is on its way would begin anew with each tap
        if (!people.loading) void people.retry()
        return void alert(rules.title, '参与人还没有加载出来，请重试')
      }
      await send(filled)
    }),
  }
}
