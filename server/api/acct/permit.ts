export { getSysPermitActList } from '../[projectId]/user'
