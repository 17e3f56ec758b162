/** Second name for the endpoints of reply.ts, which some products use. */
export { create, delete } from './reply'
