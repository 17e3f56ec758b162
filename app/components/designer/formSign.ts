/**
 * Returns which picture of server/served/pictures.ts stands before a form. These show papers of all kinds, since nobody
 * knows what a team's own form is about.
 */
export const formSign = (index: number) => 42 + (index % 7)
