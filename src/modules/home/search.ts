import { computed, ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import { locals, storedList } from '@/core/locals'
import { later } from '@/core/screens'
import type { MenuEntry } from '@/core/settings'
import { loadPinyin } from '@/kit/pick/pinyin'
import { loadMenus, openMenu } from './openMenu'
import { speechInput } from '@/plugins/sound'

declare module '@/core/locals' {
  interface Stored {
    searchHistoryList: MenuEntry[]
  }
}

const key = 'searchHistoryList'

/** Finds menus by their characters or pinyin, typed or spoken. `focus` puts the cursor into the field. */
export function searchCtrl(focus: () => void = () => {}) {
  const text = ref('')
  const searchHistoryList = ref(storedList(key))
  const toPinyin = shallowRef<(text: string) => string>()
  // where the converter cannot be loaded, the menus are still found by their characters
  void loadPinyin()
    .catch(() => (text: string) => text.toLowerCase())
    .then(loaded => (toPinyin.value = loaded))
  if (!context.menuList?.length) void loadMenus()
  // when the screen has come in
  later(1000, focus)

  /** The menus found; undefined while the field is empty or the converter is loading. */
  const lists = computed(() => {
    const wanted = text.value.trim()
    if (!wanted || !toPinyin.value) return
    const pinyin = toPinyin.value(wanted)
    const menus = (context.menuList ?? []).flatMap(group => group.menuListForAPP)
    // by the characters too: typed alone, a character may get another pinyin than in its word
    return menus.filter(menu => menu.name.includes(wanted) || toPinyin.value!(menu.name).includes(pinyin))
  })

  function addHistory(menu: MenuEntry) {
    const list = searchHistoryList.value
    if (list.some(({ id }) => id === menu.id)) return
    searchHistoryList.value = [...(list.length > 10 ? list.slice(1) : list), menu]
    locals.setObject(key, searchHistoryList.value)
  }
  function deleteHistory() {
    searchHistoryList.value = []
    locals.empty(key)
    focus()
  }
  async function voiceSearch() {
    const { message } = await speechInput()
    if (message) text.value = message
  }
  function open(menu: MenuEntry) {
    addHistory(menu)
    return openMenu(menu)
  }
  return { text, lists, searchHistoryList, addHistory, deleteHistory, voiceSearch, open }
}
