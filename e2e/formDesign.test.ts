/*
 * Designs an approval form as a manager and fills it in as an applicant, to check that the form's
 * rule decides who approves and who gets a copy. Both phones stay open together, because the
 * manager renames an option while the applicant's form still holds the old one. Most steps wait
 * for the title of the page they lead to, so that the next tap doesn't hit the page before.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => (app = await startApp()))

/** Runs `tap` and waits for the page with this title. */
async function go(phone: Phone, tap: () => Promise<unknown>, title: string) {
  await tap()
  await expect.poll(phone.title).toBe(title)
}

/**
 * The form's page and the rule's page have buttons of the same name, and the covered page stays in
 * the document. Only the visible button may be tapped.
 */
const add = ({ page }: Phone, noun: string) =>
  page
    .getByRole('button', { name: `添加${noun}`, exact: true })
    .filter({ visible: true })
    .click()

test('an approval form with a rule shows applicants who will decide and who gets a copy', async () => {
  const manager = await app.phone()
  await manager.signIn('林小满')
  const design = '新增审批流程'
  // Leaves the new item's page open, so that the caller can add options before returning with
  // `back`. Without a type, the item remains a "单行框".
  const field = async (noun: string, name: string, type?: string) => {
    await go(manager, () => add(manager, noun), '新增内容项')
    await manager.type('请输入', name)
    if (type) {
      await manager.tap('单行框')
      await manager.tap(type)
    }
  }
  const back = (text: string) => go(manager, () => manager.tap(text), design)

  await go(manager, () => manager.tap('小满审批'), '小满审批')
  await go(manager, () => manager.tap('流程'), '审批流程')
  await go(manager, () => manager.tap(design), design)
  await go(manager, () => manager.tap('请选择'), '选择分类')
  await go(manager, () => manager.tap('新增流程分类'), '流程分类')
  await manager.type('请输入', '店务')
  await go(manager, () => manager.tap('保存'), '选择分类')
  await back('店务')
  await manager.type('请输入', '换锁')

  await field('内容项', '费用', '数字框')
  await back('确定')
  await field('内容项', '哪扇门', '下拉框')
  // A comma must be refused, and the corrected text has one option per line.
  await manager.type('每行一个选项', '前门,后门')
  await manager.tap('确定')
  await manager.sees('选项中不能有英文逗号，请删去或改为换行')
  await manager.type('每行一个选项', '前门\n后门')
  await back('确定')
  await go(manager, () => add(manager, '审批人'), '选择人员')
  await back('孙芒种')

  await go(manager, () => add(manager, '条件审批'), '条件审批')
  await manager.tap('哪扇门')
  await manager.tap('后门')
  await go(manager, () => add(manager, '审批人'), '选择人员')
  await go(manager, () => manager.tap('吴霜降'), '条件审批')
  await go(manager, () => add(manager, '抄送人'), '选择人员')
  await go(manager, () => manager.tap('赵立春'), '条件审批')
  // Leaving with an unsaved rule must ask first, and "继续填写" must keep the approver and the reader
  // chosen so far.
  await manager.page.goBack()
  await manager.tap('继续填写')
  await back('确定')
  await manager.sees('哪扇门：包含后门')

  // The rule depends on this item, so deleting it must fail while the rule exists.
  await manager.tap('哪扇门')
  await manager.tap('删除')
  await manager.sees('已存在条件审批，无法删除')
  await manager.tap('确认')
  await go(manager, () => manager.tap('保存'), '审批流程')
  await manager.sees('换锁')

  const applicant = await app.phone()
  await applicant.signIn('周白露')
  await go(applicant, () => applicant.tap('小满审批'), '小满审批')
  await go(applicant, () => applicant.tap('换锁'), '换锁')
  await applicant.sees('孙芒种')
  await applicant.tap('前门')
  await applicant.tap('后门')
  await applicant.sees('吴霜降')

  const edit = '编辑审批流程'
  await go(manager, () => manager.tap('换锁'), edit)
  const editField = async () => {
    await manager.tap('哪扇门')
    await go(manager, () => manager.tap('编辑'), '编辑内容项')
  }
  await editField()
  // Nothing was changed, so going back must work without a question. The second visit changes an
  // option and does get one.
  await go(manager, () => manager.page.goBack(), edit)
  await editField()
  // "侧门" takes the line of "后门", which the app treats as a possible renaming and asks about when
  // the form is saved.
  await manager.type('每行一个选项', '前门\n侧门')
  await manager.page.goBack()
  await manager.tap('继续填写')
  await go(manager, () => manager.tap('确定'), edit)
  await manager.tap('保存')
  await manager.sees(/后门 → 侧门/)
  await go(manager, () => manager.tap('改名，已有记录一起改'), '审批流程')

  // The applicant chose the option before it was renamed, and submits the form only now.
  await applicant.tap('提交申请')
  await go(applicant, () => applicant.tap('提交'), '小满审批')
  await go(applicant, () => applicant.tap('我的申请'), '我的申请')
  await applicant.tap(/的换锁$/)
  // The old choice must arrive under its new name, and the rule made for "后门" must still bring in
  // 吴霜降 and 赵立春.
  await applicant.sees('侧门')
  await applicant.sees(/吴霜降/)
  // This reads the page only once, so the checks before it must have waited for the content.
  const application = await applicant.page.locator('.page:not(.under)').innerText()
  expect(application, 'who gets a copy by the rule').toMatch(/抄送\s+赵立春/)
})
