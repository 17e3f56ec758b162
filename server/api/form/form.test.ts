/*
 * Tests the form endpoints by calling their paths as different people: members of a sample team
 * and someone outside it. The team is opened once and shared, so a test that takes a member out
 * has to put them back. Each test designs a form of its own, which keeps record numbers, totals
 * and reports independent of the other tests. Records mostly go in through the API. Where a test
 * needs many rows or an unusual state, it writes to the database directly and then checks what the
 * API makes of it.
 */
import { eq, inArray } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { randomSecretId } from '../../randomIds'
import { addedFormula, formRecord } from '../../tables/form'
import { storedFile } from '../../tables/files'
import { openSampleTeam, teamIdOfProduct, type Caller } from '../../testing/server'

const { testServer, lin, sun, zhou, outsider, teamId } = await openSampleTeam('form')

const names = { title: '品名', qty: '数量', double: '双倍', taste: '口味', photo: '照片', score: '评分', phone: '电话' }
const field = (fieldId: keyof typeof names, fieldType: string, rest = {}) => ({
  fieldId,
  fieldName: names[fieldId],
  fieldType,
  ...rest,
})
/**
 * The default design, and also the list of fields that `filled` sends. 双倍 is calculated from 数量,
 * and 评分 is private, which many of the expected values below depend on.
 */
const fieldList = [
  field('title', '单行框', { ifRequire: 'Y' }),
  field('qty', '数字框'),
  field('double', '公式框', { fieldData: '数量*2' }),
  field('taste', '多选框', { fieldData: '甜,咸' }),
  field('photo', '文件框'),
  field('score', '数字框', { ifPrivate: 'Y' }),
]

/**
 * `values` is spread last, so a test can override any default. The result holds the whole design
 * with its `formId`, ready to be sent back to the update endpoint, which expects a complete design
 * rather than a change.
 */
async function design(values = {}) {
  const body = {
    ...{ teamId, formName: '订蛋糕', ownerUserId: lin.userId, recStatus: '新,已做', fieldList },
    ...{ ifAllowPublicCreate: 'Y', ifAllowAllMemberRead: 'Y', ifEnableCreatorEdit: 'Y', ...values },
  }
  const { obj, msg } = await lin('/form/form/create', body)
  expect(msg).toBe('保存成功')
  return { ...body, formId: obj.formId as string }
}

/**
 * Sends the six shared fields whatever the form really contains, with "" for those not given. A
 * test with a different design therefore submits fields that its form lacks, or omits some that it
 * has.
 */
const filled = (values: Record<string, string>) => ({
  creatorUserName: '客人',
  valueList: fieldList.map(({ fieldId }) => ({ fieldId, value: values[fieldId] ?? '' })),
})

/**
 * Fails at once if the record is refused. Tests that expect a refusal call the endpoint
 * themselves.
 */
async function fillIn(caller: Caller, formId: string, values: Record<string, string>) {
  const { obj, msg } = await caller('/form/rec/create', { formId, ...filled(values) })
  expect(msg).toBe('提交成功')
  return obj.recId as string
}

/**
 * A field that the server withholds is missing from the object, not empty, so `toEqual` also
 * proves that nothing extra was sent.
 */
const valuesOf = async (caller: Caller, recId: string) => {
  const { obj } = await caller('/form/rec/getInfo', { recId })
  return Object.fromEntries(obj.valueList.map((one: { fieldId: string; value: string }) => [one.fieldId, one.value]))
}

