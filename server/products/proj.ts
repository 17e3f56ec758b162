/*
 * Lets people comment on tasks. Access follows the project: whoever may see it may see its tasks.
 * Mentions of the whole group pass the owner and the members through `userIdsWithAccessAmong`.
 */
import { userIdsWithAccessAmong, maySeeProject } from '../domain/proj/projects'
import { projectTask } from '../tables/proj'
import { documentKind, type ProductWork } from './types'

export default {
  documents: {
    task: documentKind(projectTask, 'taskId', {
      maySee: (db, membership, { projectId }) => maySeeProject(db, membership, projectId),
      page: ({ taskId, teamId }) => `/proj/task/info?taskId=${taskId}&teamId=${teamId}`,
      /** "@所有人" notifies the owner and the members of the task. */
      groups: { 所有人: (db, task) => userIdsWithAccessAmong(db, task, [task.ownerUserId, ...task.memberUserIds]) },
    }),
  },
} satisfies ProductWork
