/*
 * Builds two dependent choice fields over one reactive object. The types are asked for once and
 * kept, the first of them becomes the default, and the names are then looked up by whichever type
 * is set. A receipt's line makes both fields readonly and leaves loading and clearing without
 * effect.
 */
import { reactive, shallowRef } from 'vue'
import type { DictItem } from '@/core/dicts'
import { findTypeList, findWzNamesList } from '@/domain/material/labels'
import type { Field } from '@/kit/form'
import type { ReceiptLine } from './requests'

/**
 * The material of an item that no label names. The user chooses it by type and name, or the receipt's `line` fixes it;
 * `hasChosen` runs after his choice.
 */
export function materialChoice(line: ReceiptLine | undefined, hasChosen: (id: string) => unknown) {
  const chosen = reactive({ type: '', typeName: line?.typeName, id: line?.mId ?? '', name: line?.materialName })
  const types = shallowRef<DictItem[]>([])
  async function loadTypes() {
    if (line || types.value.length) return
    types.value = (await findTypeList()).map(({ id, name }) => ({ value: id, label: name }))
    const [first] = types.value
    // A type that is already set stays, even one set while the list was being fetched.
    if (!chosen.type) Object.assign(chosen, { type: first?.value, typeName: first?.label })
  }
  const fields: Field<typeof chosen>[] = [
    {
      key: 'type',
      labelKey: 'typeName',
      label: '物资类型',
      readonly: !!line,
      empties: ['id', 'name'],
      async offers() {
        await loadTypes()
        return types.value
      },
    },
    {
      key: 'id',
      labelKey: 'name',
      label: '物资名称',
      readonly: !!line,
      async offers() {
        // The look-up below needs a type, so the default has to be in place first.
        await loadTypes()
        return (await findWzNamesList(chosen.type)).map(({ id, materialName }) => ({ value: id, label: materialName }))
      },
      changed: () => void hasChosen(chosen.id),
    },
  ]
  return {
    chosen,
    fields,
    loadTypes,
    clear() {
      // The type stays, so the next item can be chosen among the same names.
      if (!line) Object.assign(chosen, { id: '', name: '' })
    },
  }
}
