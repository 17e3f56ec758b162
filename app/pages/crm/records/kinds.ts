import { computed, reactive } from 'vue'
import { loadEntries } from '@/app/components/dictionary/dictionary'
import { usePage } from '@/app/shell/page'
import { request, requestUntyped, type ObjOf } from '@/app/utils/request'
import { getUserId } from '@/app/utils/session'
import { useLoaded } from '@/app/utils/useLoaded'
import type { useTeam } from '@/app/utils/useTeam'
import type { RecordKind } from '@/rules/crm'
import { customerLevels, customerStatuses, customerTags } from '../dictionaries'

/** Differences between the pages of leads and customers. In texts, "{cusLabel}" is the team's word for "customer". */
export interface Kind {
  id: RecordKind
  /** Path of the pages and endpoints: "/crm/cus" or "/crm/lead". Both take the same fields, so one type serves both. */
  path: '/crm/cus'
  noun: string
  /** Name of the team's setting that switches on the public pool. */
  pool: string
  /** Name of the setting that lets members claim records from the pool themselves. */
  freeClaim: string
  searchHint: string
  /** The server's message if a similar record exists. */
  duplicateMessage: string
}

export const customerKind: Kind = {
  id: 'cus',
  path: '/crm/cus',
  noun: '{cusLabel}',
  pool: 'ifEnablePublicCus',
  freeClaim: 'ifFreeClainCus',
  searchHint: '搜索客户编号、客户名称、手机号',
  duplicateMessage: '信息重复',
}

export const leadKind: Kind = {
  id: 'lead',
  path: '/crm/lead' as '/crm/cus',
  noun: '线索',
  pool: 'ifEnablePublicLead',
  freeClaim: 'ifFreeClainLead',
  searchHint: '搜索线索编号、线索名称、手机号',
  duplicateMessage: '线索信息重复',
}

export const deletionQuestion = '跟进、联系人等相关记录也会被删除，确定要删除吗?'

export type ListedRecord = ObjOf<'/crm/cus/getList'>['list'][number]

export const mayEditCrmRecord = (team: ReturnType<typeof useTeam>, { salesId }: { salesId: string }) =>
  team.isSupervisor || salesId === getUserId()

const loadFields = {
  cus: (teamId: string) => request('/crm/cusField/getCustom', { teamId }),
  async lead(teamId: string) {
    const { obj } = await request('/crm/leadField/getCustom', { teamId })
    return { obj: { ...obj, cusFieldList: obj.leadFieldList } }
  },
}

/** Fields of leads or customers in this team: the built-in ones that it uses, and those that it has defined itself. */
export function useRecordFields({ id }: Kind) {
  const teamId = usePage().query.teamId!
  const loaded = useLoaded(() => loadFields[id](teamId), { cachedAs: `${id}Fields`, once: true })
  const system = computed(
    () => loaded.value?.sysFieldList.filter(({ ifShow, ifMust, ifSys }) => [ifShow, ifMust, ifSys].includes('Y')) ?? [],
  )
  return reactive({
    /** State of the request for the fields, to be passed to `LoadState`. */
    loaded,
    system,
    own: computed(() => loaded.value?.cusFieldList ?? []),
    shows: (fieldId: string) => system.value.some((field) => field.fieldId === fieldId),
    requires: (fieldId: string) => system.value.some((field) => field.fieldId === fieldId && field.ifRequire === 'Y'),
  })
}
export type RecordFields = ReturnType<typeof useRecordFields>

/** Fields whose values come from the team's lists of words: status, tags and level. */
export const labelFields = [
  {
    field: 'cusStatus',
    id: 'status',
    noun: '状态',
    list: customerStatuses,
    picker: '/crm/cusstatus/pick',
    update: 'updateCusStatus',
  },
  {
    field: 'tag',
    id: 'tag',
    noun: '标签',
    list: customerTags,
    picker: '/crm/custag/pick',
    update: 'updateTag',
    takesSeveral: true,
  },
  { field: 'level', id: 'level', noun: '级别', list: customerLevels, picker: '/crm/level/pick', update: 'updateLevel' },
] as const satisfies readonly object[]
export type LabelField = (typeof labelFields)[number]
export type LabelLists = Record<LabelField['field'], string[]>

/** The team's lists of statuses, tags and levels. */
export function useLabelLists() {
  const teamId = usePage().query.teamId!
  const load = async ({ field, list }: LabelField) => [
    field,
    (await loadEntries(list, { teamId })).obj.list.map((entry) => entry[list.name]!),
  ]
  return useLoaded(async () => ({ obj: Object.fromEntries(await Promise.all(labelFields.map(load))) as LabelLists }), {
    cachedAs: 'crmWords',
  })
}

/**
 * Sets the status, tags or level of several leads or customers. Their ids are joined by commas, and so are several
 * tags, which replace the former ones.
 */
export const setStatusTagsOrLevel = (
  records: { teamId: string; cusIds: string; formId?: string },
  { field, update }: LabelField,
  word: string,
) => requestUntyped(`/crm/cus/${update}`, { ...records, [field]: word })
