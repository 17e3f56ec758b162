/*
 * Fills a team's file cabinet with shared and personal root folders, their subfolders, and text
 * files and pictures made on the spot. For each root it inserts the root row, then the files
 * directly inside, then each folder followed by that folder's files. Favorites and views come
 * last, because they find their files by name among the items just added. If files are left out,
 * those two statements match nothing and add no rows, while the folders still appear.
 */
import { sql } from 'drizzle-orm'
import sharp from 'sharp'
import type { Database } from '../database'
import { usesDiskStorage } from '../external/diskStorage'
import { storeFile } from '../external/storage'
import { randomSecretId } from '../randomIds'
import { cabinetFavorite, cabinetItem, cabinetLog, cabinetRoot } from '../tables/filing'
import { storedFile } from '../tables/files'
import { variedTime } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

/**
 * A string is the text of the file itself; a picture is SVG shapes that are turned into a PNG
 * before storing.
 */
type Content = string | { picture: string }

interface SampleRoot {
  name: string
  owner: SamplePersonKey
  daysAgo: number
  /** Members who may read the folder; a personal folder has none. */
  readers?: SamplePersonKey[] | 'all'
  /**
   * Independent of `readers`: someone may be listed here without being allowed to read.
   */
  editors?: SamplePersonKey[] | 'all'
  /**
   * Keys are file names and need an extension, since the file type is cut from them.
   */
  files: Record<string, Content>
  /**
   * Folder name to its files. Folders go one level deep; a folder can't hold another.
   */
  folders?: Record<string, Record<string, Content>>
}

const loaf = (x: number, y: number, color: string) =>
  `<g transform="translate(${x} ${y})"><rect width="180" height="90" rx="45" fill="${color}"/>
    <path d="M45 25l18 40M85 22l18 46M125 25l18 40" stroke="#fdf1dc" stroke-width="9" stroke-linecap="round"/></g>`
const shelf = (y: number) => `<rect x="30" y="${y}" width="740" height="16" fill="#8a6240"/>`

/**
 * Loaves are 90 high and stand on the shelves: those at y 160 end at 250 and those at 380 end at
 * 470, just where the shelves begin. Move a shelf and its loaves together.
 */
const shopWindow = `<rect width="800" height="600" fill="#f6ead6"/>${shelf(250)}${shelf(470)}
  ${[60, 310, 560].map((x) => loaf(x, 160, '#c98a4b') + loaf(x, 380, '#a9683a')).join('')}`
const newCake = `<rect width="800" height="600" fill="#e9f0ea"/><ellipse cx="400" cy="470" rx="290" ry="45" fill="#fff"/>
  <rect x="210" y="260" width="380" height="200" rx="24" fill="#f3d9b1"/><path d="M210 340h380" stroke="#c9574b" stroke-width="22"/>
  <rect x="200" y="235" width="400" height="55" rx="27" fill="#fffaf0"/>
  ${[270, 400, 530].map((x) => `<circle cx="${x}" cy="215" r="30" fill="#c9404b"/>`).join('')}`

const roots: SampleRoot[] = [
  {
    name: '公司资料',
    owner: 'lin',
    daysAgo: 160,
    readers: 'all',
    editors: ['wu'],
    files: { '联系电话.txt': '店长 赵立春 分机801\n销售 孙芒种 分机802\n后厨 周白露 分机803\n' },
    folders: {
      制度: {
        '员工手册.txt':
          '一、早班六点半到岗，先洗手，再换工作服。\n二、头发全部收进帽子里。\n三、请假请提前一天告诉店长。\n',
        '卫生检查表.txt': '□ 台面擦净\n□ 烤箱清渣\n□ 冷柜温度在4度以下\n□ 垃圾已清走\n',
      },
      配方: { '乡村面包.txt': '高筋粉 800克\n全麦粉 200克\n水 720克\n盐 20克\n酵种 200克\n' },
    },
  },
  {
    name: '门店照片',
    owner: 'zhao',
    daysAgo: 23,
    readers: 'all',
    editors: 'all',
    files: { '橱窗陈列.png': { picture: shopWindow }, '草莓蛋糕.png': { picture: newCake } },
  },
  {
    // Everybody can upload, but only the accountant and supervisors can read.
    name: '报销单据',
    owner: 'wu',
    daysAgo: 9,
    readers: ['wu'],
    editors: 'all',
    files: { '油费.txt': '两次加油：320元、298元\n' },
  },
  {
    name: '我的文件',
    owner: 'lin',
    daysAgo: 5,
    files: { '开店计划.txt': '第二家店看了两处：\n河西路，月租一万二；\n学府街，月租九千。\n' },
  },
  { name: '学习笔记', owner: 'zhou', daysAgo: 2, files: { '裱花练习.txt': '先练贝壳边，再练玫瑰。奶油打到八成。\n' } },
]

