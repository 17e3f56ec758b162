/*
 * Adds projects with their divisions, tasks, checklists and comments. The nested data mirrors the
 * tables, and the function walks it from the outside in, because each row needs the id of the one
 * above it. Dates are counted from today, so the projects look current whenever they are added.
 */
import { addDays, today } from '../../rules/dates'
import type { Database } from '../database'
import { comment } from '../tables/comments'
import { project, projectBill, projectDivision, projectTask } from '../tables/proj'
import { variedTime } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

interface SampleTask {
  name: string
  owner: SamplePersonKey
  members?: SamplePersonKey[]
  /** Due date as a number of days from today: -1 is yesterday. `finished` is counted in the same way. */
  due?: number
  finished?: number
  isUrgent?: boolean
  bills?: string[]
  comment?: [SamplePersonKey, string]
}

/**
 * `is` holds columns that just some projects set, such as the flags for private and template.
 * `board` maps the name of a division to its tasks; an empty list still makes a division, as with
 * 施工.
 */
interface SampleProject {
  name: string
  detail: string
  owner: SamplePersonKey
  members: SamplePersonKey[]
  is?: Partial<typeof project.$inferInsert>
  board: Record<string, SampleTask[]>
}

const projects: SampleProject[] = [
  {
    name: '河坊街门店换展示柜',
    detail: '三组冷藏展示柜，两周内装好。',
    owner: 'zhao',
    members: ['zhao', 'sun', 'zhou'],
    is: { ifSetTop: 'Y', lastEditDetail: '孙芒种完成了任务“定下图纸”' },
    board: {
      设计: [
        { name: '量门店尺寸', owner: 'zhou', due: -9, finished: -10 },
        { name: '定下图纸', owner: 'sun', members: ['zhao'], due: -3, finished: 0 },
      ],
      订购: [
        {
          name: '订冷藏展示柜',
          owner: 'zhou',
          due: -1,
          isUrgent: true,
          comment: ['zhao', '供应商说明天能到，到货后先试制冷。'],
        },
        {
          name: '腾出柜台',
          owner: 'sun',
          members: ['sun', 'zhou'],
          due: 6,
          bills: ['搬走旧柜子', '改插座', '铺防滑垫', '清洁地面'],
        },
      ],
      安装: [{ name: '和物业约进场时间', owner: 'zhao', due: 12 }],
    },
  },
  {
    name: '后厨换排风',
    detail: '',
    owner: 'zhou',
    members: ['zhou', 'wu'],
    is: { lastEditDetail: '吴霜降添加了任务“比较三家报价”' },
    board: { 准备: [{ name: '比较三家报价', owner: 'wu', due: 4 }], 施工: [] },
  },
  {
    name: '年度调薪方案',
    detail: '只给参与的人看。',
    owner: 'lin',
    members: ['lin', 'wu'],
    is: { ifPrivate: 'Y' },
    board: { 方案: [{ name: '整理去年的工资表', owner: 'wu', due: 8 }] },
  },
  {
    name: '婚礼甜品台',
    detail: '每场婚礼都从这里开始。',
    owner: 'zhao',
    members: ['sun', 'zhou'],
    is: { ifTemplate: 'Y' },
    board: {
      设计: [
        { name: '看场地、定主题', owner: 'sun' },
        { name: '确认图样和报价', owner: 'zhao' },
      ],
      制作: [{ name: '烘焙和裱花', owner: 'zhou', bills: ['核对人数', '问清过敏'] }],
      交付: [{ name: '送货布置', owner: 'sun' }],
    },
  },
]

/** Adds a project in progress, a small one, a private one and a template. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const idsOf = (names: SamplePersonKey[] = []) => names.map((name) => people[name])
  // The place in the list also serves as the number of days since the last edit: the first project
  // was edited today, the second yesterday. A project moved in the list therefore changes its
  // date. `is` is spread before `lastEditDate`, so it can't override it.
  for (const [daysAgo, { name, detail, owner, members, is, board }] of projects.entries()) {
    const [{ projectId }] = (await db
      .insert(project)
      .values({
        ...{ teamId, projectName: name, detail, ownerUserId: people[owner], memberUserIds: idsOf(members), ...is },
        lastEditDate: variedTime(daysAgo),
      })
      .returning()) as [typeof project.$inferSelect]
    // Divisions and tasks get no position here, so the order of insertion is all that reflects the
    // order in `board`. Inserting them in parallel would lose it.
    for (const [divisionName, tasks] of Object.entries(board)) {
      const [{ divisionId }] = (await db
        .insert(projectDivision)
        .values({ teamId, projectId, divisionName })
        .returning()) as [typeof projectDivision.$inferSelect]
      for (const task of tasks) {
        // `due` and `finished` are compared with undefined because 0 means today, as for 定下图纸.
        // Finished tasks get midnight at the start of the day, so one finished today isn't in the
        // future. If today is 20 March, 量门店尺寸 is created on the 6th, finished on the 10th and due
        // on the 11th. Creation 14 days back comes before every finishing day, the earliest being
        // 10 days back.
        const [{ taskId }] = (await db
          .insert(projectTask)
          .values({
            ...{ teamId, projectId, divisionId, taskName: task.name, creatorId: people[owner] },
            ownerUserId: people[task.owner],
            memberUserIds: idsOf(task.members),
            priority: task.isUrgent ? '紧急' : '普通',
            dueDate: task.due === undefined ? null : addDays(today(), task.due),
            ifFinish: task.finished === undefined ? 'N' : 'Y',
            finishedAt: task.finished === undefined ? null : `${addDays(today(), task.finished)} 00:00:00`,
            createDate: `${addDays(today(), -14)} 09:00:00`,
          })
          .returning()) as [typeof projectTask.$inferSelect]
        // Position 0 is falsy, so the first item of each checklist is ticked and the others are
        // open: 搬走旧柜子 is done, the three after it aren't.
        const bills = (task.bills ?? []).map((billName, position) => ({
          ...{ teamId, taskId, billName, position },
          ifFinish: position ? ('N' as const) : ('Y' as const),
        }))
        // Drizzle throws if it is given an empty list of values.
        if (bills.length) await db.insert(projectBill).values(bills)
        if (task.comment) {
          // Dated yesterday, which is after the creation of the task.
          const [author, text] = task.comment
          await db.insert(comment).values({
            ...{ teamId, docType: 'task', docId: taskId, userId: people[author], detail: text },
            replyDate: variedTime(1),
          })
        }
      }
    }
  }
}