test('people outside the team can fill in a form, but only its managers set the status and private values', async () => {
  const { formId } = await design({ ifAllowAllMemberRead: 'N' })
  // The guest tries to set a calculated field to 999 and a private one to 5.
  const recId = await fillIn(outsider, formId, { title: '生日蛋糕', qty: '2', double: '999', taste: '甜', score: '5' })
  // 双倍 is 2 * 2 = 4 despite the 999 sent, and 评分 doesn't appear at all.
  expect(await valuesOf(outsider, recId)).toEqual({ title: '生日蛋糕', qty: '2', double: '4', taste: '甜', photo: '' })

  await lin('/form/rec/update', { recId, ...filled({ title: '生日蛋糕', qty: '3', taste: '甜', score: '1' }) })
  await lin('/form/rec/update', { recId, recStatus: '已做' })
  // People outside the team can change neither the status nor private values, even in their own record.
  await outsider('/form/rec/update', { recId, recStatus: '新', ...filled({ title: '婚礼蛋糕', score: '5' }) })
  // A request with nothing but a status is refused outright. The mixed one above still saved the
  // new title, as the checks below show, and left the status and score as the manager had set
  // them.
  expect(await outsider('/form/rec/update', { recId, recStatus: '新' })).toMatchObject({ state: 'noPermit' })
  const { obj } = await lin('/form/rec/getInfo', { recId })
  expect(obj).toMatchObject({ recStatus: '已做', recNo: 1 })
  expect(await valuesOf(lin, recId)).toMatchObject({ title: '婚礼蛋糕', score: '1' })

  // Mentions a member who can't read this form's records and a guest who gets no notices. The
  // manager is told so, while the guest gets a plain success, since the longer reply would reveal
  // who belongs to the team.
  const comment = { recId, detail: '@孙芒种 @客人 几点能取？' }
  expect((await outsider('/form/recReply/create', comment)).msg, 'reveals no names').toBe('评论成功')
  expect((await lin('/form/recReply/create', comment)).msg).toBe('评论成功，但孙芒种看不到这条记录，客人收不到通知')
  const { replyList } = (await lin('/form/rec/getInfo', { recId })).obj
  expect(replyList).toMatchObject([comment, comment].map(({ detail }) => ({ detail })))
  expect((await sun('/form/recReply/delete', { replyId: replyList[0].replyId })).state).toBe('noPermit')

  // A former member may still comment on a record of their own, but is then answered like an
  // outsider.
  const ofZhou = await fillIn(zhou, formId, { title: '喜糖' })
  await lin('/form/user/setUnValue', { teamId, userId: zhou.userId })
  const { msg } = await zhou('/form/recReply/create', { ...comment, recId: ofZhou })
  expect(msg, 'reveals no names to a former member').toBe('评论成功')
  // Later tests use the same team and need this member back.
  await lin('/form/user/setValue', { teamId, userId: zhou.userId })
})

test('each record has a number of its own, even if several are sent at once or the last one is deleted', async () => {
  const { formId } = await design()
  const add = async (caller: Caller) => {
    // The manager looks up the number, so it is read the same way whoever sent the record.
    const recId = await fillIn(caller, formId, { title: '面包' })
    return (await lin('/form/rec/getInfo', { recId })).obj as { recId: string; recNo: number }
  }
  // Sent in parallel, so that numbers taken from the same count would collide.
  const atOnce = await Promise.all([lin, sun, zhou, outsider].map(add))
  expect(atOnce.map(({ recNo }) => recNo).sort()).toEqual([1, 2, 3, 4])
  for (const { recId } of atOnce) await lin('/form/rec/delete', { recId })
  // With records 1 to 4 gone, the next is 5. Counting the remaining records, or adding one to
  // their highest number, would give 1 again.
  expect((await add(outsider)).recNo).toBe(5)
})

test('private values appear in no list, search or report for people who may not see them', async () => {
  // Naming a reader lets that person see private values. The other member can read the records
  // through the default `ifAllowAllMemberRead`, but without those values.
  const { formId } = await design({ readUserIds: zhou.userId })
  // An unusual number, so that finding it anywhere in the replies' JSON can't be a coincidence.
  const recId = await fillIn(lin, formId, { title: '面包', score: '4321.75' })
  const filter = { formId, customFieldFilter: [{ fieldId: 'score', value: '4321.75' }] }
  const seenBy = async (caller: Caller) => {
    const replies = await Promise.all([
      caller('/form/rec/getList', { formId }),
      caller('/form/rec/getInfo', { recId }),
      caller('/form/rec/getReport', { formId }),
    ])
    // The pair says whether the value shows up in a reply and how many records a search for it
    // finds. The second part matters because a total of 1 would confirm a guessed value without
    // displaying it.
    return [JSON.stringify(replies).includes('4321.75'), (await caller('/form/rec/getList', filter)).obj.total]
  }
  expect(await seenBy(lin)).toEqual([true, 1])
  expect(await seenBy(zhou)).toEqual([true, 1])
  expect(await seenBy(sun)).toEqual([false, 0])
})

