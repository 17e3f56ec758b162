import { and, eq, sql } from 'drizzle-orm'
import { addSampleProjects } from '../demo/projects'
import { findAdmitted, maySeeProject } from '../subjects/projects'
import { project, projectTask } from '../tables/projects'
import { documentKind, type ProductWork } from './types'

export default {
  addSampleRecords: addSampleProjects,

  async dailyReport(db, teamId, day) {
    // The whole team reads it: private projects aren't even counted.
    const isPublic = sql`exists (select from ${project} where ${project.projectId} = ${projectTask.projectId}
      and ${project.ifPrivate} = 'N' and ${project.ifTemplate} = 'N')`
    const count = (isWanted: ReturnType<typeof sql>) =>
      db.$count(projectTask, and(eq(projectTask.teamId, teamId), isPublic, isWanted))
    const added = await count(sql`${projectTask.createDate}::date = ${day}`)
    const finished = await count(sql`${projectTask.finishedAt}::date = ${day}`)
    if (!added && !finished) return
    const overdue = await count(sql`${projectTask.ifFinish} = 'N' and ${projectTask.dueDate} < ${day}`)
    return `今日新增任务${added}个，完成${finished}个，逾期未完成${overdue}个`
  },

  documents: {
    task: documentKind(projectTask, 'taskId', {
      maySee: (db, membership, { projectId }) => maySeeProject(db, membership, projectId),
      page: ({ taskId, teamId }) => `/proj/task/info?taskId=${taskId}&teamId=${teamId}`,
      /** Those who work on the task. */
      groups: { 所有人: (db, task) => findAdmitted(db, task, [task.ownerUserId, ...task.memberUserIds]) },
    }),
  },
} satisfies ProductWork
