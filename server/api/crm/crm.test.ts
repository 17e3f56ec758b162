/*
 * Calls a test server as different people and compares the replies: who may see and change
 * records, what searches and duplicate checks find, what outsiders may send, and how claims,
 * fields, statuses and bound teams behave. The tests share one sample team and its database, so
 * what one leaves behind reaches the next. That is why some put permissions and settings back, or
 * empty `usedAllowance` before they count.
 */
import { expect, test } from 'vitest'
import { sentMessages } from '../../external/standIns'
import { hasVerifiedMobile } from '../../domain/mobileProof'
import { changeSettings } from '../../domain/teamRecord'
import { usedAllowance } from '../../tables/limits'
import { openSampleTeam, teamIdOfProduct, type Caller } from '../../testing/server'

/** The administrator, a supervisor, two salespeople, and somebody who is in no team. */
const { testServer, lin, zhao, sun, zhou, outsider, teamId } = await openSampleTeam('crm')

/**
 * Runs on through all tests, so that the default names and customer numbers don't repeat: '第1家'
 * with 'T1', then '第2家' with 'T2'.
 */
let count = 0
/**
 * `values` is spread last and can replace any default. Leads get no `cusNo`.
 */
const create = async (caller: Caller, kind: 'cus' | 'lead', values: object = {}) => {
  const { obj, msg } = await caller(`/crm/${kind}/create`, {
    teamId,
    cusName: `第${++count}家`,
    ...(kind === 'cus' && { cusNo: `T${count}` }),
    ...values,
  })
  // Stops the test here if the record wasn't saved, for instance because of a duplicate warning.
  expect(msg).toBe('保存成功')
  return obj.cusId as string
}
/**
 * Reads as the administrator, so that the result doesn't depend on who owns the record.
 */
const infoOf = async (cusId: string) => (await lin('/crm/cus/getInfo', { cusId })).obj

