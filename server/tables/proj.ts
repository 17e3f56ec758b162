import { index, integer, jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import type { Priority } from '../../rules/proj'
import { dateTime, day, id, primaryId, insertTime, yesNo } from '../database/columns'
import { randomSharedRecordId } from '../randomIds'

/** Random ids that nobody can guess, because people open public projects and their tasks by a link. */
const linkedId = () => id().primaryKey().$defaultFn(randomSharedRecordId)

const userIds = () => jsonb().$type<string[]>().notNull().default([])

export const project = pgTable(
  'project',
  {
    projectId: linkedId(),
    teamId: id().notNull(),
    projectName: text().notNull(),
    detail: text().notNull().default(''),
    ownerUserId: id().notNull(),
    memberUserIds: userIds(),
    ifFinish: yesNo('N'),
    ifSetTop: yesNo('N'),
    /** "Y" if only the owner and members may open the project. */
    ifPrivate: yesNo('N'),
    /** "Y" for a template: people copy it to begin new projects. */
    ifTemplate: yesNo('N'),
    lastEditDetail: text().notNull().default(''),
    lastEditDate: insertTime(),
    createDate: insertTime(),
  },
  (table) => [index('project_team').on(table.teamId, table.ifTemplate, table.lastEditDate)],
)

/** A column of a project's board. */
export const projectDivision = pgTable(
  'project_division',
  {
    divisionId: primaryId(),
    teamId: id().notNull(),
    projectId: id().notNull(),
    divisionName: text().notNull(),
  },
  (table) => [index('project_division_project').on(table.projectId)],
)

export const projectTask = pgTable(
  'project_task',
  {
    taskId: linkedId(),
    teamId: id().notNull(),
    projectId: id().notNull(),
    divisionId: id().notNull(),
    taskName: text().notNull(),
    detail: text().notNull().default(''),
    ifFinish: yesNo('N'),
    finishedAt: dateTime(),
    priority: text().$type<Priority>().notNull().default('普通'),
    creatorId: id().notNull(),
    ownerUserId: id().notNull(),
    memberUserIds: userIds(),
    startDate: day(),
    dueDate: day(),
    /** Tasks are listed in the order in which they were added. */
    position: integer().generatedByDefaultAsIdentity(),
    createDate: insertTime(),
  },
  (table) => [
    index('project_task_project').on(table.projectId),
    index('project_task_listed').on(table.teamId, table.ifFinish, table.dueDate),
    index('project_task_owner').on(table.teamId, table.ownerUserId, table.ifFinish, table.dueDate),
    index('project_task_finished').on(table.teamId, table.ownerUserId, table.finishedAt),
  ],
)

/** An item of a task's checklist. */
export const projectBill = pgTable(
  'project_bill',
  {
    billId: primaryId(),
    teamId: id().notNull(),
    taskId: id().notNull(),
    billName: text().notNull(),
    ifFinish: yesNo('N'),
    position: integer().notNull(),
  },
  (table) => [index('project_bill_task').on(table.taskId)],
)
