/*
 * Answers picture requests by drawing SVG text on demand or taking a stored screenshot, and keeps
 * the resulting bytes in memory. The route splits the path into a name and a type, `draw` turns
 * the name into SVG or gives undefined, and `asFile` renders the SVG with sharp. Names that `draw`
 * doesn't know are looked up among the screenshots, and what is found nowhere is answered with
 * 404.
 */
import * as icons from '@mdi/js'
import { Hono } from 'hono'
import sharp from 'sharp'
import appIcon from '../../app/public/icon.svg?raw'
import { isProduct, offeredProducts, products } from '../../products'
import { entrySigns } from '../../rules/entrySigns'
import type { Product } from '../../products/types'

type Sign = Product['sign']

/**
 * Serves the app's own pictures under /lanhe: share cards, round icons for links and forms, and the screenshots in help
 * posts.
 */
export const pictures = new Hono()

const helpFiles = import.meta.glob<string>('../content/pictures/*.png', {
  query: '?inline',
  import: 'default',
  eager: true,
})

/**
 * Holds promises instead of buffers, so that requests arriving while a picture is being rendered
 * wait for the same rendering. The key leaves out the thumbnail ending: cash_share.jpg and
 * cash_share.jpg@!wh200 share one entry.
 */
const finished = new Map<string, Promise<Buffer>>()

pictures.get('/lanhe/:path{.+}', async (context) => {
  // A name may end in "@!wh200", which asks for a thumbnail. These pictures are small enough to be sent as they are.
  const [, name = '', type] = /^([\w/-]+)\.(png|jpg)(?:@!\w+)?$/.exec(context.req.param('path')) ?? []
  const file = `${name}.${type}`
  if (!finished.has(file)) {
    const drawing = draw(name)
    const picture = drawing ? asFile(drawing, type) : readHelpPicture(name)
    // Has to come before the entry is stored, so that unknown names leave nothing in the map.
    if (!picture) return context.notFound()
    finished.set(file, picture)
  }
  return context.body(new Uint8Array(await finished.get(file)!), 200, {
    'content-type': type === 'png' ? 'image/png' : 'image/jpeg',
    'cache-control': 'public, max-age=86400',
  })
})

async function asFile(drawing: string, type?: string) {
  const picture = sharp(Buffer.from(drawing))
  return (type === 'png' ? picture.png({ palette: true }) : picture.jpeg({ quality: 88 })).toBuffer()
}

/** The screenshots that help posts show: "help/cash-1". */
function readHelpPicture(name: string) {
  // The glob's keys are relative paths, so help/cash-1 becomes ../content/pictures/cash-1.png. The
  // value is a data URL, whose base64 bytes start after the first comma.
  const address = helpFiles[name.replace('help/', '../content/pictures/') + '.png']
  return address && Promise.resolve(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64'))
}

function draw(name: string) {
  // Comes first because office_share would also fit the pattern for product cards below. `hasOwn`
  // keeps out inherited keys such as `constructor`, which the route's pattern lets through.
  if (Object.hasOwn(ownPictures, name)) return ownPictures[name]!()
  const number = /^form_icon\/(0|[1-9]\d?)$/.exec(name)?.[1]
  if (number) return entrySigns[Number(number)] && drawEntrySign(Number(number))
  const [, projectId = '', kind] = /^(\w+)_(share|invite)$/.exec(name) ?? []
  if (!isProduct(projectId)) return
  const { color, sign } = products[projectId]!
  return drawCard(color, sign, kind === 'invite' ? 'mdiAccountPlus' : undefined)
}

const brandColor = '#e64340'
const paleColor = '#fdf1ef'

const ownPictures: Record<string, () => string> = {
  icon: () => appIcon.replace('<svg ', '<svg width="512" height="512" '),
  office_share: () => svg(500, 400, `${drawBackdrop(paleColor)}${drawAppIcon(145, 95, 210)}`),
  vip_intro_share: () => drawCard(products.vip!.color, products.vip!.sign),
  form_invite_write: () => drawCard(products.form!.color, products.form!.sign, 'mdiPencil'),
  'lanhe-intro': () => {
    const tiles = offeredProducts.map(({ color, sign }, index) => {
      // The eighth tile starts at 55 + 7 × 82 = 629 and ends at 695, which leaves the same margin
      // of 55 on both sides. There is room for 16 tiles: a 17th would cover the ninth.
      const [x, y] = [55 + (index % 8) * 82, index < 8 ? 50 : 304]
      return `<rect x="${x}" y="${y}" width="66" height="66" rx="18" fill="${color}"/>${drawSign(sign, x + 13, y + 13, 40, '#fff')}`
    })
    return svg(
      750,
      420,
      `<rect width="750" height="420" fill="${paleColor}"/>${tiles.join('')}${drawAppIcon(315, 150, 120)}`,
    )
  },
  'lanhe-intro2': () => {
    const signs: Sign[] = ['mdiCellphoneCheck', 'mdiAccountGroup', 'mdiShieldLock']
    const circles = signs.map((sign, index) => {
      const x = 150 + index * 225
      return `<circle cx="${x}" cy="120" r="70" fill="#fff"/>${drawSign(sign, x - 40, 80, 80, brandColor)}`
    })
    return svg(750, 240, `<rect width="750" height="240" fill="${brandColor}"/>${circles.join('')}`)
  },
}

const entryColors = ['#3a7590', '#b5523b', '#2f7d6b', '#8a56a8', '#a8611a', '#4a5f96', '#4d7a35']

/**
 * The seven colours repeat: number 48 gets index 48 % 7 = 6, the last one.
 */
const drawEntrySign = (number: number) =>
  svg(
    96,
    96,
    `<circle cx="48" cy="48" r="48" fill="${entryColors[number % entryColors.length]}"/>${drawSign(entrySigns[number]!, 22, 22, 52, '#fff')}`,
  )

/**
 * Draws a share card: the product's icon on its colour and, if given, the small icon `deed` for what the card invites
 * to do.
 */
function drawCard(color: string, sign: Sign, deed?: Sign) {
  const badge =
    deed &&
    `<circle cx="350" cy="300" r="46" fill="${color}" stroke="#fff" stroke-width="8"/>${drawSign(deed, 324, 274, 52, '#fff')}`
  return svg(
    500,
    400,
    `${drawBackdrop(color)}<rect x="145" y="95" width="210" height="210" rx="50" fill="#fff"/>${drawSign(sign, 180, 130, 140, color)}${badge ?? ''}`,
  )
}

const drawBackdrop = (color: string) =>
  `<rect width="500" height="400" fill="${color}"/><g fill="#fff" fill-opacity=".08"><circle cx="250" cy="200" r="150"/><circle cx="250" cy="200" r="230"/></g>`

const drawAppIcon = (x: number, y: number, size: number) =>
  appIcon.replace('<svg ', `<svg x="${x}" y="${y}" width="${size}" height="${size}" `)

/**
 * The icons are drawn on a grid of 24 units, so a size of 140 scales them by about 5.83.
 * `translate` stands before `scale` so that x and y stay in the units of the surrounding picture.
 */
const drawSign = (sign: Sign, x: number, y: number, size: number, color: string) =>
  `<path transform="translate(${x} ${y}) scale(${size / 24})" fill="${color}" d="${icons[sign]}"/>`

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`