test('the former owner can’t change a record that was transferred while its form was open', async () => {
  const cusId = await create(sun, 'cus', { remark: '原来的' })
  // Shows that zhou has no access yet, so the success at the end must come from the transfer.
  expect((await zhou('/crm/cus/getInfo', { cusId })).state).toBe('noPermit')
  // Nor can zhou add an opportunity for this customer: it would reveal the customer's name.
  expect((await zhou('/crm/oppt/create', { cusId, opptName: '探听' })).state).toBe('noPermit')
  await zhao('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId: zhou.userId })
  // The old form still names sun as the salesperson. If it were accepted, it would undo the
  // transfer as well as change the remark.
  expect((await sun('/crm/cus/update', { cusId, remark: '晚了', salesId: sun.userId })).state).toBe('noPermit')
  expect(await infoOf(cusId)).toMatchObject({ remark: '原来的', salesName: '周白露' })
  expect((await zhou('/crm/cus/update', { cusId, remark: '我的' })).state).toBe('success')
})

test('the right to change contacts moves with the customer', async () => {
  const cusId = await create(sun, 'cus')
  const { manId } = (await sun('/crm/cusman/create', { teamId, cusId, manName: '小陈' })).obj
  await lin('/crm/user/updatePermitUserIds', { teamId, userId: zhou.userId, permitUserIds: sun.userId })
  // Compares what the page is told, `ifEdit`, with what the server then does. A refused `getInfo`
  // has no `obj`, hence the `?.` and the undefined expected for sun at the end.
  const mayChange = async (caller: Caller) => [
    (await caller('/crm/cusman/getInfo', { manId })).obj?.ifEdit,
    (await caller('/crm/cusman/update', { manId, manName: '小程' })).state,
  ]
  // Permission to see sun's records lets zhou open the contact, but not change it.
  expect(await mayChange(zhou)).toEqual(['N', 'noPermit'])
  // Withdrawn before the transfer, so that only the transfer can explain zhou's new right.
  await lin('/crm/user/updatePermitUserIds', { teamId, userId: zhou.userId, permitUserIds: '' })
  await lin('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId: zhou.userId })
  expect(await mayChange(zhou)).toEqual(['Y', 'success'])
  expect(await mayChange(sun)).toEqual([undefined, 'noPermit'])
})

test('a member who enters a customer for a colleague can add its first contact; others can’t', async () => {
  // Sun enters the customer, but zhao is its salesperson.
  const cusId = await create(sun, 'cus', { salesId: zhao.userId })
  const contact = { teamId, cusId, manName: '小陈' }
  // Both send the same contact, so only the caller makes the difference.
  expect((await zhou('/crm/cusman/create', contact)).state).toBe('error')
  expect((await sun('/crm/cusman/create', contact)).state).toBe('success')
})

test.each(['浙江省 杭州市', '杭州市西湖区', '杭州市,西湖'])('“%s” finds a customer by its region', async (region) => {
  // The keyword narrows the search to one sample customer, which must turn up whether the parts of
  // its region are separated by a blank, by a comma or not at all.
  const { list } = (await lin('/crm/cus/getList', { teamId, region, keyword: '云栖' })).obj
  expect(list).toHaveLength(1)
})

test('a customer is found by a name with full-width digits, by any mark in it, and by a phone number with blanks', async () => {
  // These have a meaning in regular expressions, and the backslash also in SQL patterns. They must
  // be searched for as plain text. The escaped pair at the end is a single backslash.
  const marks = '?*+^$|[]{}\\'
  const cusId = await create(lin, 'cus', { cusName: `７天连锁酒店${marks}`, mobile: '13700137000' })
  // Spreading `marks` searches for one character at a time. `toMatchObject` also compares the
  // length of an array, so each keyword must find this customer and no other.
  for (const keyword of ['７天连锁酒店', '137 0013 7000', ...marks]) {
    expect((await lin('/crm/cus/getList', { teamId, keyword })).obj?.list, keyword).toMatchObject([{ cusId }])
  }
})

test.each([
  ['云溪（西湖）民宿', '云溪(西湖)民宿'],
  ['湖滨(二店)茶室', '湖滨（二店）茶室'],
  ['湘湖（三店)茶室', '湘湖(三店）茶室'],
  ['A4 复印纸-专卖', 'A4复印　纸专卖'],
])('“%s” is found as “%s”, and nobody enters it again without a warning', async (cusName, typed) => {
  const cusId = await create(lin, 'cus', { cusName })
  // The pairs swap full-width and half-width brackets, or differ in blanks and a hyphen between
  // words.
  expect((await lin('/crm/cus/getList', { teamId, keyword: typed })).obj.list).toMatchObject([{ cusId }])
  // The reply repeats the name as typed, not as stored.
  expect((await lin('/crm/cus/checkRepeat', { teamId, cusName: typed })).obj).toEqual({ cusName: typed })
})

test('a landline number is found with and without its hyphen, and nobody enters it again without a warning', async () => {
  const search = async (keyword: string) => (await lin('/crm/cus/getList', { teamId, keyword })).obj.list
  // Its number and name are chosen to resemble those checked further down once hyphens are
  // ignored.
  const first = await create(lin, 'cus', {
    cusNo: '1-11',
    cusName: '滨江31-201',
    manName: '张三',
    tel: '0571-87654321',
  })
  const second = await create(lin, 'cus', { cusName: '没有横线', tel: '057187651234' })
  // Stored with a hyphen and typed without; the next line tests the reverse.
  expect(await search('057187654321')).toMatchObject([{ cusId: first }])
  expect(await search('0571 8765-1234')).toMatchObject([{ cusId: second }])
  // A hyphen on its own is a keyword like any other: it finds the first customer, and not the
  // second, which has none.
  const withHyphen = (await search('-')).map(({ cusId }: { cusId: string }) => cusId)
  expect([withHyphen.includes(first), withHyphen.includes(second)]).toEqual([true, false])

  // Without hyphens, '11-1' and '1-11' would both be 111, and '3-1201' and '31-201' both 31201.
  // Only in the phone number may the hyphen be ignored, so only `tel` is reported.
  const checked = { teamId, cusNo: '11-1', cusName: '滨江3-1201', tel: '057187654321' }
  expect((await lin('/crm/cus/checkRepeat', checked)).obj, 'other numbers in it').toEqual({ tel: checked.tel })
  // A contact's name alone doesn't make two customers the same.
  const namesake = { teamId, cusName: '滨江3-1201', manName: '张三' }
  expect((await lin('/crm/cus/checkRepeat', namesake)).obj, 'same contact of another customer').toEqual({})
})

test('guessing a lead’s name reveals neither its number nor its contact, and a similar lead can still be saved', async () => {
  const known = { cusName: '保密公司', mobile: '13711112222', tel: '057188886666', manName: '王总' }
  await create(sun, 'lead', known)
  // Only the company name is right, so the reply may confirm only that.
  const guess = { teamId, cusName: '保密公司', mobile: '13700000000', manName: '李总' }
  const { msg, obj } = await outsider('/crm/lead/checkRepeat', guess)
  expect([msg, obj]).toEqual(['线索信息重复', { cusName: '保密公司' }])
  // A contact's name on its own gives no warning, or it could be used to find out whom the team
  // knows.
  expect((await outsider('/crm/lead/checkRepeat', { teamId, manName: '王总' })).msg).toBe('')
  for (const same of [{ mobile: known.mobile }, { tel: known.tel }]) {
    expect((await outsider('/crm/lead/checkRepeat', { teamId, cusName: '别的名字', ...same })).obj).toEqual(same)
  }

  // If the server asks about a similar lead, it hasn't saved anything yet. The page then sends the form again with the
  // same `formId`.
  const form = { ...known, teamId, salesId: sun.userId, formId: '1-2-3-4/0' }
  // All four values come back, but the caller typed them all.
  expect((await outsider('/crm/lead/createFromExternal', form)).obj).toEqual(known)
  // 'N' answers the question about similar leads. That this succeeds with the same `formId` shows
  // that the first attempt didn't count as saved.
  expect((await outsider('/crm/lead/createFromExternal', { ...form, ifCheckRepeat: 'N' })).msg).toBe('提交成功')
  // Names the outsider as salesperson. As the outsider isn't in the team, the lead goes to
  // somebody else, and the outsider is recorded only as its creator.
  const stranger = { ...form, formId: '5-6-7-8/0', cusName: '别家', ifCheckRepeat: 'N', salesId: outsider.userId }
  await outsider('/crm/lead/createFromExternal', stranger)
  const [received] = (await lin('/crm/lead/getList', { teamId, keyword: '别家' })).obj.list
  expect(received).toMatchObject({ salesName: '林小满', creatorName: '郑新来' })
})

test('somebody outside the team can enter fifty leads a day, and a member any number', async () => {
  // The test before this one has already entered leads as the outsider, which would count towards
  // the fifty.
  await testServer.db.delete(usedAllowance)
  const enter = async (caller: Caller) => {
    // A set reduces fifty equal replies to one, so a single different reply would show up in the
    // result.
    const replies = new Set<string>()
    for (let n = 1; n <= 50; n++) {
      // The user's id and the counter keep the names apart, so that no duplicate question gets in
      // the way.
      const form = { teamId, cusName: `展会${caller.userId}-${n}`, salesId: sun.userId }
      replies.add((await caller('/crm/lead/createFromExternal', form)).msg)
    }
    return [...replies]
  }
  expect(await enter(outsider)).toEqual(['提交成功'])
  const another = { teamId, cusName: '再来一家', salesId: sun.userId }
  // The second form repeats a lead that was just entered. It must get the same refusal as a new
  // one, or the reply would tell that the lead exists.
  for (const form of [another, { ...another, cusName: `展会${outsider.userId}-1` }]) {
    const { msg } = await outsider('/crm/lead/createFromExternal', form)
    expect(msg, 'also if there is such a lead').toBe('您今天提交的信息太多了，请明天再试')
  }
  // Sun goes through the same fifty, and the next line adds one more, which was too many for the
  // outsider.
  expect(await enter(sun)).toEqual(['提交成功'])
  expect((await sun('/crm/lead/createFromExternal', another)).msg).toBe('提交成功')
})

test('somebody outside the team can compare a hundred phone numbers a day with its leads, and a member any number', async () => {
  await testServer.db.delete(usedAllowance)
  const mobile = '13711113333'
  await create(sun, 'lead', { mobile })
  const check = async (caller: Caller) => (await caller('/crm/lead/checkRepeat', { teamId, mobile })).msg
  const enter = async (more = {}) =>
    (await outsider('/crm/lead/createFromExternal', { teamId, cusName: '甲', mobile, ...more })).msg
  // A round compares twice, once through the check and once through the form: 50 rounds use up the
  // hundred. Both calls must therefore draw on the same allowance.
  for (let n = 1; n <= 50; n++) expect([await check(outsider), await enter()]).toEqual(Array(2).fill('线索信息重复'))
  // The last of these sends a number that hasn't been tried here. It gets the same reply, so the
  // refusal gives nothing away.
  const replies = [await check(outsider), await enter(), await enter({ mobile: '13700001111' })]
  expect(replies).toEqual(Array(3).fill('您今天提交的信息太多了，请明天再试'))
  // With 'N' no number is compared, so the used-up allowance doesn't matter. The outsider hasn't
  // saved a lead in this test, so the limit on leads isn't reached either.
  expect(await enter({ ifCheckRepeat: 'N' }), 'after the question').toBe('提交成功')
  // One more than the outsider's hundred.
  for (let n = 1; n <= 101; n++) expect(await check(sun)).toBe('线索信息重复')
})

test('for each member, counts, lists and searches cover the same records, and all of them open', async () => {
  const total = async (caller: Caller, path: string, body = {}) => (await caller(path, { teamId, ...body })).obj.total
  // Returns the ids of the customers that a caller sees, and on the way checks that the tag
  // counts, the summary and the single records agree with the searches.
  const sees = async (caller: Caller) => {
    // Asks for 1000 rows to get the whole list on one page.
    const { list } = (await caller('/crm/cus/getListByKeyword', { teamId, rows: 1000 })).obj
    const tagged = (await caller('/crm/cus/getCusTagSumList', { teamId })).obj
    for (const { tag, qty } of tagged) expect(await total(caller, '/crm/cus/getListByKeyword', { tag })).toBe(qty)
    const { cusQty } = (await caller('/crm/report/getSummary', { teamId })).obj
    // The Swedish locale writes dates as 2024-03-05, in local time. `toISOString` would give the
    // day in UTC, which can be another one.
    const today = new Date().toLocaleDateString('sv')
    const todays = { ifPublic: 'claim', startDate: today, endDate: today }
    expect(await total(caller, '/crm/cus/getList', todays)).toBe(cusQty)
    const ids = list.map(({ cusId }: { cusId: string }) => cusId)
    for (const cusId of ids) expect((await caller('/crm/cus/getInfo', { cusId })).state).toBe('success')
    return ids as string[]
  }
  const ayi = await testServer.signIn('ayi')
  const [suns, ayis] = [await sees(sun), await sees(ayi)]
  // Customers that ayi sees and sun doesn't: the access opened below is tested on them.
  const onlyAyis = ayis.filter((cusId) => !suns.includes(cusId))
  // Makes sure that the sample has such customers; with none, the later expectations would prove
  // nothing.
  expect(onlyAyis.length).toBeGreaterThan(1)
  expect((await sun('/crm/cus/getInfo', { cusId: onlyAyis[0] })).state).toBe('noPermit')
  // The set counts customers that both see once, so the administrator must see more than the two
  // together.
  expect((await sees(lin)).length).toBeGreaterThan(new Set([...suns, ...ayis]).size)

  const open = { teamId, userId: sun.userId, permitUserIds: ayi.userId }
  await lin('/crm/user/updatePermitUserIds', open)
  // Runs all comparisons again with the wider access, so that no count or list is left behind.
  expect(await sees(sun)).toEqual(expect.arrayContaining(onlyAyis))
  // The permission covers seeing, not changing.
  expect((await sun('/crm/cus/update', { cusId: onlyAyis[0], remark: 'x' })).state).toBe('noPermit')
  // Put back, because later tests use the same members.
  await lin('/crm/user/updatePermitUserIds', { ...open, permitUserIds: '' })
})

test('if several members claim a record at once, only one gets it', async () => {
  const cusIds = await create(sun, 'lead', { ifPublic: 'Y' })
  // The three calls are under way at the same time, so the server has to decide between them.
  const claims = await Promise.all([sun, zhou, zhao].map((caller) => caller('/crm/lead/claim', { teamId, cusIds })))
  // Sorted, because it isn't known who wins.
  expect(claims.map(({ state }) => state).sort()).toEqual(['error', 'error', 'success'])
  // A claim that names a salesperson is an assignment, which sun may not make, not even to sun.
  // Zhao does it further down.
  expect((await sun('/crm/lead/claim', { teamId, cusIds, salesId: sun.userId })).state).toBe('noPermit')

  // Puts the lead back into the pool and ends the first claim, with a reason that the history must
  // show.
  await lin('/crm/cus/sendBack', { teamId, cusIds, finishReason: '没有回音' })
  await lin('/crm/team/updateIfFreeClainLead', { teamId, ifFreeClainLead: 'N' })
  // With free claiming off, not even a supervisor can simply take a lead, but the next line shows
  // that they can still assign one.
  expect((await zhao('/crm/lead/claim', { teamId, cusIds })).state).toBe('noPermit')
  expect((await zhao('/crm/lead/claim', { teamId, cusIds, salesId: zhou.userId })).state).toBe('success')
  const { list } = (await zhou('/crm/lead/getClaimTraceList', { cusId: cusIds })).obj
  // The newest claim comes first, and its empty `finishStatus` means that it is still running.
  expect(list).toMatchObject([
    { salesName: '周白露', finishStatus: '' },
    { finishStatus: '丢公海', finishReason: '没有回音' },
  ])
})

test('a public pool that is off takes no records, and shows its old ones when it is on again', async () => {
  const cusId = await create(sun, 'lead', { ifPublic: 'Y' })
  const pool = (ifEnablePublicLead: string) => lin('/crm/team/updateIfEnablePublicLead', { teamId, ifEnablePublicLead })
  await pool('N')
  // While the pool is off, not even the administrator can open a lead in it.
  expect((await lin('/crm/lead/getInfo', { cusId })).state).toBe('noPermit')
  const claim = { cusIds: cusId, salesId: sun.userId }
  expect((await zhao('/crm/lead/claim', claim)).msg).toBe('公海线索未开启')
  const mobile = '13711114444'
  const own = await create(sun, 'lead', { mobile })
  expect((await sun('/crm/lead/sendBack', { cusId: own })).msg).toBe('公海线索未开启')
  // The number is that of sun's lead above. The pool must be checked before the duplicates, or the
  // reply would be the duplicate warning.
  const { msg } = await sun('/crm/lead/createFromExternal', { teamId, cusName: '扫码来的', mobile, ifPublic: 'Y' })
  expect(msg, 'doesn’t tell that the number is known').toBe('公海线索未开启')
  await pool('Y')
  // The lead is still in the pool, and sun can't edit it there despite having created it.
  expect((await sun('/crm/lead/getInfo', { cusId })).obj).toMatchObject({ ifPublic: 'Y', ifEdit: 'N' })
})

test('a converted lead keeps its contacts and comments, and gets a number that no other customer has', async () => {
  const cusId = await create(sun, 'lead', { mobile: '13755556666' })
  await sun('/crm/cusman/create', { teamId, cusId, manName: '小陈' })
  // Written while the record is a lead, and read below with `docType` 'cus' under the same id.
  await sun('/crm/reply/create', { docType: 'lead', docId: cusId, detail: '很有兴趣' })
  const { obj: cusNo } = await sun('/crm/cus/getNewCusNo', { teamId })
  const form = { cusId, teamId, cusName: '新客户', cusStatus: '已成交' }
  // Another customer has this number. The refusal must leave the lead as it was, as the next line
  // converts it with the proposed number.
  expect((await sun('/crm/lead/changeToCus', { ...form, cusNo: '100001' })).msg).toBe('编号“100001”已被使用')
  expect((await sun('/crm/lead/changeToCus', { ...form, cusNo })).state).toBe('success')
  // The form had no mobile number, so this one must come from the lead.
  expect(await infoOf(cusId)).toMatchObject({ ifCus: 'Y', cusNo, cusStatus: '已成交', mobile: '13755556666' })
  expect((await sun('/crm/cusman/getList', { teamId, cusId })).obj.total).toBe(1)
  expect((await sun('/crm/reply/getInfoList', { docType: 'cus', docId: cusId })).obj).toHaveLength(1)
  expect((await zhou('/crm/reply/getInfoList', { docType: 'cus', docId: cusId })).state).toBe('noPermit')
})

test('saving an older list of fields keeps those that colleagues have added, and removed fields keep their data', async () => {
  const fieldsNow = async () => (await lin('/crm/cusField/getList', { teamId })).obj
  // `stale` is the list as a page loaded it before the changes below.
  const { sysFieldList, cusFieldList: stale } = await fieldsNow()
  const idsOf = (list: { fieldId: string }[]) => list.map(({ fieldId }) => fieldId)
  const shown = idsOf(sysFieldList.filter(({ ifShow }: { ifShow: string }) => ifShow === 'Y')).join()
  // `loadedFieldIds` tells the server which fields the page knew. A field that is missing from the
  // list is removed only if it is among them.
  const save = (cusFieldList: object[], loadedFieldIds = idsOf(stale)) =>
    lin('/crm/cusField/save', { teamId, showCusSysField: shown, requireCusSysField: '', cusFieldList, loadedFieldIds })

  const own = { fieldName: '合同号', fieldType: 'textbox', ifRequire: 'Y', ifCus: 'Y' }
  await save([...stale, own])
  // Neither the list nor the loaded ids mention the new field, so it must stay.
  await save(stale)
  const added = (await fieldsNow()).cusFieldList.at(-1)
  expect(added).toMatchObject(own)

  const { fieldId } = added
  const cusId = await create(sun, 'cus', { valueList: [{ fieldId, value: 'HT-1' }] })
  // An emptied required field is refused, and the reply names it by its id. A form that doesn't
  // send the field at all passes, as the line after shows.
  const emptied = { cusId, valueList: [{ fieldId, value: '' }] }
  expect(await sun('/crm/cus/update', emptied)).toMatchObject({ state: 'error', field: fieldId })
  expect((await sun('/crm/cus/update', { cusId, remark: '没有这一行的表单' })).state).toBe('success')
  const wordy = { cusId, valueList: [{ fieldId: stale[1].fieldId, value: '二十来个' }] }
  expect((await sun('/crm/cus/update', wordy)).msg).toBe('“用餐人数”必须是数字')
  // Finds 'HT-1' by 'ht': part of a value is enough, in either letter case.
  const found = await sun('/crm/cus/getList', { teamId, customFieldFilter: [{ fieldId, value: 'ht' }] })
  expect(found.obj.total).toBe(1)

  // Only the new field is given as loaded, and it isn't in the list, so it alone is removed. The
  // null entry must not do any harm.
  await save([null as unknown as object], [fieldId])
  expect(idsOf((await fieldsNow()).cusFieldList)).toEqual(idsOf(stale))
  // The customer's value outlives the field.
  expect((await infoOf(cusId)).valueList).toEqual([{ fieldId, value: 'HT-1' }])
  // A page loaded before a field was removed doesn't bring it back. One loaded afterwards may add it again.
  await save([...stale, added], [...idsOf(stale), fieldId])
  // The page had loaded the field and still sends it, but it was removed in the meantime, so it
  // stays removed.
  expect(idsOf((await fieldsNow()).cusFieldList)).toEqual(idsOf(stale))
  // This time the field isn't among the loaded ids, so it counts as added and returns under its
  // old id.
  await save([...stale, added])
  expect(idsOf((await fieldsNow()).cusFieldList)).toEqual([...idsOf(stale), fieldId])
  // A request without any list is refused, not taken as a wish to remove all fields.
  expect((await lin('/crm/cusField/save', { teamId })).state).toBe('error')
  // Other programs don't say which fields they had loaded: all that they leave out are removed.
  const cusFieldList = stale
  await lin('/crm/cusField/save', { teamId, showCusSysField: shown, requireCusSysField: '', cusFieldList })
  expect(idsOf((await fieldsNow()).cusFieldList)).toEqual(idsOf(stale))
})

test('records follow a replaced option of a team’s own field only if the person says that it was renamed', async () => {
  const before = (await lin('/crm/cusField/getList', { teamId })).obj.cusFieldList
  // Leaves out `nameAnswers` unless a test gives it, which is how a caller that knows nothing of
  // the question would save.
  const save = (field: object, nameAnswers?: object[]) => {
    const cusFieldList = [...before, field]
    return lin('/crm/cusField/save', {
      ...{ teamId, showCusSysField: '', requireCusSysField: '', cusFieldList, nameAnswers },
    })
  }
  await save({ fieldName: '渠道', fieldType: '多选框', ifCus: 'Y', fieldData: '展会,网店' })
  const field = (await lin('/crm/cusField/getList', { teamId })).obj.cusFieldList.at(-1)
  const held = (value: string) => ({ fieldId: field.fieldId, value })
  const chosen = { valueList: [held('展会,网店')] }
  // One customer is for the renaming; the other is used to choose options.
  const [cusId, other] = [await create(sun, 'cus', chosen), await create(sun, 'cus', chosen)]
  // Replaces '网店' by '抖音' without saying whether this is a new name, so customers keep the old
  // value.
  await save({ ...field, fieldData: '展会,抖音' })
  expect((await infoOf(cusId)).valueList).toEqual([held('展会,网店')])
  // A customer keeps the removed option when another one is added, but can't get it back.
  const choose = async (value: string) => (await sun('/crm/cus/update', { cusId: other, valueList: [held(value)] })).msg
  expect(await choose('展会,抖音,网店')).toBe('保存成功')
  // The first choice gives up the removed option. The second tries to take it again and is
  // refused.
  expect([await choose('展会'), await choose('展会,网店')]).toEqual(['保存成功', '请重新选择“渠道”'])

  // Restores the original options, so that the renaming starts from those that the customer holds.
  await save(field)
  const renamed = { ...field, fieldData: '展会,网上商城' }
  // An empty list of answers makes the server ask. The next call sends its question back with the
  // answer.
  const [question] = (await save(renamed, [])).obj.questions
  await save(renamed, [{ question, isRenamed: true }])
  // Only the renamed option changes; '展会' stays next to it.
  expect((await infoOf(cusId)).valueList).toEqual([held('展会,网上商城')])
})

test('renaming a status updates the records, and doesn’t restart the count of days in that status', async () => {
  const { obj } = await sun('/crm/salesProcess/getAlertList', { teamId, salesId: sun.userId })
  const [alert] = obj.list
  // 35 days if midnight has passed since the sample records were made.
  const reason = /^已在“初步接触”(34|35)天，规定14天内推进$/
  expect(alert).toMatchObject({ cusName: '蓝鲸健身', remindReason: expect.stringMatching(reason) })
  // The number shown and the list must agree.
  expect((await sun('/crm/salesProcess/getAlertQty', { teamId })).obj).toBe(obj.list.length)

  const { list } = (await lin('/crm/cusstatus/getList', { teamId, status: '初步接触' })).obj
  // Sends the status back as it was read, with only its name changed.
  await lin('/crm/cusstatus/update', { ...list[0], status: '刚认识' })
  const [renamed] = (await sun('/crm/salesProcess/getAlertList', { teamId, salesId: sun.userId })).obj.list
  // The same number of days under the new name: renaming must not count as a move to another
  // status.
  expect(renamed.remindReason).toMatch(/^已在“刚认识”(34|35)天，规定14天内推进$/)
  const { cusId } = alert
  // The old name no longer exists, so it can't be chosen.
  expect((await sun('/crm/cus/updateCusStatus', { teamId, cusIds: cusId, cusStatus: '初步接触' })).state).toBe('error')
  // A real change of status restarts the count, so one alert fewer remains.
  await sun('/crm/cus/updateCusStatus', { teamId, cusIds: cusId, cusStatus: '需求确认' })
  expect((await sun('/crm/salesProcess/getAlertQty', { teamId })).obj).toBe(obj.list.length - 1)
})

test('binding another team needs the code that was sent to its administrator', async () => {
  const jxcTeamId = await teamIdOfProduct(lin, 'jxc')
  const { db } = testServer
  const mobile = '13800000000'
  // Sends the right team and number unless `sent` replaces them.
  const ask = (sent: object) => lin('/crm/bindJxc/sendSmsForBind', { jxcTeamId, mobile, ...sent })
  // The message doesn't say which of the two is wrong.
  expect((await ask({ mobile: '13800000009' })).msg).toBe('团队ID或团队管理员的手机号不正确')
  // The caller's own CRM team isn't an inventory team.
  expect((await ask({ jxcTeamId: teamId })).state).toBe('error')
  await ask({})
  const { text } = sentMessages.find(({ text }) => text.includes(jxcTeamId))!
  // Somebody could have put a link into the team's name.
  expect(text).not.toContain('小满进销存')
  const code = /验证码是(\d+)/.exec(text)![1]
  const bind = (sent: object) => lin('/crm/bindJxc/updateJxc', { teamId, jxcTeamId, mobile, code, ...sent })
  // A wrong code and the right code with another number get the same reply.
  for (const wrong of [{ code: '0' }, { mobile: '13800000009' }]) {
    expect((await bind(wrong)).msg).toBe('验证码不正确或已过期')
  }
  expect((await bind({})).state).toBe('success')
  expect((await lin('/crm/team/getInfo', { teamId })).obj.jxcTeamName).toBe('小满进销存')
  // The code from the text message proves that the other team's administrator agrees, not that the caller owns the
  // number.
  expect(await hasVerifiedMobile(db as never, lin.userId, mobile)).toBe(false)

  const cusId = await create(sun, 'cus')
  const [level] = (await sun('/crm/cus/getJxcLevelList', { teamId })).obj
  const proposedNumber = async () => (await sun('/crm/cus/getJxcNewCusNo', { teamId })).obj
  const cusNo = await proposedNumber()
  expect(cusNo).toBe('CRM100001')
  const copy = { cusId, cusNo, cusName: '新店', levelId: level.levelId, salesId: sun.userId }
  // The salesperson must be a member of the inventory team; being able to sign in isn't enough.
  expect((await sun('/crm/cus/copyToJxc', { ...copy, salesId: outsider.userId })).msg).toBe('该业务员不在进销存团队中')
  expect((await sun('/crm/cus/copyToJxc', copy)).state).toBe('success')
  // A supervisor who had opened the same form mustn't create the customer a second time.
  expect((await lin('/crm/cus/copyToJxc', { ...copy, cusNo: await proposedNumber() })).msg).toBe('这个客户已关联进销存')
  // Two colleagues were proposed the same number, and copy their customers at the same moment: only one succeeds.
  const atOnce = { cusNo: await proposedNumber(), cusName: '又一家' }
  // Two separate customers, so that only the shared number can cause the conflict.
  const [ofSun, ofZhou] = await Promise.all([create(sun, 'cus'), create(zhou, 'cus')])
  const replies = await Promise.all([
    sun('/crm/cus/copyToJxc', { ...atOnce, cusId: ofSun }),
    zhou('/crm/cus/copyToJxc', { ...atOnce, cusId: ofZhou }),
  ])
  expect(replies.map(({ state }) => state).sort()).toEqual(['error', 'success'])
  // The first copy took CRM100001 and the winner of the pair CRM100002. The refused copies used up
  // no number.
  expect(await proposedNumber()).toBe('CRM100003')
  const { list } = (await sun('/crm/cus/getJxcCusList', { teamId, keyword: '云栖' })).obj
  // Links sun's customer to one of the sample's inventory customers instead, because that one has
  // orders.
  await sun('/crm/cus/updateJxcCus', { cusId, jxcCusId: list[0].cusId })
  const orders = await sun('/crm/bindJxc/getSoListWithItem', { teamId, cusId: list[0].cusId })
  expect(orders.obj).toMatchObject({ list: [{ soNo: 'SO0002' }, { soNo: 'SO0001' }], soTaxAmt: '3380.50' })
  // Linking to a colleague's inventory customer is refused: this would reveal the colleague's orders.
  const link = { cusId: await create(zhou, 'cus'), jxcCusId: list[0].cusId }
  expect((await zhou('/crm/cus/updateJxcCus', link)).msg).toContain('同事已关联')
  // Asking for the orders directly, without a link, is refused as well.
  expect((await zhou('/crm/bindJxc/getSoListWithItem', { teamId, cusId: list[0].cusId })).state).toBe('noPermit')

  // Closing the inventory team keeps the link but marks it 'N'. Unbinding below empties both
  // values.
  await lin('/jxc/team/setUnValue', { teamId: jxcTeamId })
  expect((await lin('/crm/team/getInfo', { teamId })).obj).toMatchObject({ jxcTeamId, jxcTeamIfValue: 'N' })
  await lin('/crm/bindJxc/setUnBind', { teamId })
  expect((await lin('/crm/team/getInfo', { teamId })).obj).toMatchObject({ jxcTeamId: '', jxcTeamIfValue: '' })
})

test('whoever guesses the phone number of a team’s administrator soon has to wait', async () => {
  const workreptTeamId = await teamIdOfProduct(lin, 'workrept')
  const guess = async (mobile: string) =>
    (await outsider('/crm/bindWorkrept/sendSmsForBind', { workreptTeamId, mobile })).msg
  // Five different wrong numbers, from 13900000001 to 13900000005, use up the attempts.
  for (let n = 1; n <= 5; n++) expect(await guess(`1390000000${n}`)).toBe('团队ID或团队管理员的手机号不正确')
  // This is the right number, and it is refused too. Otherwise somebody could go on guessing and
  // recognise the hit.
  expect(await guess('13800000000')).toMatch(/^尝试次数过多/)
})

test('members learn whether they belong to the bound work report team', async () => {
  const workreptTeamId = await teamIdOfProduct(lin, 'workrept')
  // Sets the binding directly, as the steps with the code are tested elsewhere.
  await changeSettings(testServer.db, { teamId }, { workreptTeamId })
  await lin('/workrept/user/setUnValue', { teamId: workreptTeamId, userId: zhou.userId })
  const isIn = async (caller: Caller) => (await caller('/crm/team/getInfo', { teamId })).obj.ifInWorkreptTeam
  // Both are still in the CRM team, so the answer must come from the work report team, which zhou
  // has just left.
  expect([await isIn(sun), await isIn(zhou)]).toEqual(['Y', 'N'])
})

test.each([
  ['a sort field that doesn’t exist', '/crm/cus/getList', { sort: 'mobile; drop table' }, '排序不正确'],
  ['a tag with a comma', '/crm/custag/create', { tag: '甲,乙' }, '标签名称不能包含逗号'],
  [
    'a mobile number of ten digits',
    '/crm/lead/create',
    { cusName: '甲', mobile: '1371234567' },
    '手机号只能是以1开头的11位数字',
  ],
  [
    'a tag that the team doesn’t have',
    '/crm/lead/create',
    { cusName: '乙', tag: '没有' },
    '标签“没有”已被修改或删除，请重新选择',
  ],
])('%s is refused with a message', async (_what, path, body, msg) => {
  // The administrator sends these, so the refusals come from the values and not from missing
  // rights.
  expect((await lin(path, { teamId, ...body })).msg).toBe(msg)
})
