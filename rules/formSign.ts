/**
 * Returns the number of the picture for the form at this index of a list; server/web/pictures.ts draws it. There are
 * seven, all of plain documents: other pictures could contradict what a team's form is about.
 */
export const formIconNumberAt = (index: number) => 42 + (index % 7)