test('a form’s link shows private fields only as far as public formulas need them, and nobody’s rights', async () => {
  const secret = { ifPrivate: 'Y', remark: '给老客户打九折' }
  // This public formula multiplies by the private 评分, so even people without access to private
  // fields need that field's definition. 电话 is private too, but no formula uses it.
  const price = field('double', '公式框', { fieldData: '数量*评分' })
  const fieldList = [field('qty', '数字框'), price, field('score', '数字框', secret), field('phone', '手机框', secret)]
  const { formId } = await design({ fieldList, readUserIds: zhou.userId, createUserIds: sun.userId })
  const seenBy = async (caller: Caller) => {
    const { obj } = await caller('/form/form/getInfo', { formId })
    // Name and remark are joined to show that a private field's remark is withheld even when its
    // name has to be sent.
    const shown = obj.fieldList.map(({ fieldName, remark }: Record<string, string>) => fieldName + remark)
    return [shown.join(), obj.readUserIds, obj.createUserIds]
  }
  const whole = '数量,双倍,评分给老客户打九折,电话给老客户打九折'
  expect(await seenBy(lin)).toEqual([whole, zhou.userId, sun.userId])
  // A member finds their own id in the list that names them, and an empty string where the list
  // names somebody else.
  expect(await seenBy(zhou)).toEqual([whole, zhou.userId, ''])
  expect(await seenBy(sun)).toEqual(['数量,双倍,评分', '', sun.userId])
  expect(await seenBy(outsider)).toEqual(['数量,双倍,评分', '', ''])
})

test('people without the right to read find only their own records', async () => {
  const { formId } = await design()
  const recId = await fillIn(lin, formId, { title: '机密' })
  await fillIn(outsider, formId, { title: '我的' })
  const { obj } = await outsider('/form/rec/getPublicList', { formId })
  expect(obj).toMatchObject({ total: 1, list: [{ title: '我的' }] })
  const hidden = await outsider('/form/rec/getInfo', { recId })
  // The reply still names the form and says that reading isn't allowed. The next check makes sure
  // that the title isn't hidden somewhere else in it.
  expect(hidden.obj).toMatchObject({ formId, rights: { mayRead: false } })
  expect(JSON.stringify(hidden)).not.toContain('机密')
})

test('a form’s manager has no rights on it while they are out of the team', async () => {
  const { formId } = await design({ ownerUserId: sun.userId })
  const recId = await fillIn(lin, formId, { title: '机密' })
  // Deletion comes last because the other two calls need the record. While the manager is out of
  // the team it is refused, which leaves the record in place for the second round.
  const answers = async () => [
    JSON.stringify(await sun('/form/rec/getInfo', { recId })).includes('机密'),
    (await sun('/form/rec/update', { recId, recStatus: '已做' })).state,
    (await sun('/form/rec/delete', { recId })).state,
  ]
  await lin('/form/user/setUnValue', { teamId, userId: sun.userId })
  expect(await answers()).toEqual([false, 'noPermit', 'noPermit'])
  // Coming back to the team is enough to regain the rights, as the form still names this person as
  // its manager.
  await lin('/form/user/setValue', { teamId, userId: sun.userId })
  expect(await answers()).toEqual([true, 'success', 'success'])
})

