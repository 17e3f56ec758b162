import { shallowRef } from 'vue'
import { usePage } from '@/app/shell/page'
import type { Query } from '@/app/shell/stack'
import { loadInBackground } from '@/app/utils/requestState'
import { request, type ObjOf } from '@/app/utils/request'
import { useForm } from '@/app/utils/useForm'
import { useDeletion } from '@/app/utils/useSave'
import { productOf } from '@/app/utils/useTeam'

interface Settings<Fields> {
  /** What scanners read. New goods begin with a code that the server proposes. */
  code?: keyof Fields & ('barcode' | 'prodNo')
  /** The query of the form for the next goods, which then follows when new ones are saved. */
  nextQuery?: Query
  /** Whether who adds goods may change them, too. */
  mayCorrect?: () => boolean
}

/** Writes goods, and deletes them. `blank` has the fields that the team's product asks for. */
export function useGoodsForm<Fields extends { prodName: string; levelPrices?: Record<string, string> }>(
  blank: Fields,
  { code, nextQuery, mayCorrect }: Settings<Fields> = {},
) {
  const { path, query } = usePage()
  const { teamId = '', prodId } = query
  const product = productOf({ path, query }) as 'stock'

  /** The goods as they were loaded. */
  const saved = shallowRef<ObjOf<'/stock/prod/getInfo'>>()
  async function load() {
    const { obj } = await request(`/${product}/prod/getInfo`, { prodId: prodId! })
    saved.value = obj
    const levelPrices = Object.fromEntries(Object.entries(obj).filter(([name]) => name.endsWith('_price')))
    const detail = obj.detail && decodeURIComponent(obj.detail)
    return { obj: { ...obj, detail, levelPrices } as object as Partial<Fields> }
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
      goesOn: !!nextQuery && !prodId,
      nextQuery,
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
