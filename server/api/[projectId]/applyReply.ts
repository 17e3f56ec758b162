/** Some products have another word for their comments. */
export { create, delete } from './reply'
