/*
 * Converts a form's design between the server's fields and the shape used for editing. A design
 * starts from `blankDesign` or `loadDesign`, and `toBody` turns it back into the fields of a
 * request. In between, a pair of Y/N flags and a list of people become one `Audience`, and the
 * statuses joined by commas become a list that remembers former names.
 */
import { request } from '@/app/utils/request'
import type { FormField } from '@/rules/form'

export interface Person {
  userId: string
  userName: string
}

/** A status of a form's records. `formerName` is its name when the form was last saved, or "" if it is new. */
export interface Status {
  status: string
  formerName: string
}

/** People to whom a form can be open. */
export const audiences = ['所有人员', '团队用户', '指定用户'] as const
/**
 * `people` is kept and sent whatever `who` says.
 */
export interface Audience {
  who: (typeof audiences)[number]
  people: readonly Person[]
}

/**
 * A function, so that each design gets arrays and objects of its own and editing one doesn't alter
 * the next.
 */
export const blankDesign = () => ({
  formName: '',
  remark: '',
  ifStatus: false,
  statuses: [] as Status[],
  fieldList: [] as FormField[],
  owner: { userId: '', userName: '' } as Person,
  dataAdminer: { userId: '', userName: '' } as Person,
  creators: { who: '所有人员', people: [] } as Audience,
  readers: { who: '所有人员', people: [] } as Audience,
  ifEnableCreatorEdit: 'Y' as 'Y' | 'N',
  ifPostOnlyOne: 'N' as 'Y' | 'N',
})
type Design = ReturnType<typeof blankDesign>

/**
 * The public flag wins: "Y" and "Y" give "所有人员", "N" and "Y" give "团队用户", and "N" and "N" give
 * "指定用户".
 */
const circleOf = (isPublic: string, isForMembers: string, people: Person[]): Audience => ({
  who: isPublic === 'Y' ? '所有人员' : isForMembers === 'Y' ? '团队用户' : '指定用户',
  people,
})

/** Loads the form or the template that the query names. */
export async function loadDesign({ formId, templateId }: Readonly<Record<string, string>>) {
  // A form's id takes precedence. Without one, the query must have `templateId`, which this
  // endpoint takes under the name `formId`.
  const { obj: form } = formId
    ? await request('/form/form/getInfo', { formId })
    : await request('/form/form/getTemplateInfo', { formId: templateId! })
  // Splitting an empty `recStatus` would give one empty status, hence the filter. Each loaded
  // status starts with `formerName` equal to its name, so a later renaming can be told from an
  // addition.
  return {
    ...form,
    ifStatus: !!form.recStatus,
    statuses: form.recStatus
      .split(',')
      .filter(Boolean)
      .map((status) => ({ status, formerName: status })),
    owner: { userId: form.ownerUserId, userName: form.ownerUserName },
    dataAdminer: { userId: form.dataAdminerId, userName: form.dataAdminerName },
    creators: circleOf(form.ifAllowPublicCreate, form.ifAllowAllMemberCreate, form.permitCreateUserList),
    readers: circleOf(form.ifAllowPublicRead, form.ifAllowAllMemberRead, form.permitReadUserList),
  }
}

const opensTo = ({ who }: Audience, circle: Audience['who']) => (who === circle ? 'Y' : 'N')
const idsOf = ({ people }: Audience) => people.map(({ userId }) => userId).join()

/**
 * Both lists of statuses keep the same order and length, so entries at the same position belong
 * together. If "A" was renamed to "B" and "C" is new, `recStatus` is "B,C" and `formerRecStatus`
 * is "A,".
 */
export const toBody = ({ statuses, owner, dataAdminer, creators, readers, ...design }: Design) =>
  ({
    ...design,
    recStatus: statuses.map(({ status }) => status).join(),
    formerRecStatus: statuses.map(({ formerName }) => formerName).join(),
    ownerUserId: owner.userId,
    dataAdminerId: dataAdminer.userId,
    ifAllowPublicCreate: opensTo(creators, '所有人员'),
    ifAllowAllMemberCreate: opensTo(creators, '团队用户'),
    createUserIds: idsOf(creators),
    ifAllowPublicRead: opensTo(readers, '所有人员'),
    ifAllowAllMemberRead: opensTo(readers, '团队用户'),
    readUserIds: idsOf(readers),
  }) as const
