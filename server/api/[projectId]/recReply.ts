/** Some products use this name for the endpoints of reply.ts. */
export { create, delete } from './reply'