test('a form that takes one record a person saves only one of several sent at once', async () => {
  const { formId } = await design({ ifPostOnlyOne: 'Y' })
  // Calls the endpoint directly, because `fillIn` would fail on the two replies that are expected
  // to be refusals.
  const send = () => sun('/form/rec/create', { formId, ...filled({ title: '蛋糕' }) })
  const replies = await Promise.all([send(), send(), send()])
  expect(replies.filter(({ state }) => state === 'success')).toHaveLength(1)
  expect((await sun('/form/rec/getRecQtyByUserId', { formId })).obj).toBe(1)
  // The limit is per person, so somebody else can still fill in the form.
  await fillIn(zhou, formId, { title: '蛋糕' })
})

test('wrong values are refused with a message that names the field', async () => {
  const { formId } = await design()
  // Starts from a valid title, so that the value under test is the one thing wrong with the
  // record.
  const refusal = async (values: Record<string, string>) =>
    (await sun('/form/rec/create', { formId, ...filled({ title: '蛋糕', ...values }) })).msg
  const cash = await teamIdOfProduct(sun, 'cash')
  // The file belongs to another team of the same person. Having uploaded it doesn't allow them to
  // attach it here.
  const foreign = await sun('/ossUpload/getSignature', { teamId: cash, fileName: 'a.jpg', fileSize: 3 })
  expect(await refusal({ title: '' })).toBe('请填写“品名”')
  expect(await refusal({ qty: '两个' })).toBe('“数量”必须是数字')
  // 14 digits before the decimal point, two more than allowed.
  expect(await refusal({ qty: '12345678901234' })).toBe('“数量”整数部分最多12位')
  expect(await refusal({ taste: '甜,辣' })).toBe('请重新选择“口味”')
  expect(await refusal({ photo: foreign.obj.fileId })).toMatch('附件不存在')
})

test('a form may change while it is being filled in', async () => {
  const form = await design()
  const recId = await fillIn(sun, form.formId, { title: '蛋糕', taste: '咸' })
  const removed = { formId: form.formId, fieldIds: ['qty', 'taste', 'photo'] }
  // Of the three fields to be removed, the one record has a value in 口味 alone. 数量 and 照片 were sent
  // empty and don't count as filled.
  expect((await lin('/form/rec/getFilledFields', removed)).obj).toEqual(['taste'])
  // A form has at most 100 fields, and all of them may be removed at once.
  const sendIds = (count: number) =>
    lin('/form/rec/getFilledFields', { ...removed, fieldIds: Array.from({ length: count }, (_, index) => `f${index}`) })
  expect([(await sendIds(100)).state, (await sendIds(101)).state]).toEqual(['success', 'error'])
  // Drops 数量, 双倍, 照片 and 评分 as well as the option 咸, which the record above has chosen.
  const changed = [field('title', '单行框'), field('taste', '多选框', { fieldData: '甜' })]
  expect(await lin('/form/form/update', { ...form, fieldList: changed })).toMatchObject({ state: 'success' })
  // Like a page opened before the change, this still sends the removed fields, 数量 even with a
  // value. It is accepted.
  const later = await fillIn(sun, form.formId, { title: '面包', qty: '5' })
  // A record may keep an option that was removed from the form, also when another is added. Others can't get it.
  const choose = async (recId: string, taste: string) =>
    (await sun('/form/rec/update', { recId, ...filled({ title: '大蛋糕', taste }) })).msg
  expect([await choose(recId, '咸'), await choose(recId, '甜,咸')]).toEqual(['保存成功', '保存成功'])
  // 辣 was never an option, so the first record can't add it. The later record never had 咸, so it
  // can't choose that option now.
  expect([await choose(recId, '甜,咸,辣'), await choose(later, '甜,咸')]).toEqual(Array(2).fill('请重新选择“口味”'))

  // `filled` doesn't send 电话 at all. A required field that is absent, rather than empty, shows
  // that the page has an outdated design, so the person is told of the change.
  await lin('/form/form/update', { ...form, fieldList: [...changed, field('phone', '手机框', { ifRequire: 'Y' })] })
  expect((await sun('/form/rec/create', { formId: form.formId, ...filled({ title: '蛋糕' }) })).msg).toMatch(
    '刚刚修改过',
  )

  // The formula refers to 数量, which this list doesn't contain.
  const broken = [field('title', '单行框'), field('double', '公式框', { fieldData: '数量*2' })]
  expect((await lin('/form/form/update', { ...form, fieldList: broken })).msg).toBe('双倍公式=数量*2：不正确,请检查')
  await lin('/form/form/setUnValue', { formId: form.formId })
  // The refused design was not stored. Even with nothing filled in, the person hears that the form
  // is disabled, not that values are missing.
  expect((await sun('/form/rec/create', { formId: form.formId, ...filled({}) })).msg).toBe('今日已禁用，不能提交')
})

