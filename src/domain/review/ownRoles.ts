import { ref } from 'vue'
import { context } from '@/core/context'
import { asList } from '@/core/locals'
import { getRoleList } from '@/core/roles'
import { loadOnce } from '@/kit/load'

/**
 * The user's roles: they say which steps of a workflow he may decide. If they cannot be loaded, he only sees the
 * record. A page that only shows records needs none (`needed` false).
 */
export function ownRoles({ needed = true } = {}) {
  const names = ref<string[]>([])
  const loading = loadOnce(async () => {
    const roles = needed ? await getRoleList(context.user.id) : []
    names.value = asList(roles).map(({ enname }) => enname)
    return !!roles
  })
  return Object.assign(loading, { has: (role?: string) => !!role && names.value.includes(role) })
}
