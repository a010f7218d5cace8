import { computed, reactive, ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { pick, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import type { Line, MapTower } from '@/domain/towers/records'
import { contains } from '@/kit/list'
import { loadOnce, unrefused, unrefusedBare } from '@/kit/load'

declare module '@/core/context' {
  interface Context {
    allLineList?: Line[]
    dianyaList?: DictItem[]
    /** The voltage level that the board lists the lines of. */
    dianyaDengji?: DictItem
    /** The lines ticked for the board, in the order of the ticks. */
    yixuanzeLine?: Line[]
  }
}

async function getAllLine() {
  if (context.allLineList?.length) return
  const what = { method: 'get', url: '/bas/getAllLine', params: { lineName: '' } } as const
  const { lineList, dianyaList } = await unrefusedBare<{ lineList?: Line[]; dianyaList?: DictItem[] }>(what)
  if (!asList(lineList).length) return
  context.dianyaList = asList(dianyaList)
  // the board begins with the second level
  context.dianyaDengji = context.dianyaList[1]
  context.allLineList = lineList
}

/** The lines near the user, in the order in which the server lists their towers. */
async function getLineNearBy() {
  const { lontitude: longitudeBaidu, latitude: latitudeBaidu } = await getPosition()
  const params = { longitudeBaidu, latitudeBaidu }
  const towers = await unrefused<MapTower[]>({ method: 'get', url: '/bas/chooseSignTower', params })
  const lines = asList(towers).map(({ lineId: id, lineName, voltageGrade }): Line => ({ id, lineName, voltageGrade }))
  return [...new Map(lines.map(line => [line.id, line])).values()]
}

/** Lines to show on the board, ticked among those nearby, those of a voltage level, or those of a name. */
export function lineChoice() {
  const lineListNearby = shallowRef<Line[]>([])
  const nearby = loadOnce(async () => {
    lineListNearby.value = await getLineNearBy()
  })
  const all = loadOnce(getAllLine)
  const searched = ref('')
  const lines = (wanted: (line: Line) => boolean) => asList(context.allLineList).filter(wanted)
  const ofLevel = ({ voltageGrade }: Line) =>
    !context.dianyaDengji?.value || String(voltageGrade) === String(context.dianyaDengji.value)

  const yixuanzeLine = computed(() => asList(context.yixuanzeLine))
  const checked = (line: Line) => yixuanzeLine.value.some(({ id }) => id === line.id)
  const selectedOpen = ref(false)

  return reactive({
    lists: {
      fujin: { title: '附近线路', loading: nearby, lines: lineListNearby },
      all: { title: '全部线路', loading: all, lines: computed(() => lines(ofLevel)) },
      query: {
        title: '搜索线路',
        loading: all,
        lines: computed(() => lines(line => contains(line.lineName, searched.value))),
      },
    },
    dianyaDengjiStr: computed(() => context.dianyaDengji?.label),
    async changeDianya() {
      const level = await pick('', asList(context.dianyaList), ({ label }) => label)
      if (level) context.dianyaDengji = level
    },
    /** When the user empties the field, the lines that were found stay. */
    queryLineByLineName(text: string) {
      if (text.trim()) searched.value = text.trim()
    },
    yixuanzeLine,
    checked,
    selectLineAction(line: Line) {
      const others = yixuanzeLine.value.filter(({ id }) => id !== line.id)
      context.yixuanzeLine = checked(line) ? others : [...others, line]
      if (!yixuanzeLine.value.length) selectedOpen.value = false
    },
    selectedOpen,
    showSelectLines() {
      selectedOpen.value = !selectedOpen.value && yixuanzeLine.value.length > 0
    },
    /** Whether any line is ticked. If not, the user is told. */
    hasChosen() {
      if (!yixuanzeLine.value.length) toast('请选择线路...')
      return yixuanzeLine.value.length > 0
    },
  })
}
export type LineChoice = ReturnType<typeof lineChoice>
