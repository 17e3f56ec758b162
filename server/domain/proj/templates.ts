import type { Database } from '../../database'
import { projectDivision, projectTask } from '../../tables/proj'
import type { Project } from './projects'

interface ProjectTemplate extends Project {
  /** Names of tasks, grouped by the column of the board ("division") in which they stand. */
  board: Readonly<Record<string, readonly string[]>>
}

const template = (
  projectId: string,
  projectName: string,
  detail: string,
  board: ProjectTemplate['board'],
): ProjectTemplate => ({
  projectId,
  projectName,
  detail,
  board,
  teamId: '0',
  ownerUserId: '0',
  memberUserIds: [],
  ifFinish: 'N',
  ifSetTop: 'N',
  ifPrivate: 'N',
  ifTemplate: 'Y',
  lastEditDetail: '',
  lastEditDate: '',
  createDate: '',
})

/** Templates for new projects in every team. Their ids are smaller than any random id, so no project has the same. */
export const builtInTemplates: readonly ProjectTemplate[] = [
  template('1', '客户订单交付', '从签单到收款，一单一个项目。', {
    准备: ['确认图纸和数量', '收取定金', '订购材料'],
    生产: ['排产', '加工', '检验和包装'],
    交付: ['约定送货时间', '送货安装', '客户验收', '收取尾款'],
  }),
  template('2', '新员工入职', '让新同事第一个月就能上手。', {
    入职前: ['准备工位和电脑', '通知团队'],
    第一天: ['签订合同', '开通帐号', '介绍同事'],
    第一个月: ['岗位培训', '每周谈一次', '试用期小结'],
  }),
  template('3', '活动筹备', '', {
    策划: ['确定主题和预算', '确定时间和地点'],
    筹备: ['邀请客户', '准备物料', '安排人员'],
    当天: ['布置现场', '接待签到'],
    收尾: ['结算费用', '回访客户'],
  }),
]

export const findBuiltInTemplate = (projectId?: string) =>
  builtInTemplates.find((template) => template.projectId === projectId)

/** Gives a new project the board of a template. */
export async function applyTemplate(db: Database, to: Project, { board }: ProjectTemplate) {
  const { teamId, projectId, ownerUserId } = to
  for (const [divisionName, tasks] of Object.entries(board)) {
    const [division] = await db.insert(projectDivision).values({ teamId, projectId, divisionName }).returning()
    const { divisionId } = division!
    await db.insert(projectTask).values(
      tasks.map((taskName) => ({
        teamId,
        projectId,
        divisionId,
        taskName,
        ownerUserId,
        creatorId: ownerUserId,
      })),
    )
  }
}
