import { shallowRef } from 'vue'
import { usePage } from '@/app/shell/page'
import { loadInBackground } from '@/app/utils/requestState'
import { request, type ObjOf } from '@/app/utils/request'
import { useForm } from '@/app/utils/useForm'
import { useDeletion } from '@/app/utils/useSave'
import { productOfPage } from '@/app/utils/useTeam'

interface Settings<Fields> {
  /** Field with the code that scanners read. For new goods, the server proposes one. */
  code?: keyof Fields & ('barcode' | 'prodNo')
  /** Returns whether the person may change goods after adding them. */
  mayCorrect?: () => boolean
}

/**
 * Returns the form for new or existing goods, and a function that deletes them. `blank` has an initial value for each
 * field.
 */
export function useGoodsForm<Fields extends { prodName: string; levelPrices?: Record<string, string> }>(
  blank: Fields,
  { code, mayCorrect }: Settings<Fields> = {},
) {
  const { path, query } = usePage()
  const { teamId = '', prodId } = query
  const product = productOfPage({ path, query }) as 'stock'

  /** The goods as they were loaded. */
  const saved = shallowRef<ObjOf<'/stock/prod/getInfo'>>()
  async function load() {
    const { obj } = await request(`/${product}/prod/getInfo`, { prodId: prodId! })
    saved.value = obj
    const levelPrices = Object.fromEntries(Object.entries(obj).filter(([name]) => name.endsWith('_price')))
    const detail = obj.detail && decodeURIComponent(obj.detail)
    return { obj: { ...obj, detail, levelPrices } as object as Fields }
  }
  const form = useForm(
    blank,
    ({ levelPrices, ...goods }) =>
      prodId
        ? request(`/${product}/prod/update`, { prodId, ...goods, ...levelPrices })
        : request(`/${product}/prod/create`, { teamId, ...goods, ...levelPrices }),
    {
      load: prodId && load,
      idName: 'prodId',
      afterLostReply: { mayCorrect, fixed: ['ifGoods' as keyof Fields] },
      merge: {
        together: [
          ['initQty', 'initPrice'],
          ['lowQty', 'highQty'],
        ],
        labels: { detail: '图文介绍' } as object,
      },
    },
  )

  const nextCode = () => request(`/${product}/prod/getNewNo`, { teamId }, { silent: true })
  if (code && !prodId) loadInBackground(() => form.propose(code, nextCode as () => Promise<{ obj: any }>))

  const remove = useDeletion(() => request(`/${product}/prod/delete`, { prodId: prodId! }))
  return { form, saved, remove }
}