test('the report counts only the records that match the filter', async () => {
  const { formId } = await design()
  await fillIn(sun, formId, { title: '大蛋糕', qty: '1.5', taste: '甜,咸' })
  await fillIn(sun, formId, { title: '小蛋糕', qty: '2', taste: '甜' })
  await fillIn(sun, formId, { title: '水果蛋糕', qty: '2' })
  // Doesn't match the title filter. Its 100 would stand out in the totals if it were counted by
  // mistake.
  await fillIn(sun, formId, { title: '面包', qty: '100', taste: '咸' })
  const customFieldFilter = [{ fieldId: 'title', value: '蛋糕' }]
  const { obj } = await sun('/form/rec/getReport', { formId, customFieldFilter })
  const numbers = obj.map(({ name, data }: any) => [name, ...data.map(({ text, value }: any) => [text, value])])
  // The totals are 1.5 + 2 + 2 = 5.5 and twice that, 11. 甜 occurs in two matching records and 咸 in
  // one, and the matching record without a taste adds to neither. An unused status is listed with
  // 0.
  expect(numbers).toEqual([
    ['状态', ['新', 3], ['已做', 0]],
    ['口味', ['甜', 2], ['咸', 1]],
    ['合计', ['数量', 5.5], ['双倍', 11]],
  ])
})

test('a new formula is calculated for earlier records, too, but a changed one only for later ones', async () => {
  const before = fieldList.filter(({ fieldId }) => fieldId !== 'double')
  const form = await design({ fieldList: before })
  const recId = await fillIn(sun, form.formId, { title: '第一个', qty: '1' })
  const { db } = testServer
  const [first] = await db.select().from(formRecord).where(eq(formRecord.recId, recId))
  // Copies of the first record, written directly with ids and numbers of their own. They have no
  // value for 双倍, as if they had been sent before the formula existed. `BigInt` adds to the id
  // without rounding it, however long it is.
  const others = Array.from({ length: 60 }, (_, index) => ({
    ...{ ...first!, recId: String(BigInt(recId) + BigInt(index + 1)), recNo: -index },
    fieldValues: { title: '蛋糕', qty: '2' },
  }))
  await db.insert(formRecord).values(others)
  const sum = async (fieldName = '双倍') => {
    const { obj } = await lin('/form/rec/getReport', { formId: form.formId })
    // The totals are the last group of the report.
    return obj.at(-1).data.find(({ text }: { text: string }) => text === fieldName).value
  }
  const useFormula = (fieldData: string) =>
    lin('/form/form/update', { ...form, fieldList: [field('double', '公式框', { fieldData }), ...before] })
  await useFormula('数量*2')
  // One record gives 1 * 2 and sixty give 2 * 2, so 2 + 240 = 242. Polled, because the earlier
  // records may still be in progress when the update replies.
  await expect.poll(sum).toBe(242)
  await useFormula('数量*3')
  await fillIn(sun, form.formId, { title: '后来的', qty: '100' })
  // The 61 earlier records keep their 242, and the new one adds 100 * 3 under the changed formula.
  expect(await sum()).toBe(542)

  // As if the server had been stopped before it calculated the first formula, and 数量 had been a text field before.
  await db
    .update(formRecord)
    .set({ fieldValues: { qty: '￥2.00 元' } })
    .where(eq(formRecord.formId, form.formId))
  // Puts back the entry for unfinished work on 双倍, which the next update has to deal with along
  // with its own new formula.
  await db.insert(addedFormula).values({ formId: form.formId, fieldIds: ['double'], recNo: 2 })
  // 评分 turns from a number field into a formula and depends on 双倍, which stands after it in the
  // list. Calculating in list order would use a result that isn't there yet.
  const both = [field('score', '公式框', { fieldData: '双倍+1' }), field('double', '公式框', { fieldData: '数量*3' })]
  await lin('/form/form/update', { ...form, fieldList: [...both, field('qty', '数字框')] })
  await expect.poll(() => db.$count(addedFormula), { message: 'work left' }).toBe(0)
  // In each of the 62 records the text "￥2.00 元" counts as 2, so 双倍 is 2 * 3 = 6 and 评分 is 6 + 1 =
  // 7.
  expect([await sum('数量'), await sum(), await sum('评分')]).toEqual([62 * 2, 62 * 6, 62 * 7])
})

