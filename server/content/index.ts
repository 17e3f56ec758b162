import { marked } from 'marked'
import { articleKinds, type ArticleKind } from '../../rules/news'
import { settings } from '../settings'
import { parseExam, type ExamQuestion } from './exams'
import { parseTextFile } from './textFile'

// Loads the texts that people read in the app but can't edit there. README.md in this folder says how to write them.

const nameOf = (path: string) => /([^/]+)\.md$/.exec(path)![1]!

const introductionFiles = import.meta.glob<string>('./introductions/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** The description of each product, as HTML. */
export const introductions: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(introductionFiles).map(([path, text]) => [nameOf(path), marked.parse(text, { async: false })]),
)

const feedbackFiles = import.meta.glob<string>('./feedback/*.md', { query: '?raw', import: 'default', eager: true })

/** Users' opinions of each product. Its file has one per line: "- 王女士：对账方便多了". */
export const testimonials: Readonly<Record<string, { imgUrl: string; posterName: string; detail: string }[]>> =
  Object.fromEntries(
    Object.entries(feedbackFiles).map(([path, text]) => [
      nameOf(path),
      [...text.matchAll(/^- (.+?)[:：](.+)$/gm)].map(([, posterName = '', detail = '']) => ({
        imgUrl: '',
        posterName: posterName.trim(),
        detail: detail.trim(),
      })),
    ]),
  )

const examFiles = import.meta.glob<string>('./exams/*.md', { query: '?raw', import: 'default', eager: true })

/** The questions about each product that has an exam. */
export const exams: Readonly<Record<string, ExamQuestion[]>> = Object.fromEntries(
  Object.entries(examFiles).map(([path, text]) => [nameOf(path), parseExam(path, text)]),
)

const helpFiles = import.meta.glob<string>('./help/*/*.md', { query: '?raw', import: 'default', eager: true })

/** Help posts in the order in which they are listed. Those in the folder "shared" are about every product. */
export const helpPosts = Object.entries(helpFiles)
  .map(([path, text]) => {
    const { heading, html } = parseTextFile(path, text, ['编号', '标题', '分类', '日期'])
    return {
      folder: path.split('/')[2]!,
      recId: heading.编号,
      subject: heading.标题,
      typeName: heading.分类,
      postDate: heading.日期,
      ifTop: heading.置顶 === '是' ? ('Y' as const) : ('N' as const),
      tempImgs: (heading.图片 ?? '')
        .split(/[,，\s]+/)
        .filter(Boolean)
        .map((name) => ({ url: `${settings.publicUrl}/lanhe/help/${name}` })),
      detail: html,
    }
  })
  .sort((a, b) => a.typeName.localeCompare(b.typeName) || Number(a.recId) - Number(b.recId))

const articleFiles = import.meta.glob<string>('./articles/*.md', { query: '?raw', import: 'default', eager: true })

/** Articles on the news page, which opens from the settings; the newest first. */
export const articles = Object.entries(articleFiles)
  .map(([path, text]) => {
    const { heading, html } = parseTextFile(path, text, ['编号', '标题', '栏目', '日期'])
    const [pageType] = Object.entries(articleKinds).find(([, name]) => name === heading.栏目) ?? []
    if (!pageType) throw new Error(`${path}: 栏目 must be one of ${Object.values(articleKinds).join(', ')}`)
    return {
      pageId: heading.编号,
      articleTitle: heading.标题,
      pageType: pageType as ArticleKind,
      postDate: heading.日期,
      detail: html,
    }
  })
  .sort((a, b) => b.postDate.localeCompare(a.postDate) || Number(b.pageId) - Number(a.pageId))
