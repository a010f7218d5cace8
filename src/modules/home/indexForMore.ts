import { computed, reactive, ref, watch } from 'vue'
import { context } from '@/core/context'
import { loading, once, showToastTop } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { locals } from '@/core/locals'
import { goto } from '@/core/screens'
import type { MenuEntry } from '@/core/settings'
import { keepEntered } from '@/kit/saving'
import { loadOnce } from '@/kit/load'
import { loadMenus } from './openMenu'

/** All menus of the user, and above them the common ones, which he chooses here: with `item` 1 he begins at once. */
export function indexForMoreCtrl({ item }: { item?: 1 } = {}) {
  /** 1 while the user chooses the common menus. */
  const show = ref(Number(item) === 1 ? 1 : 0)
  /** What he has changed, until it is saved. */
  const edited = reactive({
    menus: undefined as MenuEntry[] | undefined,
    /** 1 once he has removed a menu in the upper part, "常用菜单". Only then may he save an empty list. */
    deleteFlag: 0,
  })
  // one name for both ways in: the home's "添加" opens the screen with a parameter
  const kept = keepEntered({ edited }, { name: 'commonMenus' })
  function reset() {
    Object.assign(edited, { menus: undefined, deleteFlag: 0 })
    kept.saved()
  }
  const menuCommonList = computed(() => edited.menus ?? context.menuListForCommon ?? [])
  // he goes on with what he had begun before the client was closed
  watch(
    () => edited.menus,
    menus => menus && (show.value = 1),
  )
  const menus = loadOnce(async () => {
    if (!context.menuList?.length) await loadMenus()
  })

  const isCommon = ({ id }: MenuEntry) => menuCommonList.value.some(menu => menu.id === id)
  const without = ({ id }: MenuEntry) => menuCommonList.value.filter(menu => menu.id !== id)
  const changeMenuStatus = (menu: MenuEntry) =>
    void (edited.menus = isCommon(menu) ? without(menu) : [...menuCommonList.value, menu])
  const deleteCommon = (menu: MenuEntry) => void Object.assign(edited, { menus: without(menu), deleteFlag: 1 })

  const save = once(async () => {
    const menuIds = menuCommonList.value.map(menu => `${menu.id},`).join('')
    const params = { userId: context.user.id, menuIds }
    const answer = await loading(() => httpBare<string>({ method: 'post', url: '/sys/saveMenuForCommon', params }))
    if (answer !== 'y') return showToastTop('保存失败，请重新编辑！')
    context.menuListForCommon = menuCommonList.value
    locals.setObject('menuListForCommon', menuCommonList.value)
    showToastTop('保存成功！')
    show.value = 0
    reset()
  })
  /** Ends the choosing: 1 saves the changes, 0 discards them. */
  async function submit(done: 0 | 1) {
    if (done && (edited.deleteFlag || edited.menus?.length)) return save()
    // unticking all menus in the list below may be a slip: to have none, the user removes them one by one above
    const hasUntickedAll = menuCommonList.value.length !== (context.menuListForCommon?.length ?? 0)
    if (done && hasUntickedAll) {
      showToastTop('没有保存：要清空常用菜单，请在上方逐个移除')
    }
    show.value = 0
    reset()
  }
  async function editMenu() {
    if (show.value) await submit(0)
    else show.value = 1
  }
  return {
    show,
    menus,
    menuCommonList,
    isCommon,
    changeMenuStatus,
    deleteCommon,
    submit,
    editMenu,
    jishitongxun: () => goto('newJstx'),
  }
}