test('records keep a replaced status or option, unless the person says that it was renamed', async () => {
  const { formId, ...body } = await design()
  for (const taste of ['甜', '甜,咸']) await fillIn(sun, formId, { title: '面包', taste })
  // The same option in another form, to show later that a renaming stays within its own form.
  const other = await fillIn(sun, (await design()).formId, { title: '面包', taste: '甜' })
  const withTastes = (fieldData: string) =>
    fieldList.map((one) => (one.fieldId === 'taste' ? { ...one, fieldData } : one))
  // By default this replaces the status 新 and the option 甜. `more` comes last and can override
  // both, or add answers.
  const update = (more: object) =>
    lin('/form/form/update', { ...body, formId, recStatus: '待做,已做', fieldList: withTastes('甜口,咸'), ...more })
  const statuses = async () => {
    const { obj } = await sun('/form/rec/getReport', { formId })
    return obj[0].data.map(({ text, value }: { text: string; value: number }) => text + value).join(' ')
  }
  const tastes = async () => {
    const { obj } = await sun('/form/rec/getList', { formId })
    return obj.list.map(({ taste }: { taste: string }) => taste)
  }

  // An empty list says that the page can ask but hasn't done so yet. The reply then brings the
  // questions, and nothing is saved, as the unchanged status list shows.
  const { obj } = await update({ nameAnswers: [] })
  expect(obj.questions).toEqual([expect.stringContaining('“状态”'), expect.stringContaining('\n甜 → 甜口')])
  expect((await lin('/form/form/getInfo', { formId })).obj.recStatus).toBe('新,已做')
  // An answer repeats the text of its question, which tells the server what it belongs to. Here
  // the status was renamed and the option was not.
  const nameAnswers = obj.questions.map((question: string) => ({ question, isRenamed: question.includes('状态') }))
  expect((await update({ nameAnswers })).msg).toBe('保存成功')
  // Both records moved to the new status but kept 甜, although the form now offers 甜口. The list has
  // the latest record first.
  expect([await statuses(), await tastes()]).toEqual(['待做2 已做0', ['甜,咸', '甜']])

  // Older versions of the app don't ask whether a status was renamed, and send no `nameAnswers`. The status then counts
  // as replaced, even with `formerRecStatus`, and records keep the old one.
  await update({ recStatus: '新,已做', formerRecStatus: '待做,已做', fieldList: withTastes('甜,咸') })
  // 待做 is no longer in the form, yet two records have it, so the report adds it after the form's
  // own statuses.
  expect([await statuses(), await tastes()]).toEqual(['新0 已做0 待做2', ['甜,咸', '甜']])

  await update({ recStatus: '待做,已做', fieldList })
  // A request can rename, move and add statuses at the same time if it sends their former names.
  const moved = { recStatus: '已做,待办,新', formerRecStatus: '已做,待做,', fieldList: withTastes('甜口,咸') }
  const { questions } = (await update({ ...moved, nameAnswers: [] })).obj
  await update({ ...moved, nameAnswers: questions.map((question: string) => ({ question, isRenamed: true })) })
  expect([await statuses(), await tastes()]).toEqual(['已做0 待办2 新0', ['甜口,咸', '甜口']])
  expect(await valuesOf(sun, other)).toMatchObject({ taste: '甜' })
  // A page that missed the last reply still sends "待做" as the former name, though the records now have "待办". They are
  // renamed all the same.
  const again = { ...moved, recStatus: '已做,完成,新' }
  const { obj: asked } = await update({ ...again, nameAnswers: [] })
  await update({ ...again, nameAnswers: asked.questions.map((question: string) => ({ question, isRenamed: true })) })
  expect(await statuses()).toBe('已做0 完成2 新0')
})

