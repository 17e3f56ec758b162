/**
 * Returns the number of a form's picture in server/web/pictures.ts. All seven show papers: other pictures could
 * contradict what a team's form is about.
 */
export const formIconNumber = (index: number) => 42 + (index % 7)