/** Adds folders that all can read, one to which all can only upload, and personal ones. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  // The insert needs lists of ids: 'all' becomes ['all'], ['wu'] becomes the id of wu in a list,
  // and a missing value becomes an empty list.
  const granted = (who: SamplePersonKey[] | 'all' = []) => (who === 'all' ? [who] : who.map((person) => people[person]))
  for (const { name, owner, daysAgo, readers, editors, files, folders = {} } of roots) {
    const creatorId = people[owner]
    const createDate = variedTime(daysAgo)
    // The presence of `readers` alone makes a root shared; even an empty list would count, so
    // personal roots must leave it out.
    const [root] = await db
      .insert(cabinetRoot)
      .values({
        ...{ teamId, rootName: name, rootType: readers ? 'share' : 'personal', ownerId: creatorId },
        ...{ readerIds: granted(readers), editorIds: granted(editors), createDate },
      })
      .returning()
    const location = { teamId, creatorId, createDate, rootId: root!.rootId }
    // Items at the top level have the root's own id as their parent.
    await addFiles(db, { ...location, parentId: root!.rootId }, files)
    for (const [index, [itemName, inFolder]] of Object.entries(folders).entries()) {
      // Must be set before the spreads below copy it, so that a folder and its files share one
      // time. The second argument is 19 for the first folder and 38 for the second, which keeps
      // folders of one root apart.
      location.createDate = variedTime(daysAgo, (index + 1) * 19)
      const [folder] = await db
        .insert(cabinetItem)
        .values({ ...location, parentId: root!.rootId, kind: 'folder', itemName })
        .returning()
      await addFiles(db, { ...location, parentId: folder!.itemId }, inFolder)
    }
  }
  const userId = people.lin
  await db.execute(sql`insert into ${cabinetFavorite} (user_id, file_id, team_id)
    select ${userId}, item_id, team_id from ${cabinetItem}
    where team_id = ${teamId} and item_name in ('员工手册.txt', '橱窗陈列.png')`)
  // Joins the one handbook with two readers, giving two log rows: sun eight days ago and zhou
  // three days ago. The casts on the first row settle the column types for the second as well.
  await db.execute(sql`insert into ${cabinetLog} (user_id, file_id, team_id, act_type, act_date)
    select reader, item_id, team_id, '查看', read_at from ${cabinetItem},
      (values (${people.sun}::bigint, ${variedTime(8)}::timestamp), (${people.zhou}, ${variedTime(3)})) reading (reader, read_at)
    where team_id = ${teamId} and item_name = '员工手册.txt'`)
}

async function addFiles(
  db: Database,
  location: Pick<typeof cabinetItem.$inferSelect, 'teamId' | 'creatorId' | 'rootId' | 'parentId' | 'createDate'>,
  files: Record<string, Content>,
) {
  // Leaves the files out if they would go to external storage: uploading them would delay the first start.
  if (!usesDiskStorage()) return
  const { teamId, creatorId, createDate } = location
  for (const [itemName, content] of Object.entries(files)) {
    // Text is encoded as UTF-8, so the size saved below counts bytes, not characters.
    const bytes = typeof content === 'string' ? Buffer.from(content) : await draw(content.picture)
    const fileType = itemName.slice(itemName.lastIndexOf('.'))
    // One id serves as the stored file's key, the cabinet item's id and the log's reference;
    // '油费.txt' gives a random id ending in '.txt'.
    const fileId = randomSecretId() + fileType
    // Comes before the inserts, so a failed write leaves no row pointing to a file that isn't
    // there.
    await storeFile(teamId, fileId, bytes)
    await db.insert(storedFile).values({
      ...{ fileId, teamId, fileType, userId: creatorId, fileSize: bytes.length },
      storedAt: sql`localtimestamp`,
    })
    await db.insert(cabinetItem).values({ ...location, itemId: fileId, kind: 'file', itemName })
    await db.insert(cabinetLog).values({ teamId, fileId, userId: creatorId, actType: '上传', actDate: createDate })
  }
}

/**
 * The canvas has to stay 800 by 600, the size of the background rectangles in the pictures. The
 * palette option limits the colors, which keeps such flat drawings small.
 */
const draw = (shapes: string) =>
  sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600">${shapes}</svg>`))
    .png({ palette: true })
    .toBuffer()
