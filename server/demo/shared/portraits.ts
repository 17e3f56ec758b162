/*
 * Draws a simple portrait for each sample person from shared SVG shapes and turns it into a JPEG.
 * The strings are put together when the module loads, and the images are rendered when
 * `drawPortraits` is called. All coordinates belong to a square of 300 by 300.
 */
import sharp from 'sharp'
import type { SamplePersonKey } from './people'

const skin = '#f3d9b1'
const brown = '#5b4030'
const black = '#3f342c'
/**
 * Both hair shapes run from x = 92 to 208, just past the face, which spans 94 to 206. Whoever
 * moves or widens the face must adapt them too.
 */
const fringe = 'M92 128a58 70 0 0 1 116 0q-44-6-58-46-14 40-58 46z'
const shortHair = 'M92 122a58 66 0 0 1 116 0q-14-34-58-34t-58 34z'
const cap = (band: string) => `<path d="M90 84a60 46 0 0 1 120 0z" fill="#fffaf0"/>
  <rect x="86" y="76" width="128" height="22" rx="11" fill="${band}"/>`

/**
 * The neck starts at 170, inside the face, which ends at 194, and reaches down to 232, over the
 * clothes, whose top is at 210. That leaves no gap.
 */
const face = `<rect x="127" y="170" width="46" height="62" rx="23" fill="${skin}"/>
  <ellipse cx="150" cy="130" rx="56" ry="64" fill="${skin}"/><g fill="${brown}"><circle cx="129" cy="136" r="6"/>
  <circle cx="171" cy="136" r="6"/></g><path d="M132 163q18 14 36 0" stroke="#c9574b" stroke-width="6" fill="none"/>`

/** Shapes of a person from the shoulders up: `behind` and `front` are drawn behind and over the face. */
const portrait = (ground: string, clothes: string, { behind = '', front }: { behind?: string; front: string }) =>
  `<rect width="300" height="300" fill="${ground}"/>${behind}
  <path d="M45 300a105 90 0 0 1 210 0z" fill="${clothes}"/>${face}${front}`

/**
 * The record type demands a portrait for every sample person, so adding somebody to the list of
 * people fails to compile until one is drawn. Long hair goes in `behind`, which is painted before
 * the clothes and face, so they cover its middle and lower end.
 */
const portraits: Record<SamplePersonKey, string> = {
  lin: portrait('#e9f0ea', '#c9574b', {
    behind: `<rect x="78" y="60" width="144" height="150" rx="66" fill="${brown}"/>`,
    front: `<path d="${fringe}" fill="${brown}"/>`,
  }),
  zhao: portrait('#f6ead6', '#6d8f7a', {
    front: `<path d="${shortHair}" fill="${black}"/>${cap('#c98a4b')}`,
  }),
  sun: portrait('#e3ece5', '#4f7396', { front: `<path d="${shortHair}" fill="${brown}"/>` }),
  zhou: portrait('#f7e4e0', '#fffaf0', {
    behind: `<rect x="84" y="70" width="132" height="128" rx="56" fill="${black}"/>`,
    front: `<path d="${fringe}" fill="${black}"/>${cap('#c9574b')}`,
  }),
  wu: portrait('#ece6f0', '#5a5470', {
    front: `<path d="${shortHair}" fill="${black}"/><g fill="none" stroke="${black}" stroke-width="5">
      <circle cx="128" cy="136" r="18"/><circle cx="172" cy="136" r="18"/><path d="M146 136h8"/></g>`,
  }),
  ayi: portrait('#e3e8f0', '#8a6240', {
    behind: `<rect x="82" y="66" width="136" height="200" rx="60" fill="${black}"/>`,
    front: `<path d="${fringe}" fill="${black}"/>`,
  }),
  new: portrait('#f3efdc', '#d09a3c', {
    behind: `<circle cx="150" cy="58" r="28" fill="${brown}"/>`,
    front: `<path d="${fringe}" fill="${brown}"/>`,
  }),
}

/** Draws the profile pictures of the sample people. */
export const drawPortraits = () =>
  Promise.all(
    Object.entries(portraits).map(async ([who, shapes]) => {
      const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300">${shapes}</svg>`
      // `Object.entries` widens the keys to string, hence the cast. The results keep the order of
      // `portraits`, and one failed drawing rejects the whole call.
      return { who: who as SamplePersonKey, picture: await sharp(Buffer.from(drawing)).jpeg().toBuffer() }
    }),
  )
