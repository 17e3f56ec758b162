/**
 * Returns the number of the picture before a form, of those in server/web/pictures.ts. The seven pictures show papers
 * of all kinds: any other sign could contradict what a team's own form is about.
 */
export const formSign = (index: number) => 42 + (index % 7)
