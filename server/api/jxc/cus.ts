import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { pageOfInventoryCustomers } from '../../domain/jxc/customers'

/** The team's customers, including those copied from its CRM. */
export const getList = query(
  anyMember,
  { keyword: fields.text('搜索内容'), ...fields.paging },
  async ({ db, team }, asked) => ({ list: await pageOfInventoryCustomers(db, team.teamId, asked) }),
)