test('searches compare numbers by value, and the report adds up even very large ones', async () => {
  // Multiplies by 10^12 so that the total of 双倍 goes far beyond the integers that a JavaScript
  // number can hold exactly.
  const times = (field: (typeof fieldList)[number]) =>
    field.fieldId === 'double' ? { ...field, fieldData: '数量*1000000000000' } : field
  const { formId } = await design({ fieldList: fieldList.map(times) })
  for (const qty of ['5', '15', '1,234.56', '5000000000']) await fillIn(sun, formId, { title: '蛋糕', qty })
  const found = async (value: string) => {
    const { obj } = await sun('/form/rec/getList', { formId, customFieldFilter: [{ fieldId: 'qty', value }] })
    return obj.list.map(({ qty }: { qty: string }) => qty)
  }
  // 15 and 5000000000 contain the digit 5 but are not equal to 5.
  expect(await found('5')).toEqual(['5'])
  expect(await found('5.0')).toEqual(['5'])
  // The thousands separator is dropped both when saving and when searching.
  expect(await found('1,234.56')).toEqual(['1234.56'])
  const { obj } = await sun('/form/rec/getReport', { formId })
  // The quantities add up to 5000001254.56, and times 10^12 that is 5.00000125456e21.
  expect(obj.at(-1).data[1].value).toBe(5.00000125456e21)
})

test('a search for an option doesn’t find longer options that contain it', async () => {
  const wordy = fieldList.map((one) => (one.fieldId === 'taste' ? { ...one, fieldData: '甜,微甜,咸' } : one))
  const { formId } = await design({ fieldList: wordy })
  // 甜 is chosen once in first and once in last place, and the first record has 微甜 instead, which a
  // plain text search would find too.
  for (const taste of ['微甜,咸', '咸,甜', '甜,咸', '咸']) await fillIn(sun, formId, { title: '面包', taste })
  const customFieldFilter = [{ fieldId: 'taste', value: '甜' }]
  const { obj } = await sun('/form/rec/getList', { formId, customFieldFilter })
  expect(obj.list.map(({ taste }: { taste: string }) => taste)).toEqual(['甜,咸', '咸,甜'])
})

test('a notice reaches only people who have filled in the form', async () => {
  const { formId } = await design()
  await fillIn(sun, formId, { title: '蛋糕' })
  await fillIn(zhou, formId, { title: '面包' })
  // Page 3 would be empty with one match. The list of recipients ignores paging, so the person is
  // found all the same.
  const filter = { formId, customFieldFilter: [{ fieldId: 'title', value: '蛋糕' }], page: 3, rows: 20 }
  const { obj } = await lin('/form/rec/getCreateUserList', filter)
  expect(obj.list).toMatchObject([{ userId: sun.userId }])
  expect(await sun('/form/rec/getCreateUserList', filter)).toMatchObject({ state: 'noPermit' })

  // The manager is among the recipients here but hasn't filled in this form, and is therefore left
  // out of the saved notice.
  const notice = { formId, detail: '蛋糕好了', userList: [sun.userId, lin.userId] }
  const sent = await lin('/form/notice/create', notice)
  const info = await sun('/form/notice/getInfo', { noticeId: sent.obj.noticeId })
  expect(info.obj.userList).toEqual([{ userId: sun.userId, userName: '孙芒种' }])
  // Having filled in the form isn't enough to read a notice that was sent to others.
  expect(await zhou('/form/notice/getInfo', { noticeId: sent.obj.noticeId })).toMatchObject({ state: 'noPermit' })
})

