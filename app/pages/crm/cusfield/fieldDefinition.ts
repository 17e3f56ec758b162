import type { ObjOf } from '@/app/utils/request'

/** A field that a team defines for its leads and customers. */
export type FieldDefinition = ObjOf<'/crm/cusField/getList'>['cusFieldList'][number]
