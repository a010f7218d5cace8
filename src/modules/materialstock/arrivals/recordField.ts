import { loading } from '@/core/feedback'
import { findMaterialByType, pickMaterial, type TreeMaterial } from '@/domain/material/tree'
import type { Field, Member } from '@/kit/form'

/**
 * A field whose value is a whole record, of which it shows the `name`. Fields find the text for their value in `items`:
 * so the record is the only item there.
 */
export const recordField = <R>(
  field: Field<R>,
  value: object | undefined,
  name: string | undefined,
  pick: () => Promise<object | undefined>,
): Field<R> => ({
  ...field,
  items: [{ value: String(value ?? ''), label: name ?? '' }],
  async choose() {
    const chosen = await pick()
    return chosen && ({ [field.key]: chosen } as Partial<R>)
  },
})

/** A field for a material, which the user chooses from the tree. */
export const materialField = <R>(key: Member<R>, material?: TreeMaterial) =>
  recordField<R>({ key, label: '物资名称' }, material, material?.materialName, async () =>
    pickMaterial((await loading(() => findMaterialByType({ timeout: 5000, silent: true }))) ?? []),
  )