test('a form’s records can be listed and searched, however long their texts are', async () => {
  const texts = (['title', 'phone', 'taste'] as const).map((name) => field(name, '多行框'))
  const { formId } = await design({ fieldList: texts })
  const valueList = texts.map(({ fieldId }) => ({ fieldId, value: '甲'.repeat(20_000) }))
  const send = (valueList: object[]) => outsider('/form/rec/create', { formId, creatorUserName: '客人', valueList })
  // Three texts of 20,000 characters are too much for one record. Two of them, 40,000 together,
  // are accepted below.
  expect((await send(valueList)).msg).toContain('总共不能超过')
  const { recId } = (await send(valueList.slice(1))).obj

  const [record] = await testServer.db.select().from(formRecord).where(eq(formRecord.recId, recId))
  // Copies numbered 2 to 301 follow the one real record, which has number 1.
  const others = Array.from({ length: 300 }, (_, n) => ({ ...record!, recId: String(5_000_000 + n), recNo: n + 2 }))
  await testServer.db.insert(formRecord).values(others)
  const page = (await lin('/form/rec/getList', { formId, page: 2, rows: 120 })).obj
  // The newest come first: page 1 holds 301 to 182, so page 2 runs from 181 down to 62.
  expect(page.list.map(({ recNo }: { recNo: number }) => recNo)).toEqual(Array.from({ length: 120 }, (_, n) => 181 - n))
  expect(page.total).toBe(301)
  // One page would hold all 301 records, about 12 million characters, so the list is refused
  // instead of being sent.
  expect((await lin('/form/rec/getList', { formId, rows: 1000 })).msg).toContain('内容太长')

  // The texts of all records together are so long that searching them can take several queries.
  const searched = {
    formId,
    rows: 1,
    customFieldFilter: ['phone', 'taste'].map((fieldId) => ({ fieldId, value: '甲' })),
  }
  expect((await lin('/form/rec/getList', searched)).obj).toMatchObject({ total: 301, list: [{ recNo: 301 }] })
})

test('deleting a form also deletes the pictures in its records and comments', async () => {
  const { formId, ...rest } = await design()
  // One picture for a record, one for a comment, and one that records of two forms use.
  const [photo, comment, shared] = [0, 1, 2].map(() => `${randomSecretId()}.jpg`) as [string, string, string]
  const file = { teamId, userId: lin.userId, fileType: '.jpg', fileSize: 1, storedAt: '2026-01-01 00:00:00' }
  await testServer.db.insert(storedFile).values([photo, comment, shared].map((fileId) => ({ ...file, fileId })))
  const recId = await fillIn(outsider, formId, { title: '蛋糕', photo })
  await outsider('/form/recReply/create', { recId, detail: '像这样', fileId: comment, fileName: '样子.jpg' })
  await fillIn(lin, formId, { title: '蛋糕', photo: shared })
  await fillIn(lin, (await design()).formId, { title: '蛋糕', photo: shared })
  // The records keep their photos when the field is removed from the form.
  const fieldList = rest.fieldList.filter(({ fieldId }) => fieldId !== 'photo')
  // Done before deleting the form, so the pictures have to be found through the records, since the
  // design no longer has a photo field.
  await lin('/form/form/update', { ...rest, formId, fieldList })

  await lin('/form/form/delete', { formId })
  const files = await testServer.db
    .select()
    .from(storedFile)
    .where(inArray(storedFile.fileId, [photo, comment, shared]))
  // Files are marked with `droppedAt`, and their rows can still be read. The shared picture stays
  // unmarked because the other form's record still uses it.
  expect(files.filter(({ droppedAt }) => !droppedAt).map(({ fileId }) => fileId)).toEqual([shared])
})
